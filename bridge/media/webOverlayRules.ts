/** The rules for web overlays. The dialog and the host both apply them. */

export type AddressRefusal = 'empty' | 'unparseable' | 'insecure' | 'scheme' | 'no-host';
export type CheckedAddress = { ok: true; url: string } | { ok: false; reason: AddressRefusal; message: string };

const MESSAGES = {
  empty: 'Enter the address of the overlay page.',
  unparseable: 'That is not a complete web address.',
  insecure: 'Web Overlay requires https. An http page can be rewritten in transit and would go out live.',
  'no-host': 'That address has no host.',
};
/**
 * `scheme` is the one reason missing from these keys, because its message has to name the scheme
 * that was typed.
 */
const refuse = (reason: keyof typeof MESSAGES): CheckedAddress => ({ ok: false, reason, message: MESSAGES[reason] });

const HAS_SCHEME = /^[a-z][a-z\d+.-]*:/i;
/**
 * The name must end where the text ends or a path, port, query or fragment begins. Apart from
 * "localhost" it needs a dot, so a single word such as "overlay" does not match.
 */
const LOOKS_LIKE_HOST = /^(?:localhost|[\w-]+(?:\.[\w-]+)+)(?=$|[/:?#])/i;

/** The scheme may be left out. An address that says "http" is never changed into another one. */
export const normalizeWebOverlayUrl = (raw: unknown): CheckedAddress => {
  const typed = String(raw ?? '').trim();
  if (!typed) return refuse('empty');
  const address = !HAS_SCHEME.test(typed) && LOOKS_LIKE_HOST.test(typed) ? `https://${typed}` : typed;
  if (!URL.canParse(address)) return refuse('unparseable');
  const { protocol, hostname, href } = new URL(address);
  // This comes before the general scheme check, which would otherwise answer http with the wrong
  // reason.
  if (protocol === 'http:') return refuse('insecure');
  if (protocol !== 'https:') {
    const message = `${protocol.slice(0, -1)} addresses cannot be used as an overlay. Use an https page.`;
    return { ok: false, reason: 'scheme', message };
  }
  return hostname ? { ok: true, url: href } : refuse('no-host');
};

const WIDTH = { usual: 1920, least: 16, most: 3840 };
const HEIGHT = { usual: 1080, least: 16, most: 2160 };
const REFRESH = { least: 5, most: 86_400 };

/**
 * Rounds before it limits, so the result is a whole number within both bounds: for a width, 3
 * gives 16 and 5000 gives 3840.
 */
const held = (value: number, { least, most }: { least: number; most: number }): number =>
  Math.min(most, Math.max(least, Math.round(value)));
const sideOf = (value: unknown, side: typeof WIDTH): number => {
  // `Number(null)` is 0, which would be held at the least size. NaN leads to the usual size
  // instead.
  const given = Number(value ?? Number.NaN);
  return held(Number.isFinite(given) ? given : side.usual, side);
};

export const pageWidthOf = (value: unknown): number => sideOf(value, WIDTH);
export const pageHeightOf = (value: unknown): number => sideOf(value, HEIGHT);

/** Without a size, a page gets that of the program. */
export const pageSizeOf = ({ width, height }: { width?: unknown; height?: unknown }) =>
  !width && !height
    ? { width: WIDTH.usual, height: HEIGHT.usual }
    : { width: pageWidthOf(width), height: pageHeightOf(height) };

/** In whole seconds; 0 means never. */
export const refreshSecondsOf = (value: unknown): number => {
  const seconds = Number(value);
  // NaN fails this comparison too, so unreadable values give 0, while 0.5 is raised to 5.
  return seconds > 0 ? held(seconds, REFRESH) : 0;
};
