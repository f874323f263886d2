/** Pictures whose addresses strangers have chosen: viewers in the chat, and guests. */

/** Names that a network gives to its own devices. */
const OF_THIS_NETWORK = /\.(localhost|local|lan|home|internal|intranet|corp|private|home\.arpa)$/i;
/** Where the platforms keep emotes and faces. They make these pictures themselves. */
const PLATFORM_HOSTS = [
  ...['ggpht.com', 'lh3.googleusercontent.com', 'jtvnw.net', 'files.kick.com'],
  ...['fbcdn.net', 'cdninstagram.com', 'licdn.com', 'tiktokcdn.com', 'tiktokcdn-us.com'],
];
const LARGEST_BYTES = 4 * 1024 * 1024;
const MOST_KEPT = 200;

/**
 * Whether a stranger's picture may be loaded: from the web, never from this computer or its network, where opening an
 * address can do something. Pictures on the web have names; a number may lead anywhere.
 */
export const isPictureOfTheWeb = (address: string): boolean => {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  return protocol === 'https:' && /\.[a-z][a-z0-9-]+$/i.test(hostname) && !OF_THIS_NETWORK.test(hostname);
};

/** Nobody else learns from it where the operator is. */
export const isPlatformPicture = (address: string): boolean => {
  if (!isPictureOfTheWeb(address)) return false;
  const { hostname } = new URL(address);
  return PLATFORM_HOSTS.some((host) => hostname === host || hostname.endsWith(`.${host}`));
};

const readPicture = async (address: string): Promise<string> => {
  if (!isPictureOfTheWeb(address)) throw new Error('This picture is not on the web.');
  const { ok, body } = await fetch(address, { credentials: 'omit', referrerPolicy: 'no-referrer', redirect: 'error' });
  const parts: Uint8Array<ArrayBuffer>[] = [];
  let bytes = 0;
  for (const reader = body?.getReader(); reader; ) {
    const { done, value } = await reader.read();
    if (done) break;
    bytes += value.length;
    parts.push(value);
    if (bytes <= LARGEST_BYTES) continue;
    await reader.cancel();
    throw new Error('This picture is too large.');
  }
  if (!ok || bytes === 0) throw new Error('There is no picture.');
  // Under this type the browser takes pixels of every kind, and no SVG: a small one can keep the page busy for ever.
  return URL.createObjectURL(new Blob(parts, { type: 'image/png' }));
};

const kept = new Map<string, Promise<string>>();

/** An address under which the picture is safe to show. */
export const loadStrangersPicture = (address: string): Promise<string> => {
  const known = kept.get(address);
  if (known) return known;
  const reading = readPicture(address);
  kept.set(address, reading);
  const [oldest] = kept;
  if (kept.size > MOST_KEPT && oldest) {
    kept.delete(oldest[0]);
    oldest[1].then(URL.revokeObjectURL, () => {});
  }
  return reading;
};
