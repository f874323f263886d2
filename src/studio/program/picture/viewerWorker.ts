import { showLife } from '../../../workerLife';
import { ensureSize, pixelContext } from '../../drawing';
import { drawFitted } from './drawFitted';
import type { ToViewer, ViewedFrame, ViewerTask } from './messages';

/**
 * Shows the program to the operator: in a canvas of the page, or as encoded images. Encoding an image takes longer than
 * a frame lasts, so a worker of its own does it, and nothing that goes out has to wait.
 */

let show = async (_viewed: ViewedFrame) => {};

const begin = ({ canvas = new OffscreenCanvas(1, 1), encoding }: ViewerTask) => {
  const context = pixelContext(canvas);
  show = async ({ frame, size }) => {
    const picture = await createImageBitmap(frame);
    ensureSize(canvas, size);
    drawFitted(context, picture);
    picture.close();
    frame.close();
    if (!encoding) return;
    const image = await (await canvas.convertToBlob(encoding)).arrayBuffer();
    postMessage(image, { transfer: [image] });
  };
};

self.onmessage = ({ data }: MessageEvent<ToViewer>) => {
  if (data.kind === 'task') return begin(data);
  const { port } = data;
  port.onmessage = ({ data: viewed }: MessageEvent<ViewedFrame>) =>
    show(viewed)
      .catch(reportError)
      .finally(() => {
        viewed.frame.close();
        port.postMessage(undefined);
      });
};
showLife();
