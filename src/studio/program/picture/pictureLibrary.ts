import { blobOfDataAddress } from '../../../config/dataAddress';
import { loadableAddress } from '../../../config/localMedia';
import { isPictureOfTheWeb } from '../../../strangersPictures';

/** A TAKE waits this long for a picture that is still loading. After that it goes on air without it. */
const WORTH_WAITING_MS = 300;

/** An element decodes on the page thread, but it also reads what a blob's decoder does not, as SVG. */
const decodeInElement = async (address: string): Promise<ImageBitmap> => {
  const image = new Image();
  image.crossOrigin = 'anonymous';
  image.src = address;
  await image.decode();
  return createImageBitmap(image, { resizeWidth: image.naturalWidth, resizeHeight: image.naturalHeight });
};

const blobAt = async (address: string): Promise<Blob> =>
  address.startsWith('data:') ? blobOfDataAddress(address) : (await fetch(address)).blob();

const decode = (address: string): Promise<ImageBitmap> =>
  blobAt(address)
    .then((blob) => createImageBitmap(blob))
    .catch((failure) => {
      // A guest's own picture: an SVG could keep the page busy for ever.
      if (isPictureOfTheWeb(address)) throw failure;
      return decodeInElement(address);
    });

type Entry = { token: string; isLoaded: boolean; patience?: ReturnType<typeof setTimeout> };

type Given = {
  /** Hands a picture to the painter, or without a bitmap takes it back. */
  give: (token: string, bitmap?: ImageBitmap) => void;
  onChange: () => void;
};

/** The pictures of the scenes in use. Each is decoded and sent once, and named by a token from then on. */
export const createPictureLibrary = ({ give, onChange }: Given) => {
  const entries = new Map<string, Entry>();
  let lastToken = 0;

  const load = (url: string) => {
    const entry: Entry = { token: `picture-${++lastToken}`, isLoaded: false };
    const stopWaiting = () => {
      clearTimeout(entry.patience);
      entry.patience = undefined;
      if (entries.get(url) === entry) onChange();
    };
    entry.patience = setTimeout(stopWaiting, WORTH_WAITING_MS);
    entries.set(url, entry);
    decode(loadableAddress(url)).then((bitmap) => {
      if (entries.get(url) !== entry) return bitmap.close();
      give(entry.token, bitmap);
      entry.isLoaded = true;
      stopWaiting();
    }, stopWaiting);
  };

  return {
    load: (urls: readonly string[]) => {
      for (const url of urls) if (!entries.has(url)) load(url);
    },
    isWorthWaitingFor: (url: string): boolean => entries.get(url)?.patience !== undefined,
    tokenOf: (url: string): string | undefined => {
      const entry = entries.get(url);
      return entry?.isLoaded ? entry.token : undefined;
    },
    keepOnly: (urls: readonly string[]) => {
      for (const [url, { token, patience }] of entries) {
        if (urls.includes(url)) continue;
        clearTimeout(patience);
        entries.delete(url);
        give(token);
      }
    },
  };
};
