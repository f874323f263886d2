import type { Program } from '../program';
import type { OutputQuality } from '../scenes';
import type { Sound } from '../sound';

const SOUND_WITHIN_MS = 5000;
const PICTURE_WITHIN_MS = 5000;

/** What every local copy is made of. None draws or mixes for itself. */
export type ProgramOutput = Pick<Program, 'createProgramRenderer' | 'captureStill'> & Pick<Sound, 'tapMaster'>;

export const outputSize = ({ resolution, orientation, fps }: OutputQuality) => {
  const [across, down] = String(resolution).split('x').map(Number);
  const sides = [across || 1280, down || 720];
  const long = Math.max(...sides);
  const short = Math.min(...sides);
  const size = orientation === 'portrait' ? { width: short, height: long } : { width: long, height: short };
  return { ...size, fps: Math.min(60, Math.max(1, fps || 30)) };
};

const tapIfReady = (output: ProgramOutput, reason: string) => {
  try {
    return output.tapMaster(reason);
  } catch {
    return undefined;
  }
};

/** Whether the track delivers something new in this time. */
const delivers = async (track: MediaStreamTrack, withinMs: number): Promise<boolean> => {
  const reader = new MediaStreamTrackProcessor<VideoFrame | AudioData>({ track }).readable.getReader();
  const limit = setTimeout(() => reader.cancel(), withinMs);
  const { value } = await reader.read();
  value?.close();
  clearTimeout(limit);
  await reader.cancel();
  return value !== undefined;
};

/** Picture and sound of the program, for one recorder. */
export const openProgramStream = (output: ProgramOutput, quality: OutputQuality, reason: string) => {
  const shape = outputSize(quality);
  const renderer = output.createProgramRenderer(shape);
  const tap = tapIfReady(output, reason);
  const stream = new MediaStream(tap ? [renderer.track, tap.track] : [renderer.track]);
  // A recorder cannot go on with another track. It stops with what it has, where it would record a still picture.
  renderer.onTrackReplaced((track) => {
    for (const lost of stream.getVideoTracks()) stream.removeTrack(lost);
    stream.addTrack(track);
  });
  return {
    stream,
    hasSound: tap !== undefined,
    /** A tap wakes the mix. A recorder whose sound track stays empty writes nothing at all, not even the picture. */
    soundFlows: async () => tap !== undefined && delivers(tap.track, SOUND_WITHIN_MS),
    /**
     * The recorder puts the first picture and the first sound both at 0, whenever they came: a picture that is 700 ms late
     * at the start is 700 ms ahead of its sound to the end. So it starts between two pictures that already flow.
     */
    untilPictureIsDue: async () => {
      await delivers(renderer.track, PICTURE_WITHIN_MS);
      await new Promise((goOn) => setTimeout(goOn, 500 / shape.fps));
    },
    release: () => {
      tap?.dispose();
      renderer.stop();
    },
  };
};
export type ProgramStream = ReturnType<typeof openProgramStream>;
export type OpenStream = (quality: OutputQuality, reason: string) => ProgramStream;
