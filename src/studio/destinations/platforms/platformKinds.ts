import { findPlatform, isDestinationPlatform, PLATFORM_KEYS } from '../../../../bridge/broadcast/platformTable';

/** Finds out which platform a text means. It may be a key, a label or a name that a service uses. */

type Kind = { key: string; short?: string; words: readonly string[] };
const KINDS: readonly Kind[] = [
  ...PLATFORM_KEYS.map((key) => ({ words: [key], ...findPlatform(key), key })),
  // Messages come from there, but no broadcast goes there.
  { key: 'x', short: 'x', words: ['twitter'] },
];

export const platformKindOf = (given: string): string => {
  const text = given.toLowerCase();
  return KINDS.find(({ short, words }) => text === short || words.some((word) => text.includes(word)))?.key ?? 'rtmp';
};

export const platformIconKind = (value: unknown): string => (value ? platformKindOf(String(value)) : 'rtmp');

const BADGES = PLATFORM_KEYS.filter((key) => isDestinationPlatform(key) && key !== 'rtmp');

/** The name of a platform's badge, or `vero` if it has none. */
export const platformKeyOf = (value: unknown): string => {
  const text = String(value || 'vero')
    .trim()
    .toLowerCase();
  return BADGES.find((key) => text.includes(key)) ?? 'vero';
};
