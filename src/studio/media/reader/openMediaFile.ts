import { ADTS, Input, MP3, MP4, OGG, QTFF, UrlSource, WAVE, WEBM } from 'mediabunny';

/** Only what lies in the file itself: a playlist could name any address. */
const FORMATS = [MP4, QTFF, WEBM, MP3, OGG, ADTS, WAVE];

const MEBIBYTE = 2 ** 20;
/** Some seconds of a good clip. Each that is open has a cache of its own. */
const CACHE_BYTES = 16 * MEBIBYTE;
/** The host is on this computer: a request that fails three times fails for a reason. */
const MOST_RETRIES = 2;
const RETRY_SECONDS = 0.2;

export const openMediaFile = (address: string): Input =>
  new Input({
    formats: FORMATS,
    source: new UrlSource(address, {
      maxCacheSize: CACHE_BYTES,
      getRetryDelay: (attempts) => (attempts > MOST_RETRIES ? null : RETRY_SECONDS),
      // Whoever reads next gets the error.
      handleUnhandledError: () => {},
    }),
  });
