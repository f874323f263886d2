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

/** Sound is reported on later than the picture; without its clock the two could not be put in step. */
const WAIT_FOR_SOUND_CLOCK_MS = 6000;

/** Turns the packets of one publication into whole pictures and sounds on this computer's clock. */
export const createIntake = ({ onPicture, onSound, onNeedsKeyFrame }: Given) => {
  const clocks: Record<Kind, ReturnType<typeof createSenderClock>> = {
    picture: createSenderClock(TICKS_PER_SECOND.picture),
    sound: createSenderClock(TICKS_PER_SECOND.sound),
  };
  let senderIsBehindMs: number | undefined;
  let firstSoundAt: number | undefined;

  const timeOf = (kind: Kind, timestamp: number): number | undefined => {
    const atMs = clocks[kind].timeOf(timestamp);
    return atMs === undefined || senderIsBehindMs === undefined ? undefined : atMs + senderIsBehindMs;
  };
  const waitsForSound = (): boolean =>
    firstSoundAt !== undefined &&
    clocks.sound.timeOf(0) === undefined &&
    Date.now() - firstSoundAt < WAIT_FOR_SOUND_CLOCK_MS;

  const pictures = createPictureAssembler({
    onPicture: ({ timestamp, isKey, bytes, parameterSets }) => {
      const atMs = timeOf('picture', timestamp);
      if (atMs !== undefined && !waitsForSound()) onPicture({ atMs, isKey, bytes, parameterSets });
    },
    onUndecodable: onNeedsKeyFrame,
  });

  return {
    add: (kind: Kind, packet: MediaPacket) => {
      if (kind === 'picture') {
        pictures.add(packet);
        return;
      }
      firstSoundAt ??= Date.now();
      const atMs = timeOf('sound', packet.timestamp);
      if (atMs !== undefined && packet.payload.length > 0) onSound({ atMs, bytes: packet.payload });
    },
    losePicture: pictures.lose,
    report: (kind: Kind, report: SenderReport) => {
      const waited = waitsForSound();
      clocks[kind].report(report);
      if (waited && !waitsForSound()) onNeedsKeyFrame();
      senderIsBehindMs ??= Date.now() - (clocks[kind].timeOf(report.rtpTimestamp) ?? 0);
    },
  };
};
