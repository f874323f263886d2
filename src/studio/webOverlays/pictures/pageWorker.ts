/** Turns the pictures of one web page into the frames of a track, away from the page's thread. */

import { freeBuffer } from '../../../freeBuffer';
import type { Box, Size } from '../../composition';
import { durationOfPart } from '../../drawing';
import { copyStraight, createSteadyPart, seenPart } from './seenPart';

/** The size of the pictures that are needed, and how many a second. */
export type PageView = Size & { fps: number };
/**
 * The first message brings the track. Later ones bring an address that offers pictures, or the view. Without a view,
 * nobody sees the page. `isLate`: nobody waits any longer for the first picture.
 */
export type PageJob =
  { frames: WritableStream<VideoFrame>; page: Size } | { address: string } | { isLate: true } | { view?: PageView };
/** "lost" means that the page has ended. Its last picture stays. */
export type PageNews = { kind: 'lost' | 'unreadable'; reason: string };

const tell = (news: PageNews) => postMessage(news);

let writer: WritableStreamDefaultWriter<VideoFrame> | undefined;
let page: Size = { width: 1, height: 1 };
let view: PageView | undefined;
let socket: WebSocket | undefined;
let pixels = new Uint32Array();
let copy = new Uint32Array();
let lastFault = '';
let hasShown = false;
const steadyPart = createSteadyPart();

/** Shows the pixels in `copy`, which are this part of a picture of this size. */
const showCopy = async (part: Box, size: Size, atMs: number) => {
  const frame = new VideoFrame(copy, {
    format: 'RGBA',
    codedWidth: part.w,
    codedHeight: part.h,
    displayWidth: page.width,
    displayHeight: page.height,
    timestamp: Math.round(atMs * 1000),
    duration: durationOfPart(part, size),
  });
  hasShown = true;
  await writer?.write(frame);
};

/** A scene waits for each of its sources. An empty picture lets it begin without the page. */
const showNothing = async () => {
  const now = performance.now();
  const part = steadyPart(undefined, page, now);
  copy = new Uint32Array(part.w * part.h);
  await showCopy(part, page, now);
};

/** The message is one byte, which is 1 for exact colours, and a PNG. */
const showPicture = async (message: ArrayBuffer) => {
  const isExact = new Uint8Array(message)[0] === 1;
  // Spread, because the types do not know `premultiplyAlpha`.
  const raw = { premultiplyAlpha: 'none', colorSpaceConversion: 'none' } as const;
  const decoder = new ImageDecoder({ data: new Uint8Array(message, 1), type: 'image/png', ...raw });
  const { image } = await decoder.decode();
  const size = { width: image.codedWidth, height: image.codedHeight };
  if (pixels.length !== size.width * size.height) pixels = new Uint32Array(size.width * size.height);
  await image.copyTo(pixels);
  image.close();
  decoder.close();

  const now = performance.now();
  const part = steadyPart(seenPart(pixels, size), size, now);
  if (copy.length !== part.w * part.h) copy = new Uint32Array(part.w * part.h);
  copyStraight(pixels, size.width, part, copy, isExact);
  await showCopy(part, size, now);
};

const orderPictures = () => {
  if (socket?.readyState === WebSocket.OPEN)
    socket.send(view ? `${view.width}x${view.height}x${view.fps}` : 'nobody looks');
};

const collect = (address: string) => {
  const opened = new WebSocket(address);
  socket = opened;
  opened.binaryType = 'arraybuffer';
  opened.onopen = orderPictures;
  opened.onmessage = async ({ data }: MessageEvent<ArrayBuffer>) => {
    try {
      await showPicture(data);
      lastFault = '';
    } catch (error) {
      const reason = String(error);
      if (reason !== lastFault) tell({ kind: 'unreadable', reason });
      lastFault = reason;
    }
    freeBuffer(data);
    if (opened.readyState === WebSocket.OPEN) opened.send('taken');
  };
  opened.onclose = () => {
    if (socket === opened) tell({ kind: 'lost', reason: 'its pictures have ended' });
  };
};

addEventListener('message', ({ data }: MessageEvent<PageJob>) => {
  if ('frames' in data) {
    writer = data.frames.getWriter();
    page = data.page;
  } else if ('address' in data) collect(data.address);
  else if ('isLate' in data) {
    if (!hasShown) void showNothing();
  } else {
    view = data.view;
    orderPictures();
  }
});
