import { useState } from 'react';
import { Icon, type IconDrawing } from '../../../ui';

type PictureProps = {
  address: string;
  /** Leave it empty if the text beside the picture says the same. */
  name?: string;
  /** Shown if there is no picture, or it cannot be loaded. */
  otherwise: IconDrawing;
};

/** The picture of an account or a destination. Its address may have expired. */
export const Picture = ({ address, name = '', otherwise }: PictureProps) => {
  const [failed, setFailed] = useState('');
  if (!address || failed === address) return <Icon of={otherwise} size="l" />;
  return (
    <img className="picture" src={address} alt={name} referrerPolicy="no-referrer" onError={() => setFailed(address)} />
  );
};
