import { useState } from 'react';
import { Icon, type IconDrawing } from '../../../ui';

type PictureProps = {
  address: string;
  /** Empty where the words beside it say the same. */
  name?: string;
  /** Shown when there is no picture, or when it cannot be loaded. */
  otherwise: IconDrawing;
};

/** The picture of an account or a destination. Platforms let their addresses expire. */
export const Picture = ({ address, name = '', otherwise }: PictureProps) => {
  const [failed, setFailed] = useState('');
  if (!address || failed === address) return <Icon of={otherwise} size="l" />;
  return (
    <img className="picture" src={address} alt={name} referrerPolicy="no-referrer" onError={() => setFailed(address)} />
  );
};
