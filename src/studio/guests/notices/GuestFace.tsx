import { useState } from 'react';

/** As long as there is no picture, a letter. */
export const GuestFace = ({ name, pictureUrl }: { name: string; pictureUrl: string | null }) => {
  const [isBroken, setBroken] = useState(false);
  return (
    <span className="face guest-face" aria-hidden>
      {pictureUrl && !isBroken ? (
        <img src={pictureUrl} alt="" referrerPolicy="no-referrer" onError={() => setBroken(true)} />
      ) : (
        name.charAt(0).toUpperCase()
      )}
    </span>
  );
};
