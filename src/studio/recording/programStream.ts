import { clampVideoBitrate } from '../broadcast';
import type { Program } from '../program';
import type { OutputQuality } from '../scenes';
import type { Sound } from '../sound';

const SOUND_WITHIN_MS = 5000;
const PICTURE_WITHIN_MS = 5000;

/** The program's own picture and sound, which all recordings, clips and snapshots use. */
export type ProgramOutput = Pick<Program, 'createProgramRenderer' | 'captureStill'> & Pick<Sound, 'tapMaster'>;

export const outputSize = ({ resolution, orientation, fps }: OutputQuality) => {
  const [across, down] = String(resolution).split('x').map(Number);
  const sides = [across || 1280, down || 720];
  const long = Math.max(...sides);
  const short = Math.min(...sides);
  const size = orientation === 'portrait' ? { width: short, height: long } : { width: long, height: short };
  return { ...size, fps: Math.min(60, Math.max(1, fps || 30)) };
};

/** Recordings and clips have the bitrate that Settings show. The stored one may be meant for another resolution. */
export const recordedQuality = (quality: OutputQuality): OutputQuality => ({
  ...quality,
  videoBitrate: clampVideoBitrate(quality.videoBitrate, quality.resolution),
});

const tapIfReady = (output: ProgramOutput, reason: string) => {
  try {
    return output.tapMaster(reason);
  } catch {
    return undefined;
  }
};

/** Whether the track delivers anything within this time. */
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
  // A recorder cannot switch to another track. Changing the stream makes it stop; it would otherwise record a still
  // picture.
  renderer.onTrackReplaced((track) => {
    for (const lost of stream.getVideoTracks()) stream.removeTrack(lost);
    stream.addTrack(track);
  });
  return {
    stream,
    hasSound: tap !== undefined,
    /**
     * The tap starts the mix. Wait for its sound: while it delivers none, a recorder does not even write the picture.
     */
    soundFlows: async () => tap !== undefined && delivers(tap.track, SOUND_WITHIN_MS),
    /**
     * Waits until pictures flow, and then until halfway to the next one. The recorder puts the first picture and the
     * first sound both at time 0. If the first picture came 700 ms late, the whole file would be 700 ms out of sync.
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
