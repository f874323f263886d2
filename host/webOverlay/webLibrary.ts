import type { WebLibraryItem } from '../../bridge/media/webOverlay';
import { type Fields, firstText, textOf } from '../../bridge/reading';
import { createRecentItems } from '../files/recentItems';

const MAX_WEB_LIBRARY_ENTRIES = 40;
const LONGEST_NAME = 80;

/** Empty unless it is a web address. A file or script address must not be stored. */
const normalizeWebUrl = (raw: unknown): string => {
  const typed = textOf(raw).trim();
  if (!URL.canParse(typed)) return '';
  const { protocol, href } = new URL(typed);
  return protocol === 'https:' || protocol === 'http:' ? href : '';
};
const webLibraryKey = (url: unknown): string => normalizeWebUrl(url).toLowerCase();

const firstSize = (...values: unknown[]): number => values.map(Number).find((value) => value > 0) ?? 0;
const finiteOf = (value: unknown): number | undefined =>
  value !== undefined && Number.isFinite(Number(value)) ? Number(value) : undefined;
const flagOf = (given: unknown, remembered?: unknown): boolean =>
  typeof given === 'boolean' ? given : remembered === true;

/** Missing values keep their remembered ones. */
const itemOf = (given: Fields, remembered: Fields = {}): WebLibraryItem => ({
  url: normalizeWebUrl(given.url),
  name: firstText(given.name, remembered.name).slice(0, LONGEST_NAME),
  width: firstSize(given.width, remembered.width, 1920),
  height: firstSize(given.height, remembered.height, 1080),
  refreshSeconds: finiteOf(given.refreshSeconds) ?? finiteOf(remembered.refreshSeconds) ?? 0,
  reloadOnSceneActivation: flagOf(given.reloadOnSceneActivation, remembered.reloadOnSceneActivation),
  interactive: flagOf(given.interactive, remembered.interactive),
  usedAtMs: finiteOf(given.usedAtMs) ?? 0,
});

type Given = { file: () => string; now?: () => number };

/** Remembers the pages that were used as overlays, with their settings. The pages themselves are not stored. */
export const createWebLibrary = ({ file, now = Date.now }: Given) => {
  const pages = createRecentItems({ file, longest: MAX_WEB_LIBRARY_ENTRIES, keyOf: ({ url }) => webLibraryKey(url) });
  return {
    list: (): WebLibraryItem[] => pages.read().map((item) => itemOf(item)),
    /** False when the address is not a web address. */
    remember: (given: Fields): boolean => {
      const key = webLibraryKey(given.url);
      if (key) pages.putFirst({ ...itemOf(given, pages.find(key)), usedAtMs: now() });
      return key !== '';
    },
    forget: (url: unknown): boolean => {
      const key = webLibraryKey(url);
      if (key) pages.remove(key);
      return key !== '';
    },
  };
};
