/** Turns the pictures of one web page into the frames of a track, away from the page's thread. */

import { createByteReader } from '../../../readBytes';
import type { Size } from '../../composition';
import { durationOfPart } from '../../drawing';
import { copyStraight, createSteadyPart, seenPart } from './seenPart';

/** The size in which the pictures are wanted, and how many a second. */
export type PageView = Size & { fps: number };
/** First the track, then each address at which the pictures are offered. Without a view nobody sees the page. */
export type PageJob = { frames: WritableStream<VideoFrame>; page: Size } | { address: string } | { view?: PageView };
/** The pictures have ended, and with them the page; its last one stays. */
export type PageNews = { failure: string };

const LENGTH_BYTES = 4;

let writer: WritableStreamDefaultWriter<VideoFrame> | undefined;
let page: Size = { width: 1, height: 1 };
let pixels = new Uint32Array();
let copy = new Uint32Array();
const steadyPart = createSteadyPart();

const showPicture = async (png: Uint8Array<ArrayBuffer>) => {
  const raw = { premultiplyAlpha: 'none', colorSpaceConversion: 'none' } as const;
  const decoder = new ImageDecoder({ data: png, type: 'image/png', ...raw });
  const { image } = await decoder.decode();
  const size = { width: image.codedWidth, height: image.codedHeight };
  if (pixels.length !== size.width * size.height) pixels = new Uint32Array(size.width * size.height);
  await image.copyTo(pixels);
  image.close();
  decoder.close();

  const now = performance.now();
  const part = steadyPart(seenPart(pixels, size), size, now);
  if (copy.length !== part.w * part.h) copy = new Uint32Array(part.w * part.h);
  copyStraight(pixels, size.width, part, copy);
  const frame = new VideoFrame(copy, {
    ...{ format: 'RGBA', codedWidth: part.w, codedHeight: part.h },
    ...{ displayWidth: page.width, displayHeight: page.height },
    ...{ timestamp: Math.round(now * 1000), duration: durationOfPart(part, size) },
  });
  await writer?.write(frame);
};

let view: PageView | undefined;
let collectedFrom: string | undefined;
let lastOrder: Promise<unknown> = Promise.resolve();
/** One after the other, or a "rest" could overtake the "go on" that followed it. */
const orderPictures = () => {
  const order = async () => {
    const wanted = view ? `${view.width}x${view.height}x${view.fps}` : 'none';
    if (collectedFrom) await fetch(`${collectedFrom}/${wanted}`, { method: 'POST' }).catch(() => {});
  };
  lastOrder = lastOrder.then(order);
};

const collect = async (address: string) => {
  const { ok, status, body } = await fetch(address, { cache: 'no-store' });
  if (!ok || !body) throw new Error(`its pictures were refused with status ${status}`);
  const read = createByteReader(body, 'its pictures have ended');
  // Not earlier: a page that stands still sends its one picture at once.
  collectedFrom = address;
  orderPictures();
  let head = new ArrayBuffer(LENGTH_BYTES);
  let png = new ArrayBuffer(0);
  for (;;) {
    head = await read(head, LENGTH_BYTES);
    const [length = 0] = new Uint32Array(head);
    if (png.byteLength < length) png = new ArrayBuffer(length * 2);
    png = await read(png, length);
    await showPicture(new Uint8Array(png, 0, length));
  }
};

addEventListener('message', ({ data }: MessageEvent<PageJob>) => {
  if ('frames' in data) {
    writer = data.frames.getWriter();
    page = data.page;
    return;
  }
  if (!('address' in data)) {
    view = data.view;
    orderPictures();
    return;
  }
  collect(data.address).catch((error: unknown) =>
    postMessage({ failure: error instanceof Error ? error.message : String(error) } satisfies PageNews),
  );
});
