import { type ReactNode, useEffect, useState } from 'react';
import { isPlatformPicture, loadStrangersPicture } from '../../strangersPictures';

type StrangersPictureProps = {
  address: string;
  /** In its place until it is there, and where it may not be loaded. */
  otherwise: ReactNode;
  className?: string;
  alt?: string;
  /** Width and height, where no style gives them. */
  size?: number;
};

/** A picture whose address a stranger has chosen. */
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
