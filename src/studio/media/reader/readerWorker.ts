import { CanvasSink } from 'mediabunny';
import type { MediaKind } from '../../../../bridge/media';
import type { Size } from '../../composition';
import { type Inspection, inspectFile } from './inspectFile';
import { openMediaFile } from './openMediaFile';

/** Looks into a file once, away from the page's thread, and ends. */
export type ReaderJob =
  | { kind: 'inspect'; address: string; as: MediaKind }
  /** Pictures at fractions of the file's length, or at one moment, fitted into a size. */
  | { kind: 'stills'; address: string; atSec: readonly number[]; size: Size };
export type ReaderNews =
  | { kind: 'inspected'; inspection: Inspection }
  | { kind: 'still'; index: number; picture: ImageBitmap }
  | { kind: 'ended' };

const tell = (news: ReaderNews, transfer: Transferable[] = []) => postMessage(news, { transfer });

const readStills = async ({ address, atSec, size }: Extract<ReaderJob, { kind: 'stills' }>) => {
  const track = await openMediaFile(address).getPrimaryVideoTrack();
  if (!track) return;
  const sink = new CanvasSink(track, { ...size, fit: 'contain' });
  let index = 0;
  for await (const still of sink.canvasesAtTimestamps(atSec)) {
    if (still) {
      const picture = await createImageBitmap(still.canvas as OffscreenCanvas);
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
