import { EncodedPacketSink, type Input, type InputTrack } from 'mediabunny';
import type { MediaKind } from '../../../../bridge/media/media';
import type { MediaMetadata } from '../../composition';
import { openMediaFile } from './openMediaFile';

/**
 * A file counts as complete if no more than this is missing: encoders often give a length that is a little too long.
 */
const MOST_MISSING_SEC = 1;
const MOST_MISSING_SHARE = 0.05;

/** `incomplete`: part of the file is missing, as after an interrupted download. */
export type Inspection =
  | { found: 'media'; metadata: Omit<MediaMetadata, 'fileName' | 'container'> }
  | { found: 'unreadable' | 'unknown-format' | 'incomplete' | 'undecodable' | 'no-picture' };

/** Whether the end of the file is missing. Its beginning may still look complete. */
const isCutOff = async (input: Input, tracks: InputTrack[], durationSec: number): Promise<boolean> => {
  for (const track of tracks) {
    const last = await new EncodedPacketSink(track).getPacket(Number.POSITIVE_INFINITY);
    if (!last || last.data.byteLength < last.byteLength) return true;
  }
  const toldSec = (await input.getDurationFromMetadata(tracks)) ?? 0;
  return toldSec - durationSec > Math.max(MOST_MISSING_SEC, toldSec * MOST_MISSING_SHARE);
};

const inspect = async (input: Input, kind: MediaKind): Promise<Inspection> => {
  const video = kind === 'video' ? await input.getPrimaryVideoTrack() : null;
  const audio = await input.getPrimaryAudioTrack();
  if (!video && (kind === 'video' || !audio)) return { found: audio ? 'no-picture' : 'incomplete' };
  const tracks = [video, audio].filter((track) => track !== null);
  for (const track of tracks) if (!(await track.canDecode())) return { found: 'undecodable' };
  const durationSec = await input.computeDuration(tracks);
  if (await isCutOff(input, tracks, durationSec)) return { found: 'incomplete' };
  return {
    found: 'media',
    metadata: {
      durationSec,
      width: (await video?.getDisplayWidth()) ?? 0,
      height: (await video?.getDisplayHeight()) ?? 0,
      hasVideo: video !== null,
      hasAudio: audio !== null,
    },
  };
};

/** Checks whether the tracks of a file can be played here, whatever its name says. */
export const inspectFile = async (address: string, kind: MediaKind): Promise<Inspection> => {
  const input = openMediaFile(address);
  try {
    if (!(await input.canRead())) return { found: 'unknown-format' };
    return await inspect(input, kind).catch(() => ({ found: 'incomplete' }) as const);
  } catch {
    return { found: 'unreadable' };
  } finally {
    input.dispose();
  }
};
