import { StrangersPicture } from '../../../ui';
import type { MixerGuest } from './mixerGuests';

type Given = Pick<MixerGuest, 'initials' | 'pictureUrl' | 'color'>;

/** A guest's picture, or their initials if it is missing or does not load. */
export const GuestFace = ({ initials, pictureUrl, color }: Given) => (
  <span className="face guest-portrait" style={{ background: color }} aria-hidden>
    <StrangersPicture address={pictureUrl} otherwise={initials} />
  </span>
);
