import { useEffect, useState } from 'react';
import { loadableAddress } from '../../../config/localMedia';

/** These may be animated in an `<img>`, while the program shows only their first picture. */
const MAY_MOVE = /^data:image\/(gif|webp)|\.(gif|webp)$/i;

const firstPictureOf = async (address: string): Promise<string> => {
  const bitmap = await createImageBitmap(await (await fetch(address)).blob());
  const canvas = new OffscreenCanvas(bitmap.width, bitmap.height);
  canvas.getContext('2d')?.drawImage(bitmap, 0, 0);
  bitmap.close();
  return URL.createObjectURL(await canvas.convertToBlob());
};

/** The address of a layer's picture as the audience sees it. `undefined` while that picture is being made. */
export const useStillPicture = (url: string): string | undefined => {
  const [still, setStill] = useState<{ url: string; address: string }>();
  const address = loadableAddress(url);
  const mayMove = MAY_MOVE.test(url);
  useEffect(() => {
    if (!mayMove) return;
    let made = '';
    let isLeft = false;
    firstPictureOf(address).then(
      (first) => {
        made = first;
        if (isLeft) URL.revokeObjectURL(first);
        else setStill({ url, address: first });
      },
      // The `<img>` reports the error.
      () => isLeft || setStill({ url, address }),
    );
    return () => {
      isLeft = true;
      URL.revokeObjectURL(made);
      setStill(undefined);
    };
  }, [mayMove, url, address]);
  if (!mayMove) return address;
  return still?.url === url ? still.address : undefined;
};
