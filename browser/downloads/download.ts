/** The browser still reads the file after the download has started. */
const READ_WITHIN_MS = 60_000;

/** The browser saves the file with its other downloads, or asks for a place. */
export const download = (file: Blob, name: string): void => {
  const address = URL.createObjectURL(file);
  Object.assign(document.createElement('a'), { href: address, download: name }).click();
  setTimeout(() => URL.revokeObjectURL(address), READ_WITHIN_MS);
};
