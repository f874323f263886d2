import type { IngestAuthorization, WhipIngest } from '../../bridge/stream';
import { publishWhip, startWhepPreview } from '../../src/studio/webrtc';

export const heard: string[] = [];

export const publish = (ingest: WhipIngest) => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 320, height: 180 });
  const context = canvas.getContext('2d');
  setInterval(() => {
    context?.reset();
    context?.fillText(String(Date.now()), 20, 90);
  }, 50);
  return publishWhip(ingest, { stream: canvas.captureStream(), preferHardwareH264: true });
};

export const preview = async (url: string, authorization: IngestAuthorization) => {
  const ending = new AbortController();
  await startWhepPreview({
    url,
    authorization,
    signal: ending.signal,
    onVideoFlow: (isFlowing) => heard.push(isFlowing ? 'flowing' : 'still'),
    onStalled: (reason) => heard.push(reason),
  });
  return { stop: () => ending.abort() };
};
