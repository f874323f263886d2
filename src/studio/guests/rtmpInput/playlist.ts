import { AudioSampleSink, HLS_FORMATS, Input, UrlSource, VideoSampleSink } from 'mediabunny';
import { HELD_MS } from './senderTime';

/**
 * How far behind the end of the playlist playback starts. A new segment appears only when the previous one is complete.
 */
const SEGMENTS_BEHIND = 2;
/** A sample later than this means that the stream was interrupted. Everything after it is then played as late. */
const LATE_MS = 250;

type Given = {
  address: string;
  headers: Record<string, string>;
  onOpen: () => void;
  show: (frame: VideoFrame) => void;
  hear: (data: AudioData) => void;
};

export const isPlaylist = (address: string): boolean => {
  const { pathname = address, search = '' } = URL.parse(address.toLowerCase()) ?? {};
  return /\.m3u8|\/hls(\/|$)/.test(pathname + search);
};

/** Plays a live playlist from near its end, in real time. */
export const playList = async ({ address, headers, onOpen, show, hear }: Given): Promise<void> => {
  const input = new Input({ formats: HLS_FORMATS, source: new UrlSource(address, { requestInit: { headers } }) });
  const pictures = await input.getPrimaryVideoTrack();
  const sounds = await input.getPrimaryAudioTrack();
  const leading = pictures ?? sounds;
  if (!leading) throw new Error('This list names no picture and no sound.');
  onOpen();
  const endSec = await leading.computeDuration({ skipLiveWait: true });
  const fromSec = Math.max(0, endSec - SEGMENTS_BEHIND * ((await leading.getLiveRefreshInterval()) ?? 0));

  let zeroAtMs: number | undefined;
  const untilDue = async (atSec: number, heldMs: number) => {
    zeroAtMs ??= performance.now() - atSec * 1000;
    const waitMs = zeroAtMs + atSec * 1000 + heldMs - performance.now();
    if (waitMs < -LATE_MS) zeroAtMs -= waitMs;
    else await new Promise((due) => setTimeout(due, waitMs));
  };
  const showAll = async () => {
    if (!pictures) return;
    for await (const sample of new VideoSampleSink(pictures).samples(fromSec)) {
      await untilDue(sample.timestamp, HELD_MS);
      show(sample.toVideoFrame());
      sample.close();
    }
  };
  const hearAll = async () => {
    if (!sounds) return;
    for await (const sample of new AudioSampleSink(sounds).samples(fromSec)) {
      await untilDue(sample.timestamp, 0);
      hear(sample.toAudioData());
      sample.close();
    }
  };
  await Promise.all([showAll(), hearAll()]);
};
