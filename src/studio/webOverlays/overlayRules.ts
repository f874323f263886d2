import {
  type CheckedAddress,
  normalizeWebOverlayUrl,
  pageHeightOf,
  pageWidthOf,
  refreshSecondsOf,
} from '../../../bridge/media/webOverlayRules';
import {
  type Box,
  clampWebBox,
  fitBoxToPicture,
  isNotHidden,
  type Size,
  solidSize,
  type WebSource,
} from '../composition';
import { wholeOf, wholePixels } from '../drawing';

export type WebOverlaySettings = {
  url: string;
  width: number;
  height: number;
  /** 0 for never. */
  refreshSeconds: number;
  reloadOnSceneActivation: boolean;
  interactive: boolean;
  name: string;
};

const LONGEST_NAME = 80;

const nameIn = (name: unknown): string => String(name).replace(/\s+/g, ' ').trim().slice(0, LONGEST_NAME);

/** Returns the given settings, corrected to their limits, and the reason if the address is refused. */
export const validateWebOverlaySettings = (
  patch: Partial<WebOverlaySettings>,
): { value: Partial<WebOverlaySettings>; error?: string } => {
  const value: Partial<WebOverlaySettings> = {};
  const address: CheckedAddress | undefined = 'url' in patch ? normalizeWebOverlayUrl(patch.url) : undefined;
  if (address?.ok) value.url = address.url;
  if ('width' in patch) value.width = pageWidthOf(patch.width);
  if ('height' in patch) value.height = pageHeightOf(patch.height);
  if ('refreshSeconds' in patch) value.refreshSeconds = refreshSecondsOf(patch.refreshSeconds);
  if ('reloadOnSceneActivation' in patch) value.reloadOnSceneActivation = patch.reloadOnSceneActivation === true;
  if ('interactive' in patch) value.interactive = patch.interactive === true;
  if (nameIn(patch.name ?? '')) value.name = nameIn(patch.name);
  return address && !address.ok ? { value, error: address.message } : { value };
};

/** The largest box of the page's shape, in the middle of the frame. */
export const fitPageInFrame = (frame: Size, page: Size): Box =>
  wholePixels(fitBoxToPicture(wholeOf(frame), solidSize(page)));

const LEAST_WIDTH = 40;

/** A page with a new shape keeps its centre and its width, if the frame has room. */
export const refitOverlayBox = ({ x, y, w, h }: Box, page: Size, frame: Size): Box => {
  const { width, height } = solidSize(page);
  const wanted = Math.max(LEAST_WIDTH, w);
  const scale = Math.min(1, frame.width / wanted, frame.height / ((wanted * height) / width));
  const size = { w: wanted * scale, h: ((wanted * height) / width) * scale };
  return clampWebBox({ x: x + (w - size.w) / 2, y: y + (h - size.h) / 2, ...size }, frame);
};

/** On air, viewers may see a reload, and it may reset the page's counters. */
export const needsRefreshConfirmation = (isLive: boolean, source: WebSource): boolean => isLive && isNotHidden(source);

/** The part of an address that may be logged: the rest may be a key to an account. */
export const urlHost = (url: string): string => (URL.canParse(url) ? new URL(url).host : url);
