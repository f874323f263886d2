const LOCAL_MEDIA = 'vn-media://local/';
const isWindowsPath = (text: string) => /^[A-Za-z]:[\\/]/.test(text);
const hasScheme = (text: string) => /^[A-Za-z][\w+.-]*:/.test(text) && !isWindowsPath(text);

/** The address of a local file in the state and in saved files. */
export const localMediaUrl = (pathOrAddress: string): string =>
  hasScheme(pathOrAddress) ? pathOrAddress : `${LOCAL_MEDIA}${encodeURIComponent(pathOrAddress)}`;

/** The path behind such an address; empty for any other address. */
export const localPathOf = (address: string): string => {
  try {
    return address.startsWith(LOCAL_MEDIA) ? decodeURIComponent(address.slice(LOCAL_MEDIA.length)) : '';
  } catch {
    return '';
  }
};

/** The address that an element can load. The host serves local files from the page's own origin. */
export const loadableAddress = (address: string, servedAt?: string): string => {
  if (!address.startsWith(LOCAL_MEDIA)) return address;
  const held = servedAt === undefined && window.varneloPictureAddress?.(localPathOf(address));
  return held || `${servedAt ?? window.varneloLocalMediaPath ?? ''}${address.slice(LOCAL_MEDIA.length)}`;
};
