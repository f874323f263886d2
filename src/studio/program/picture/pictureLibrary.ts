import { blobOfDataAddress } from '../../../config/dataAddress';
import { loadableAddress } from '../../../config/localMedia';
import { isPictureOfTheWeb } from '../../../strangersPictures';
import { type Crop, normalizeCrop } from '../../composition';

/** A TAKE waits this long for a picture that is still loading. After that it goes on air without it. */
const WORTH_WAITING_MS = 300;
/** For a picture that was shown before the painter was lost, and must be decoded again. */
const LOST_WORTH_WAITING_MS = 5000;
/** The longest side of the largest output. A photo from a phone has six times as many pixels as that can show. */
const LONGEST_SIDE = 1920;

/**
 * Decodes on the page thread, but also reads what `createImageBitmap` refuses, such as an SVG or a photo whose last bytes
 * are missing.
 */
const decodeInElement = async (address: string): Promise<ImageBitmap> => {
  const image = new Image();
  image.crossOrigin = 'anonymous';
  image.src = address;
  await image.decode();
  const canvas = new OffscreenCanvas(image.naturalWidth, image.naturalHeight);
  canvas.getContext('2d', { willReadFrequently: true })?.drawImage(image, 0, 0);
  return canvas.transferToImageBitmap();
};

const blobAt = async (address: string): Promise<Blob> =>
  address.startsWith('data:') ? blobOfDataAddress(address) : (await fetch(address)).blob();

const decodeWhole = (address: string): Promise<ImageBitmap> =>
  blobAt(address)
    .then((blob) => createImageBitmap(blob))
    .catch((failure) => {
      // Not for a guest's own picture: an SVG could keep the page busy for ever.
      if (isPictureOfTheWeb(address)) throw failure;
      return decodeInElement(address);
    });

const decode = async (address: string, longestSide: number): Promise<ImageBitmap> => {
  const whole = await decodeWhole(address);
  const scale = longestSide / Math.max(whole.width, whole.height);
  if (scale >= 1) return whole;
  const scaled = (side: number) => Math.max(1, Math.round(side * scale));
  const small = await createImageBitmap(whole, {
    resizeWidth: scaled(whole.width),
    resizeHeight: scaled(whole.height),
    resizeQuality: 'high',
  });
  whole.close();
  return small;
};

/** `crop` is the part of the picture that is seen. The smaller it is, the more pixels are needed. */
export type WantedPicture = { url: string; crop?: Crop };

const sideFor = ({ crop }: WantedPicture): number => {
  const { w, h } = normalizeCrop(crop);
  // In steps, so that dragging the crop does not decode the picture again each time.
  return LONGEST_SIDE * 2 ** Math.ceil(Math.log2(1 / Math.min(w, h)));
};

type Entry = {
  /** Of the picture that is loaded, or loading. */
  longestSide: number;
  token?: string;
  isStarted: boolean;
  /** No TAKE needs to wait for it any more: one has done so, or the attempt to load it is over. */
  hasHadItsWait?: boolean;
  patience?: ReturnType<typeof setTimeout>;
};

type Given = {
  /** Gives the painter a picture, or takes it back if there is no bitmap. */
  give: (token: string, bitmap?: ImageBitmap) => void;
  onChange: () => void;
  decodePicture?: typeof decode;
};

/**
 * The pictures of the scenes in use, each decoded at the size at which it can be seen. The painter knows them by their
 * tokens. Pictures that may be needed later are decoded one after the other.
 */
export const createPictureLibrary = ({ give, onChange, decodePicture = decode }: Given) => {
  const entries = new Map<string, Entry>();
  /** The addresses of what the painter had when it was lost. */
  let lost: readonly string[] = [];
  /** Tokens of smaller versions that the painter may still need for its current scene. */
  const replaced: string[] = [];
  let lastToken = 0;
  let queue = Promise.resolve();

  const start = async (url: string, entry: Entry) => {
    const { longestSide } = entry;
    entry.isStarted = true;
    entry.hasHadItsWait = false;
    const isCurrent = () => entries.get(url) === entry && entry.longestSide === longestSide;
    const bitmap = await decodePicture(loadableAddress(url), longestSide).catch(() => undefined);
    if (!isCurrent()) return bitmap?.close();
    if (bitmap) {
      if (entry.token) replaced.push(entry.token);
      entry.token = `picture-${++lastToken}`;
      give(entry.token, bitmap);
      // The picture has all its pixels, so no crop needs another version.
      if (Math.max(bitmap.width, bitmap.height) < longestSide) entry.longestSide = Number.POSITIVE_INFINITY;
    }
    entry.hasHadItsWait = true;
    stopWaiting(entry);
  };
  const stopWaiting = (entry: Entry) => {
    clearTimeout(entry.patience);
    entry.patience = undefined;
    onChange();
  };

  /** Call this after the painter has got a scene that needs no other pictures. */
  const keepOnly = (urls: readonly string[]) => {
    lost = [];
    for (const token of replaced.splice(0)) give(token);
    for (const [url, { token, patience }] of entries) {
      if (urls.includes(url)) continue;
      clearTimeout(patience);
      entries.delete(url);
      if (token) give(token);
    }
  };

  return {
    load: (pictures: readonly WantedPicture[]) => {
      for (const picture of pictures) {
        const { url } = picture;
        const longestSide = sideFor(picture);
        const entry: Entry = entries.get(url) ?? { longestSide, isStarted: false };
        if (entry.isStarted && entry.longestSide >= longestSide) continue;
        entries.set(url, entry);
        entry.longestSide = Math.max(entry.longestSide, longestSide);
        void start(url, entry);
      }
    },
    loadLater: (urls: readonly string[]) => {
      for (const url of urls) {
        if (entries.has(url)) continue;
        const entry: Entry = { longestSide: LONGEST_SIDE, isStarted: false };
        entries.set(url, entry);
        queue = queue.then(() => {
          if (entries.get(url) === entry && !entry.isStarted) return start(url, entry);
        });
      }
    },
    /** Whether a scene with these pictures should not go on air yet. Their time runs from the first question. */
    areWorthWaitingFor: (pictures: readonly WantedPicture[]): boolean => {
      const wanted = pictures.flatMap(({ url }) => {
        const entry = entries.get(url);
        return entry ? { url, entry } : [];
      });
      for (const { url, entry } of wanted) {
        if (entry.hasHadItsWait) continue;
        entry.hasHadItsWait = true;
        clearTimeout(entry.patience);
        const patienceMs = lost.includes(url) ? LOST_WORTH_WAITING_MS : WORTH_WAITING_MS;
        entry.patience = setTimeout(stopWaiting, patienceMs, entry);
      }
      return wanted.some(({ entry }) => entry.patience !== undefined);
    },
    tokenOf: (url: string): string | undefined => entries.get(url)?.token,
    keepOnly,
    /** The painter was lost, and all its pictures with it. */
    startAnew: () => {
      const shown = [...lost, ...[...entries].flatMap(([url, { token }]) => (token ? url : []))];
      keepOnly([]);
      lost = shown;
    },
  };
};
