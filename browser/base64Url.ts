export const base64Url = (bytes: Uint8Array): string =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '');

/** A random text that nobody can guess. */
export const randomText = (): string => base64Url(crypto.getRandomValues(new Uint8Array(32)));
