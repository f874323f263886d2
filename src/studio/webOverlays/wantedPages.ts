import { heldCompositions, type Shown } from '../capture';
import { clamp, mediaOwnerIdOf, normalizeCrop, type WebSource } from '../composition';
import type { StudioState } from '../runtime';
import type { PageView } from './pictures/pageWorker';

/** A page that some layer holds, with the settings of the foremost of them. Without a view nobody sees it. */
export type WantedPage = { source: WebSource; view?: PageView };

/** In the design frame, whichever way it stands. */
const SHORT_SIDE = 540;
/** A page is scaled in quarters, so that not every step of a drag orders another size. */
const STEPS = 4;

type Output = StudioState['quality'];

const outputScale = ({ resolution }: Output): number =>
  Math.min(...String(resolution).split('x').map(Number)) / SHORT_SIDE || 2;

/** How large the whole page stands in the output, 1 for its own size. */
const shownScale = ({ w, h, crop, width, height }: WebSource, quality: Output): number => {
  const part = normalizeCrop(crop);
  const scale = Math.min(w / (part.w * width), h / (part.h * height)) * outputScale(quality);
  return clamp(Math.ceil(scale * STEPS), 1, STEPS) / STEPS;
};

export const pagesOnAir = ({ composition, outgoing }: Shown): Set<string> =>
  new Set([composition, ...outgoing].flatMap(({ webSources }) => webSources).map(mediaOwnerIdOf));

/** `lookedAt`: the overlay that stands in a window of its own, in full size. */
export const wantedPages = (
  state: StudioState,
  onAir: Shown,
  lookedAt: string | null = null,
): Map<string, WantedPage> => {
  const { quality } = state;
  const pages = new Map<string, WantedPage>();
  for (const source of heldCompositions(state, onAir).flatMap(({ webSources = [] }) => webSources)) {
    const id = mediaOwnerIdOf(source);
    if (!pages.has(id)) pages.set(id, { source });
  }
  const scales = new Map<string, number>();
  const shown = [state, onAir.composition, ...onAir.outgoing];
  for (const source of shown.flatMap(({ webSources }) => webSources)) {
    const isSeen = source.visible !== false && source.enabled !== false;
    const isLooked = source.id === lookedAt;
    if (!isSeen && !isLooked) continue;
    const id = mediaOwnerIdOf(source);
    scales.set(id, Math.max(scales.get(id) ?? 0, isLooked ? 1 : shownScale(source, quality)));
  }
  for (const [id, scale] of scales) {
    const page = pages.get(id);
    if (!page) continue;
    const { width, height } = page.source;
    const size = { width: Math.round(width * scale), height: Math.round(height * scale) };
    page.view = { ...size, fps: clamp(quality.fps || 30, 1, 60) };
  }
  return pages;
};
