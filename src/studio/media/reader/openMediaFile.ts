import { ADTS, Input, MP3, MP4, OGG, QTFF, UrlSource, WAVE, WEBM } from 'mediabunny';

/** No playlists: they could name any address. */
const FORMATS = [MP4, QTFF, WEBM, MP3, OGG, ADTS, WAVE];

const MEBIBYTE = 2 ** 20;
/** A few seconds of a high-quality clip. Each open file has a cache of its own. */
const CACHE_BYTES = 16 * MEBIBYTE;
/** The host runs on this computer, so a request that fails three times will not succeed later. */
const MOST_RETRIES = 2;
const RETRY_SECONDS = 0.2;

export const openMediaFile = (address: string): Input =>
  new Input({
    formats: FORMATS,
    source: new UrlSource(address, {
      maxCacheSize: CACHE_BYTES,
      getRetryDelay: (attempts) => (attempts > MOST_RETRIES ? null : RETRY_SECONDS),
      // The next read throws the error.
      handleUnhandledError: () => {},
    }),
  });
