import { CanvasSink } from 'mediabunny';
import type { MediaKind } from '../../../../bridge/media/media';
import type { Size } from '../../composition';
import { openPixelCanvas } from '../../drawing';
import { type Inspection, inspectFile } from './inspectFile';
import { openMediaFile } from './openMediaFile';

/** Reads a file once, outside the page's thread, and ends. */
export type ReaderJob =
  | { kind: 'inspect'; address: string; as: MediaKind }
  /** Pictures at these seconds, or one typical picture near the start, fitted into a size. */
  | { kind: 'stills'; address: string; at: readonly number[] | 'early'; size: Size };
export type ReaderNews =
  | { kind: 'inspected'; inspection: Inspection }
  | { kind: 'still'; index: number; picture: ImageBitmap }
  | { kind: 'ended' };

const tell = (news: ReaderNews, transfer: Transferable[] = []) => postMessage(news, { transfer });

/** The first second of a file is often black. */
const earlyIn = (durationSec: number): number => Math.min(1, (durationSec || 1) / 3);

const readStills = async ({ address, at, size }: Extract<ReaderJob, { kind: 'stills' }>) => {
  const input = openMediaFile(address);
  const track = await input.getPrimaryVideoTrack();
  if (!track) return;
  const atSec = at === 'early' ? [earlyIn((await input.getDurationFromMetadata()) ?? 0)] : at;
  const sink = new CanvasSink(track, { ...size, fit: 'contain' });
  // The pictures come from main memory: one from the graphics card would move the page's canvas there.
  const context = openPixelCanvas(size);
  let index = 0;
  for await (const still of sink.canvasesAtTimestamps(atSec)) {
    if (still) {
      context.drawImage(still.canvas, 0, 0);
      const picture = await createImageBitmap(context.canvas);
      tell({ kind: 'still', index, picture }, [picture]);
    }
    index += 1;
  }
};

const run = async (job: ReaderJob) => {
  if (job.kind === 'stills') return readStills(job);
  tell({ kind: 'inspected', inspection: await inspectFile(job.address, job.as) });
};

self.onmessage = ({ data }: MessageEvent<ReaderJob>) =>
  run(data)
    .catch(() => {})
    .finally(() => tell({ kind: 'ended' }));
