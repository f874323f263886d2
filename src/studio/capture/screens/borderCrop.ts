import { type Store, watch } from '../../../store';
import {
  bordersToCrop,
  type Crop,
  detectBlackBorders,
  evenBorders,
  FULL_CROP,
  fitBoxToPicture,
  mediaOwnerIdOf,
  normalizeCrop,
  type ScreenSource,
  type Size,
  sameCrop,
} from '../../composition';
import type { Feeds } from '../../feeds';
import type { StudioState } from '../../runtime';
import { type CanvasActions, isSourceLocked } from '../../scenes';

const LOOKS_EVERY_MS = 500;
const WAITS_FOR_HAND_MS = 700;
const MOST_LOOKS = 6;
const AGREEMENT = 0.004;
/** Fine enough for the thinnest border that counts. */
const SAMPLE_WIDTH = 480;

type Run = { share: string; key: string; size: Size; looks: number; found?: Crop | undefined; timer?: number };

type Given = {
  store: Store<StudioState>;
  feeds: Pick<Feeds, 'sources' | 'readPixels'>;
  transforms: { running: Store<ReadonlyMap<symbol, string>> };
  layers: Pick<CanvasActions, 'updateScreenShareBox'>;
};

const isWholeDisplay = ({ desktopSourceId, desktopSourceIdHint }: ScreenSource): boolean =>
  [desktopSourceId, desktopSourceIdHint].some((id) => id?.startsWith('screen:'));

const sampleSize = ({ width, height }: Size): Size => {
  const scale = Math.min(1, SAMPLE_WIDTH / width);
  return { width: Math.max(2, Math.round(width * scale)), height: Math.max(2, Math.round(height * scale)) };
};

const cropOf = ({ data, width, height }: ImageData): Crop | undefined => {
  const read = (x: number, y: number) => {
    const at = 4 * (y * width + x);
    return { r: data[at], g: data[at + 1], b: data[at + 2] };
  };
  return bordersToCrop(evenBorders(detectBlackBorders(read, width, height)), width, height);
};

/**
 * A shared window can come with black bars around its picture. They are cut away once for each size of the window, when
 * two looks in a row find the same ones; whatever the operator does with the share afterwards stays.
 */
export const createBorderCrop = ({ store, feeds, transforms, layers }: Given) => {
  const settled = new Set<string>();
  const runs = new Map<string, Run>();

  const end = (run: Run) => {
    clearTimeout(run.timer);
    runs.delete(run.share);
  };
  const settle = (run: Run) => {
    settled.add(run.key);
    end(run);
  };
  const lookIn = (run: Run, delayMs: number) => {
    run.timer = Number(setTimeout(look, delayMs, run));
  };
  const isInHand = ({ share }: Run) => [...transforms.running.getState().values()].includes(`screen:${share}`);
  /** Nothing when somebody has cropped or locked it. */
  const untouched = (run: Run): ScreenSource | undefined => {
    const share = store.getState().screenShares.find(({ id }) => id === run.share);
    return share && !isSourceLocked(share) && sameCrop(share.crop, FULL_CROP) ? share : undefined;
  };

  const look = async (run: Run): Promise<void> => {
    run.looks += 1;
    if (isInHand(run)) return lookIn(run, WAITS_FOR_HAND_MS);
    const seen = untouched(run);
    if (!seen) return settle(run);
    const pixels = await feeds.readPixels(mediaOwnerIdOf(seen), sampleSize(run.size));
    if (runs.get(run.share) !== run) return;
    // A hand may have come while the picture was read.
    if (isInHand(run)) return lookIn(run, WAITS_FOR_HAND_MS);
    const before = run.found;
    run.found = pixels && cropOf(pixels);
    if (!run.found || !before || !sameCrop(run.found, before, AGREEMENT))
      return run.looks < MOST_LOOKS ? lookIn(run, LOOKS_EVERY_MS) : settle(run);

    settle(run);
    const share = untouched(run);
    if (!share) return;
    const crop = normalizeCrop(run.found);
    // A share that covers its box goes on covering it.
    const box = share.fillFrame ? {} : fitBoxToPicture(share, run.size, crop);
    layers.updateScreenShareBox(share.id, { ...box, crop, awaitingCaptureShape: false });
  };

  const follow = () => {
    const sizes = feeds.sources.getState();
    const due = new Map<string, Pick<Run, 'key' | 'size'>>();
    for (const share of store.getState().screenShares) {
      const size = sizes[mediaOwnerIdOf(share)]?.size;
      if (size && !isWholeDisplay(share)) due.set(share.id, { key: `${share.id}:${size.width}x${size.height}`, size });
    }
    for (const run of [...runs.values()]) if (due.get(run.share)?.key !== run.key) end(run);
    for (const [share, { key, size }] of due) {
      if (runs.has(share) || settled.has(key)) continue;
      const run: Run = { share, key, size, looks: 0 };
      runs.set(share, run);
      lookIn(run, LOOKS_EVERY_MS);
    }
  };
  const stops = [feeds.sources.subscribe(follow), watch(store, (state) => state.screenShares, follow)];

  return () => {
    for (const stop of stops) stop();
    for (const run of [...runs.values()]) end(run);
  };
};
