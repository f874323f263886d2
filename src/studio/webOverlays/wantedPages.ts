import { heldCompositions, type Shown, scenesWithinReach } from '../capture';
import { clamp, isNotHidden, mediaOwnerIdOf, normalizeCrop, type WebSource } from '../composition';
import type { StudioState } from '../runtime';
import type { PageView } from './pictures/pageWorker';

/**
 * A page that a layer needs. The refresh follows the layer on Vero, and the interaction the layer on the canvas.
 * Without a view, nobody sees the page.
 */
export type WantedPage = { source: WebSource; refreshSeconds: number; isInteractive: boolean; view?: PageView };

/** Of the design frame, in both orientations. */
const SHORT_SIDE = 540;
/** A page is scaled in steps of a quarter, so that not every step of a drag orders another size. */
const STEPS = 4;
/** A page that one press can put on air is kept up to date, so that it never appears with an old score. */
const STANDBY_FPS = 2;

type Output = StudioState['quality'];

const outputScale = ({ resolution }: Output): number =>
  Math.min(...String(resolution).split('x').map(Number)) / SHORT_SIDE || 2;

/** The scale of the whole page in the output; 1 is its own size. */
const shownScale = ({ w, h, crop, width, height }: WebSource, quality: Output): number => {
  const part = normalizeCrop(crop);
  const scale = Math.min(w / (part.w * width), h / (part.h * height)) * outputScale(quality);
  return clamp(Math.ceil(scale * STEPS), 1, STEPS) / STEPS;
};

/** The pages whose last picture viewers see. */
export const pagesOnAir = ({ composition, outgoing }: Shown): Set<string> =>
  new Set([composition, ...outgoing].flatMap(({ webSources }) => webSources.filter(isNotHidden)).map(mediaOwnerIdOf));

/** `lookedAt` is the page in the interaction window, which shows it in full size, whatever scene is open. */
export const wantedPages = (
  state: StudioState,
  onAir: Shown,
  lookedAt: string | null = null,
): Map<string, WantedPage> => {
  const { quality } = state;
  const aired = [onAir.composition, ...onAir.outgoing].flatMap(({ webSources }) => webSources);
  const pages = new Map<string, WantedPage>();
  for (const source of heldCompositions(state, onAir).flatMap(({ webSources = [] }) => webSources)) {
    const id = mediaOwnerIdOf(source);
    if (pages.has(id)) continue;
    const { refreshSeconds = 0 } = aired.find((one) => mediaOwnerIdOf(one) === id) ?? source;
    pages.set(id, { source, refreshSeconds, isInteractive: source.interactive === true });
  }
  const look = (sources: readonly WebSource[], fps: number) => {
    for (const source of sources) {
      const page = pages.get(mediaOwnerIdOf(source));
      if (!page || !isNotHidden(source)) continue;
      const scale = shownScale(source, quality);
      const width = Math.max(page.view?.width ?? 0, Math.round(source.width * scale));
      const height = Math.max(page.view?.height ?? 0, Math.round(source.height * scale));
      page.view = { width, height, fps: Math.max(page.view?.fps ?? 0, fps) };
    }
  };
  const fps = clamp(quality.fps || 30, 1, 60);
  look([...state.webSources, ...aired], fps);
  look(
    scenesWithinReach(state).flatMap(({ webSources = [] }) => webSources),
    STANDBY_FPS,
  );
  const looked = lookedAt && pages.get(lookedAt);
  if (looked) looked.view = { width: looked.source.width, height: looked.source.height, fps };
  return pages;
};
