import type { PictureInput } from '../../../bridge/broadcast/ffmpegStream';

/** FFmpeg writes nothing while it waits for a picture, but the page must know that it can start to send. */
const WAITING_AFTER_MS: Record<PictureInput, number> = {
  'webcodecs-h264': 350,
  'preview-mjpeg': 350,
  'preview-webm': 700,
  'preview-raw': 700,
};
/** A server may accept the connection and then not respond. */
const LEAVES_WITHIN_MS = 15_000;

type Given = { inputMode: PictureInput | undefined; onWaiting: () => void; onNothingLeft: () => void };

/** Watches the time until the first picture has been sent. */
export const watchStartUp = ({ inputMode, onWaiting, onNothingLeft }: Given) => {
  const waiting = inputMode && setTimeout(onWaiting, WAITING_AFTER_MS[inputMode]);
  let leaving: NodeJS.Timeout | undefined;
  return {
    pictureCame: () => {
      leaving = setTimeout(onNothingLeft, LEAVES_WITHIN_MS);
    },
    end: () => {
      clearTimeout(waiting);
      clearTimeout(leaving);
    },
  };
};
