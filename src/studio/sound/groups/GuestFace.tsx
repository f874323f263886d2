/*
 * Shows a guest's picture on their color and falls back to the initials.
 */
import { useState } from 'react';
import type { MixerGuest } from './mixerGuests';

type Given = Pick<MixerGuest, 'initials' | 'pictureUrl' | 'color'>;

/** Their picture, and their initials where it is missing or does not load. */
export const GuestFace = ({ initials, pictureUrl, color }: Given) => {
  // The address that failed, rather than a flag: a new `pictureUrl` differs from it and is tried
  // without a reset.
  const [broken, setBroken] = useState('');
  return (
    <span className="face guest-portrait" style={{ background: color }} aria-hidden>
      {pictureUrl && pictureUrl !== broken ? (
        <img
          src={pictureUrl}
          alt=""
          draggable={false}
          referrerPolicy="no-referrer"
          onError={() => setBroken(pictureUrl)}
        />
      ) : (
        initials
      )}
    </span>
  );
};
