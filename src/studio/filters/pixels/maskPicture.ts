type Size = { width: number; height: number };

const scaleOf = (fit: string, picture: Size, size: Size): [number, number] => {
  const scales: [number, number] = [size.width / picture.width, size.height / picture.height];
  if (fit !== 'fit' && fit !== 'fill') return scales;
  const scale = (fit === 'fit' ? Math.min : Math.max)(...scales);
  return [scale, scale];
};

/** The pixels of a mask that lies over a picture of this size. They are transparent where the mask does not reach. */
export const pictureOver = (picture: ImageBitmap, size: Size, fit: string, opacity: number): Uint8ClampedArray => {
  const context = new OffscreenCanvas(size.width, size.height).getContext('2d');
  if (!context) throw new Error('This browser cannot create a canvas.');
  const [acrossX, acrossY] = scaleOf(fit, picture, size);
  const width = picture.width * acrossX;
  const height = picture.height * acrossY;
  context.globalAlpha = opacity;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, (size.width - width) / 2, (size.height - height) / 2, width, height);
  return context.getImageData(0, 0, size.width, size.height).data;
};
