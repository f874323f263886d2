/** The page of the monitor window: it draws the frames that it is sent, and has three buttons. */

import '../look/index.css';
import './monitor.css';
import type { ForwardedFrame, ProgramMonitorBridge } from '../../bridge/programMonitor';

const { programMonitor } = window as unknown as { programMonitor: ProgramMonitorBridge };
const bar = document.querySelector('header');
const context = document.querySelector('canvas')?.getContext('2d', { alpha: false });
if (!bar || !context) throw new Error('The monitor has no canvas to draw on.');

let isDecoding = false;

const prepareFor = (width: number, height: number) => {
  if (context.canvas.width !== width) context.canvas.width = width;
  if (context.canvas.height !== height) context.canvas.height = height;
  document.querySelector('.monitor__placeholder')?.remove();
};

const drawPixels = (bytes: Uint8Array, width: number, height: number) => {
  if (bytes.length !== width * height * 4) return;
  prepareFor(width, height);
  context.putImageData(new ImageData(new Uint8ClampedArray(bytes), width, height), 0, 0);
};

/** What arrives meanwhile is left out: a slow monitor shows a recent picture, and builds no queue. */
const drawEncoded = async ({ buffer, mimeType }: ForwardedFrame) => {
  if (isDecoding) return;
  isDecoding = true;
  try {
    const image = await createImageBitmap(new Blob([buffer.slice()], { type: mimeType || 'image/jpeg' }));
    prepareFor(image.width, image.height);
    context.drawImage(image, 0, 0);
    image.close();
  } catch {
    // The picture before it stays.
  } finally {
    isDecoding = false;
  }
};

programMonitor.onFrame((frame) =>
  frame.raw && frame.width && frame.height ? drawPixels(frame.buffer, frame.width, frame.height) : drawEncoded(frame),
);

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
