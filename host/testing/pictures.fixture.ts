/** The beginning of a picture file, padded to a minimum length. */
export const bytes = (...parts: (string | number[])[]): Buffer => {
  const known = Buffer.concat(
    parts.map((part) => (typeof part === 'string' ? Buffer.from(part, 'latin1') : Buffer.from(part))),
  );
  return Buffer.concat([known, Buffer.alloc(Math.max(0, 40 - known.length))]);
};
export const png = (width: number, height: number): Buffer => {
  const picture = bytes('\x89PNG\r\n\x1a\n', [0, 0, 0, 13], 'IHDR');
  picture.writeUInt32BE(width, 16);
  picture.writeUInt32BE(height, 20);
  return picture;
};
