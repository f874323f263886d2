/** Reads the file in a `data:` address. The content security policy does not allow `fetch` for it. */
export const blobOfDataAddress = (address: string): Blob => {
  const comma = address.indexOf(',');
  const text = atob(address.slice(comma + 1));
  const bytes = new Uint8Array(text.length);
  for (let at = 0; at < text.length; at += 1) bytes[at] = text.charCodeAt(at);
  const [type = ''] = address.slice('data:'.length, comma).split(';');
  return new Blob([bytes], { type });
};
