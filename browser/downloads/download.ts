/** The browser still reads the file when the download has begun. */
const READ_WITHIN_MS = 60_000;

/** The browser saves it where it saves all downloads, or asks for a place. */
export const download = (file: Blob, name: string): void => {
  const address = URL.createObjectURL(file);
  Object.assign(document.createElement('a'), { href: address, download: name }).click();
  setTimeout(() => URL.revokeObjectURL(address), READ_WITHIN_MS);
};
