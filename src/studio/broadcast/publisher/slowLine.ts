import type { StatsEntry } from '../../webrtc';

const SHRINKS_BELOW = 0.5;
const FREE_FROM = 0.8;

/** How much of the full bitrate the line carries at the moment. Undefined if the browser does not say. */
const shareOf = ({ targetBitrate }: StatsEntry, fullKbps: number): number | undefined =>
  targetBitrate === undefined ? undefined : targetBitrate / (fullKbps * 1000);

export const isLineSlow = (sent: StatsEntry, fullKbps: number): boolean => (shareOf(sent, fullKbps) ?? 1) < FREE_FROM;

/**
 * What the picture keeps. After a short dip, a line takes half a minute to carry the full bitrate again, and a picture of
 * the full size would stutter until then. On a line that is only a little slow, a rich picture would stay small for good.
 */
export const preferenceOnLine = (
  before: RTCDegradationPreference,
  sent: StatsEntry,
  fullKbps: number,
): RTCDegradationPreference => {
  const share = shareOf(sent, fullKbps);
  if (share === undefined) return before;
  if (share < SHRINKS_BELOW) return 'maintain-framerate';
  return share < FREE_FROM ? before : 'maintain-resolution';
};
