export const base64Url = (bytes: Uint8Array): string =>
  btoa(String.fromCharCode(...bytes))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '');

/** Nobody can guess it. */
export const randomText = (): string => base64Url(crypto.getRandomValues(new Uint8Array(32)));
