import { ensureSize, opaqueContext } from '../../drawing';
import { drawFitted } from './drawFitted';
import type { ToViewer, ViewedFrame } from './messages';

/**
 * Shows the program to the operator: in a canvas of the page, or as encoded images. Encoding one takes longer than a
 * frame lasts, so it happens here, where nothing that goes out waits for it.
 */

self.onmessage = ({ data: { port, canvas = new OffscreenCanvas(1, 1), encoding } }: MessageEvent<ToViewer>) => {
  const context = opaqueContext(canvas);
  port.onmessage = async ({ data: { frame, size } }: MessageEvent<ViewedFrame>) => {
    try {
      const picture = await createImageBitmap(frame);
      ensureSize(canvas, size);
      drawFitted(context, picture);
      picture.close();
      frame.close();
      if (!encoding) return;
      const image = await (await canvas.convertToBlob(encoding)).arrayBuffer();
      postMessage(image, { transfer: [image] });
    } finally {
      frame.close();
      port.postMessage(undefined);
    }
  };
};
