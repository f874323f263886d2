import { StrangersPicture } from '../../../ui';

type GuestFaceProps = { name: string; pictureUrl: string | null; initials?: string };

/** A guest's profile picture, or their initials if there is none. */
export const GuestFace = ({ name, pictureUrl, initials = name.charAt(0).toUpperCase() }: GuestFaceProps) => (
  <span className="face guest-face" aria-hidden>
    <StrangersPicture address={pictureUrl ?? ''} otherwise={initials} />
  </span>
);
