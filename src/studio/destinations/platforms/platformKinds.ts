/** Finds out which platform a text means. It may be a key, a label or a name that a service uses. */

const KINDS: readonly [kind: string, exact: string | undefined, ...parts: string[]][] = [
  ['youtube', 'yt', 'youtube'],
  ['facebook', 'fb', 'facebook'],
  ['twitch', 'tw', 'twitch'],
  ['linkedin', 'in', 'linkedin'],
  ['x', 'x', 'twitter'],
  ['tiktok', undefined, 'tiktok'],
  ['instagram', undefined, 'instagram'],
  ['kick', undefined, 'kick'],
  ['telegram', undefined, 'telegram'],
  ['rtmp', undefined, 'customrtmp', 'custom rtmp', 'custom-rtmp'],
  ['vimeo', undefined, 'vimeo'],
  ['amazonVero', undefined, 'amazon'],
  ['snapstream', undefined, 'snap'],
  ['varnelo', undefined, 'varnelo'],
];

export const platformKindOf = (given: string): string => {
  const text = given.toLowerCase();
  return (
    KINDS.find(([, exact, ...parts]) => text === exact || parts.some((part) => text.includes(part)))?.[0] ?? 'rtmp'
  );
};

export const platformIconKind = (value: unknown): string => (value ? platformKindOf(String(value)) : 'rtmp');

const BADGES = ['youtube', 'facebook', 'twitch', 'kick', 'telegram', 'instagram', 'tiktok', 'linkedin'];

/** The name of a platform's badge, or `vero` if it has none. */
export const platformKeyOf = (value: unknown): string => {
  const text = String(value || 'vero')
    .trim()
    .toLowerCase();
  return BADGES.find((key) => text.includes(key)) ?? 'vero';
};
