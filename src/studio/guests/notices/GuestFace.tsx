import { useState } from 'react';

type GuestFaceProps = { name: string; pictureUrl: string | null; initials?: string };

/** As long as there is no picture, their initials. Its address is their own choice. */
export const GuestFace = ({ name, pictureUrl, initials = name.charAt(0).toUpperCase() }: GuestFaceProps) => {
  const [isBroken, setBroken] = useState(false);
  return (
    <span className="face guest-face" aria-hidden>
      {pictureUrl && !isBroken ? (
        <img src={pictureUrl} alt="" referrerPolicy="no-referrer" onError={() => setBroken(true)} />
      ) : (
        initials
      )}
    </span>
  );
};
