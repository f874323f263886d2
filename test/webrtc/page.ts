/*
 * Runs inside the browser page: publish sends a drawn canvas, and preview receives a stream and
 * adds its flow and stall reports to heard, which the scenario reads.
 */
import type { IngestAuthorization, WhipIngest } from '../../bridge/broadcast/stream';
import { publishWhip, startWhepPreview } from '../../src/studio/webrtc';

export const heard: string[] = [];

export const publish = (ingest: WhipIngest) => {
  const canvas = Object.assign(document.createElement('canvas'), { width: 320, height: 180 });
  const context = canvas.getContext('2d');
  // A captured canvas gives new frames only when it is drawn on.
  setInterval(() => {
    context?.reset();
    context?.fillText(String(Date.now()), 20, 90);
  }, 50);
  return publishWhip(ingest, { stream: canvas.captureStream(), preferHardwareH264: true });
};

export const preview = (url: string, authorization: IngestAuthorization) =>
  startWhepPreview({
    url,
    authorization,
    onVideoFlow: (isFlowing) => heard.push(isFlowing ? 'flowing' : 'still'),
    onStalled: (reason) => heard.push(reason),
  });
