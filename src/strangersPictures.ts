/** Loads pictures whose addresses come from strangers, such as viewers in the chat and guests. */

/** Host names of devices in the local network. */
const OF_THIS_NETWORK = /\.(localhost|local|lan|home|internal|intranet|corp|private|home\.arpa)$/i;
/** The platforms' own servers for emotes and profile pictures. */
const PLATFORM_HOSTS = [
  'ggpht.com',
  'lh3.googleusercontent.com',
  'jtvnw.net',
  'files.kick.com',
  'fbcdn.net',
  'cdninstagram.com',
  'licdn.com',
  'tiktokcdn.com',
  'tiktokcdn-us.com',
];
const LARGEST_BYTES = 4 * 1024 * 1024;
const MOST_KEPT = 200;

/**
 * Allows only addresses on the public web. On this computer or in its network, just opening an address can trigger
 * something. Bare IP addresses are refused, because they may lead there.
 */
export const isPictureOfTheWeb = (address: string): boolean => {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  return protocol === 'https:' && /\.[a-z][a-z0-9-]+$/i.test(hostname) && !OF_THIS_NETWORK.test(hostname);
};

/** These may be loaded directly: only the platform learns the operator's IP address. */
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
  // With this type the browser reads every pixel format, but no SVG: even a small SVG can keep the page busy forever.
  return URL.createObjectURL(new Blob(parts, { type: 'image/png' }));
};

const kept = new Map<string, Promise<string>>();

/** Loads a picture and returns an object URL that is safe to show. */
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
