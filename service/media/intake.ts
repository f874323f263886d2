import { type Kind, TICKS_PER_SECOND } from './peers';
import { createPictureAssembler } from './pictures';
import type { SenderReport } from './rtcp';
import type { MediaPacket } from './rtp';
import { createSenderClock } from './senderClock';

export type TimedPicture = { atMs: number; isKey: boolean; bytes: Buffer; parameterSets: Buffer };
export type TimedSound = { atMs: number; bytes: Buffer };

type Given = {
  onPicture: (picture: TimedPicture) => void;
  onSound: (sound: TimedSound) => void;
  onNeedsKeyFrame: () => void;
};

/** Several reports arrive in this time. The quickest shows the difference between the sender's clock and ours. */
const COMPARE_CLOCKS_MS = 200;
/** A browser takes about this long to collect and encode a sound before it sends it. */
const SOUND_LEAVES_AFTER_MS = 20;

/** Turns the packets of one publication into whole pictures and sounds on this computer's clock. */
export const createIntake = ({ onPicture, onSound, onNeedsKeyFrame }: Given) => {
  const clocks = {
    picture: createSenderClock(TICKS_PER_SECOND.picture),
    sound: createSenderClock(TICKS_PER_SECOND.sound),
  };
  let firstReportAt: number | undefined;
  let senderIsBehindMs = Number.POSITIVE_INFINITY;
  let hasBegun = false;

  const canBegin = () => firstReportAt !== undefined && performance.now() - firstReportAt >= COMPARE_CLOCKS_MS;

  const pictures = createPictureAssembler({
    onPicture: ({ timestamp, isKey, bytes, parameterSets }) => {
      hasBegun ||= isKey && canBegin();
      const atMs = clocks.picture.timeOf(timestamp);
      if (hasBegun && atMs !== undefined) onPicture({ atMs: atMs + senderIsBehindMs, isKey, bytes, parameterSets });
    },
    onUndecodable: onNeedsKeyFrame,
  });

  const addSound = ({ timestamp, payload }: MediaPacket) => {
    if (!hasBegun || payload.length === 0) return;
    // The first report on the sound comes after two seconds or more. The program does not wait for it, but guesses.
    clocks.sound.guess(timestamp, performance.now() - senderIsBehindMs - SOUND_LEAVES_AFTER_MS);
    const atMs = clocks.sound.timeOf(timestamp);
    if (atMs !== undefined) onSound({ atMs: atMs + senderIsBehindMs, bytes: payload });
  };

  return {
    add: (kind: Kind, packet: MediaPacket) => {
      if (kind === 'picture') pictures.add(packet);
      else addSound(packet);
    },
    losePicture: pictures.lose,
    report: (kind: Kind, { ntpTimestamp, rtpTimestamp }: SenderReport) => {
      const statedMs = Number((ntpTimestamp * 1000n) >> 32n);
      clocks[kind].report(rtpTimestamp, statedMs);
      if (hasBegun) return;
      if (kind === 'picture') firstReportAt ??= performance.now();
      senderIsBehindMs = Math.min(senderIsBehindMs, performance.now() - statedMs);
      if (canBegin()) onNeedsKeyFrame();
    },
  };
};
export type Intake = ReturnType<typeof createIntake>;
