const LOCAL_MEDIA = 'vn-media://local/';
const isWindowsPath = (text: string) => /^[A-Za-z]:[\\/]/.test(text);
const hasScheme = (text: string) => /^[A-Za-z][\w+.-]*:/.test(text) && !isWindowsPath(text);

/** The address under which a local file is kept in state and in files. */
export const localMediaUrl = (pathOrAddress: string): string =>
  hasScheme(pathOrAddress) ? pathOrAddress : `${LOCAL_MEDIA}${encodeURIComponent(pathOrAddress)}`;

/** The file behind such an address; empty when it is another one. */
export const localPathOf = (address: string): string => {
  try {
    return address.startsWith(LOCAL_MEDIA) ? decodeURIComponent(address.slice(LOCAL_MEDIA.length)) : '';
  } catch {
    return '';
  }
};

/** What an element loads for a kept address. The host serves local files at the page's own origin. */
export const loadableAddress = (address: string, servedAt?: string): string => {
  if (!address.startsWith(LOCAL_MEDIA)) return address;
  const held = servedAt === undefined && window.varneloPictureAddress?.(localPathOf(address));
  return held || `${servedAt ?? window.varneloLocalMediaPath ?? ''}${address.slice(LOCAL_MEDIA.length)}`;
};
