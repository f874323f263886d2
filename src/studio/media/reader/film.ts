import { type InputVideoTrack, type VideoSample, VideoSampleSink } from 'mediabunny';

const HD_LINES = 720;

/**
 * Some files do not name their color space. Like the browser's own player, this takes standard-definition and all VP9
 * and AV1 video for BT.601, and the rest for BT.709.
 */
const withUsualColours = async (track: InputVideoTrack): Promise<InputVideoTrack> => {
  const config = await track.getDecoderConfig();
  if (!config || config.colorSpace?.matrix) return track;
  const isTelevision = ['vp9', 'av1'].includes((await track.getCodec()) ?? '') || Number(config.codedHeight) < HD_LINES;
  const name = isTelevision ? 'smpte170m' : 'bt709';
  const colorSpace = { matrix: name, primaries: name, transfer: name, fullRange: false } as const;
  track.getDecoderConfig = async () => ({ ...config, colorSpace });
  return track;
};

/** Reads the frames of a video track, turned upright and in their right shape. */
export const openFilm = async (given: InputVideoTrack) => {
  const track = await withUsualColours(given);
  const upright = {
    rotation: await track.getRotation(),
    flip: await track.getFlip(),
    displayWidth: await track.getSquarePixelWidth(),
    displayHeight: await track.getSquarePixelHeight(),
  };
  const frameOf = (sample: VideoSample): VideoFrame => {
    const decoded = sample.toVideoFrame();
    sample.close();
    const frame = new VideoFrame(decoded, upright);
    decoded.close();
    return frame;
  };

  return {
    /** The frames from a position on, a few of them decoded ahead. The first is the one visible at that position. */
    openReel: (fromSec: number) => {
      const samples = new VideoSampleSink(track).samples(fromSec);
      let first: Promise<IteratorResult<VideoSample, void>> | undefined = samples.next();
      return {
        next: async (): Promise<VideoFrame | undefined> => {
          const taken = first ?? samples.next();
          first = undefined;
          const { value } = await taken;
          return value ? frameOf(value) : undefined;
        },
        close: () => {
          first?.then(({ value }) => value?.close()).catch(() => {});
          first = undefined;
          void samples.return();
        },
      };
    },
  };
};
export type Film = Awaited<ReturnType<typeof openFilm>>;
export type Reel = ReturnType<Film['openReel']>;
