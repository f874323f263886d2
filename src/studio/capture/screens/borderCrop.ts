import { type Store, watch } from '../../../store';
import {
  BORDER_MIN_FRACTION,
  type Borders,
  bordersToCrop,
  type Crop,
  detectBlackBorders,
  evenBorders,
  FULL_CROP,
  mediaOwnerIdOf,
  normalizeCrop,
  type ScreenSource,
  type Size,
  sameCrop,
} from '../../composition';
import type { Feeds } from '../../feeds';
import type { StudioState } from '../../runtime';
import { type Canvas, type CanvasChange, changeLayer, createAutomaticChanges, isSourceLocked } from '../../scenes';

const LOOKS_EVERY_MS = 500;
const WAITS_FOR_HAND_MS = 700;
const MOST_LOOKS = 6;
/** How often to check whether a picture has appeared where black was cut away. */
const WATCHES_EVERY_MS = 2000;
const AGREEMENT = 0.004;
/** Wide enough to find the thinnest border that counts. */
const SAMPLE_WIDTH = 480;

type Run = {
  share: string;
  key: string;
  size: Size;
  looks: number;
  /** Black has been cut away. */
  isCut: boolean;
  found?: Crop;
  timer?: number;
};

type Given = {
  store: Store<StudioState>;
  feeds: Pick<Feeds, 'sources' | 'readPixels'>;
  transforms: { running: Store<ReadonlyMap<symbol, string>> };
  changeHistory: Canvas['changeHistory'];
};

const isWholeDisplay = ({ desktopSourceId, desktopSourceIdHint }: ScreenSource): boolean =>
  [desktopSourceId, desktopSourceIdHint].some((id) => id?.startsWith('screen:'));

const sampleSize = ({ width, height }: Size): Size => {
  const scale = Math.min(1, SAMPLE_WIDTH / width);
  return { width: Math.max(2, Math.round(width * scale)), height: Math.max(2, Math.round(height * scale)) };
};

const bordersOf = ({ data, width, height }: ImageData): Borders => {
  const read = (x: number, y: number) => {
    const at = 4 * (y * width + x);
    return { r: data[at], g: data[at + 1], b: data[at + 2] };
  };
  return detectBlackBorders(read, width, height);
};
const cropOf = (pixels: ImageData): Crop | undefined =>
  bordersToCrop(evenBorders(bordersOf(pixels)), pixels.width, pixels.height);

/** Whether a picture has appeared in the hidden part. */
const showsBeyond = (pixels: ImageData, { x, y, w, h }: Crop): boolean => {
  const { width, height } = pixels;
  const { left, right, top, bottom } = bordersOf(pixels);
  const isLit = (border: number, size: number, hidden: number) => border / size < hidden - BORDER_MIN_FRACTION;
  return (
    isLit(left, width, x) || isLit(right, width, 1 - x - w) || isLit(top, height, y) || isLit(bottom, height, 1 - y - h)
  );
};

/** The crop that the Studio has made by itself. It no longer counts when the operator has changed it. */
const cutOf = ({ crop, borderCut }: ScreenSource): Crop | undefined =>
  borderCut && sameCrop(crop, borderCut) ? borderCut : undefined;

/**
 * Cuts away black bars around the picture of a shared window, once for each size of the window, when two checks in a
 * row find the same bars. When a picture appears there, as with another film, it is uncovered again. It never changes
 * what the operator has cropped.
 */
export const createBorderCrop = ({ store, feeds, transforms, changeHistory }: Given) => {
  const { inScene } = createAutomaticChanges({ store, changeHistory });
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
  /** Undefined if somebody has cropped or locked the share. */
  const untouched = (run: Run): ScreenSource | undefined => {
    const share = store.getState().screenShares.find(({ id }) => id === run.share);
    if (!share || isSourceLocked(share)) return undefined;
    return cutOf(share) || sameCrop(share.crop, FULL_CROP) ? share : undefined;
  };

  /** Also changes the steps of undo, so that it does not cover the picture again. */
  const cut = (current: ScreenSource, found: Crop) => {
    const crop = normalizeCrop(found);
    const borderCut = sameCrop(crop, FULL_CROP) ? undefined : crop;
    const cropped: CanvasChange = (canvas) =>
      changeLayer(canvas, 'screenShares', current.id, (share) =>
        sameCrop(share.crop, current.crop) ? { ...share, crop, borderCut } : share,
      );
    inScene(store.getState().activeScene, cropped);
  };

  /** Needs two equal results, so that a short dark moment changes nothing. */
  const watchCut = (run: Run, share: ScreenSource, crop: Crop, pixels: ImageData | undefined) => {
    const before = run.found;
    run.found = pixels && showsBeyond(pixels, crop) ? (cropOf(pixels) ?? FULL_CROP) : undefined;
    if (run.found && before && sameCrop(run.found, before, AGREEMENT)) {
      const isWhole = sameCrop(run.found, FULL_CROP);
      cut(share, run.found);
      run.found = undefined;
      if (isWhole) return settle(run);
    }
    lookIn(run, run.found ? LOOKS_EVERY_MS : WATCHES_EVERY_MS);
  };

  const look = async (run: Run): Promise<void> => {
    run.looks += 1;
    if (isInHand(run)) return lookIn(run, WAITS_FOR_HAND_MS);
    const seen = untouched(run);
    const done = seen && cutOf(seen);
    // What the operator uncovers stays visible.
    if (!seen || (run.isCut && !done)) return settle(run);
    const pixels = await feeds.readPixels(mediaOwnerIdOf(seen), sampleSize(run.size));
    if (runs.get(run.share) !== run) return;
    // The operator may have started to move the share meanwhile.
    if (isInHand(run)) return lookIn(run, WAITS_FOR_HAND_MS);
    if (done) {
      const current = untouched(run);
      return current ? watchCut(run, current, done, pixels) : lookIn(run, LOOKS_EVERY_MS);
    }
    const before = run.found;
    run.found = pixels && cropOf(pixels);
    if (!run.found || !before || !sameCrop(run.found, before, AGREEMENT))
      return run.looks < MOST_LOOKS ? lookIn(run, LOOKS_EVERY_MS) : settle(run);

    const share = untouched(run);
    if (!share) return settle(run);
    cut(share, run.found);
    run.isCut = true;
    run.found = undefined;
    lookIn(run, WATCHES_EVERY_MS);
  };

  const follow = () => {
    const sizes = feeds.sources.getState();
    const due = new Map<string, Pick<Run, 'key' | 'size'> & { isCut: boolean }>();
    for (const share of store.getState().screenShares) {
      const size = sizes[mediaOwnerIdOf(share)]?.size;
      if (size && !isWholeDisplay(share)) {
        const key = `${share.id}:${size.width}x${size.height}`;
        due.set(share.id, { key, size, isCut: cutOf(share) !== undefined });
      }
    }
    for (const run of [...runs.values()]) if (due.get(run.share)?.key !== run.key) end(run);
    for (const [share, { key, size, isCut }] of due) {
      if (runs.has(share) || (settled.has(key) && !isCut)) continue;
      const run: Run = { share, key, size, looks: 0, isCut };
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
