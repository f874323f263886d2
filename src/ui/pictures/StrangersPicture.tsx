import { type ReactNode, useEffect, useState } from 'react';
import { isPlatformPicture, loadStrangersPicture } from '../../strangersPictures';

type StrangersPictureProps = {
  address: string;
  /** Shown while the picture is loading, and if it may not be loaded. */
  otherwise: ReactNode;
  className?: string;
  alt?: string;
  /** The width and height, if there is no style for them. */
  size?: number;
};

/** Safely shows a picture whose address comes from a stranger (`src/strangersPictures.ts`). */
export const StrangersPicture = ({ address, otherwise, className, alt = '', size }: StrangersPictureProps) => {
  const [source, setSource] = useState('');
  useEffect(() => {
    let isGone = false;
    const show = (safe: string) => {
      if (!isGone) setSource(safe);
    };
    if (isPlatformPicture(address)) show(address);
    else {
      show('');
      if (address) loadStrangersPicture(address).then(show, () => {});
    }
    return () => {
      isGone = true;
    };
  }, [address]);

  if (!source) return otherwise;
  return (
    <img
      src={source}
      alt={alt}
      width={size}
      height={size}
      className={className}
      loading="lazy"
      decoding="async"
      draggable={false}
      referrerPolicy="no-referrer"
      onError={() => setSource('')}
    />
  );
};
