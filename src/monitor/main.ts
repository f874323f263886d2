/** The page of the monitor window: it draws the frames that it is sent, and has three buttons. */

import '../look/index.css';
import './monitor.css';
import type { ForwardedFrame, ProgramMonitorBridge } from '../../bridge/programMonitor';
import { freeBuffer } from '../freeBuffer';

const { programMonitor } = window as unknown as { programMonitor: ProgramMonitorBridge };
const bar = document.querySelector('header');
const context = document.querySelector('canvas')?.getContext('2d', { alpha: false });
if (!bar || !context) throw new Error('The monitor has no canvas to draw on.');

let isDecoding = false;

const show = (picture: ImageData) => {
  if (context.canvas.width !== picture.width) context.canvas.width = picture.width;
  if (context.canvas.height !== picture.height) context.canvas.height = picture.height;
  context.putImageData(picture, 0, 0);
  document.querySelector('.monitor__placeholder')?.remove();
};

const drawPixels = (bytes: Uint8Array, width: number, height: number) => {
  if (bytes.length === width * height * 4) show(new ImageData(new Uint8ClampedArray(bytes), width, height));
};

let pixels = new ImageData(1, 1);

/** Into pixels that stay. A bitmap would take new memory for every frame, and its blob a detour through the browser. */
const decode = async ({ buffer, mimeType }: ForwardedFrame): Promise<ImageData> => {
  const decoder = new ImageDecoder({ data: buffer, type: mimeType || 'image/jpeg' });
  const { image } = await decoder.decode().finally(() => decoder.close());
  try {
    const { displayWidth: width, displayHeight: height } = image;
    if (pixels.width !== width || pixels.height !== height) pixels = new ImageData(width, height);
    await image.copyTo(pixels.data, { format: 'RGBA' });
    return pixels;
  } finally {
    image.close();
  }
};

/** What arrives meanwhile is left out: a slow monitor shows a recent picture, and builds no queue. */
const drawEncoded = async (frame: ForwardedFrame) => {
  if (isDecoding) return;
  isDecoding = true;
  try {
    show(await decode(frame));
  } catch {
    // The picture before it stays.
  } finally {
    isDecoding = false;
  }
};

programMonitor.onFrame(async (frame) => {
  if (frame.raw && frame.width && frame.height) drawPixels(frame.buffer, frame.width, frame.height);
  else await drawEncoded(frame);
  freeBuffer(frame.buffer.buffer as ArrayBuffer);
});

for (const button of bar.querySelectorAll('button'))
  button.onclick = () => programMonitor[button.value as 'fit' | 'toggleFullscreen' | 'close']();

// The window has no frame, so its bar is what moves it.
bar.onpointerdown = ({ target, button, pointerId, screenX, screenY }) => {
  if (button !== 0 || target instanceof HTMLButtonElement) return;
  const grip = { x: screenX - window.screenX, y: screenY - window.screenY };
  bar.setPointerCapture(pointerId);
  bar.onpointermove = (moved) => programMonitor.moveTo({ x: moved.screenX - grip.x, y: moved.screenY - grip.y });
};
bar.onlostpointercapture = () => {
  bar.onpointermove = null;
};
