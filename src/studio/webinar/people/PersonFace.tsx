/*
 * Draws a person's picture and gives GuestFace the initials made from the name.
 */
import { nameInitials } from '../../drawing';
import { GuestFace } from '../../guests';
import type { Participant } from './participants';

export const PersonFace = ({ name, pictureUrl }: Pick<Participant, 'name' | 'pictureUrl'>) => (
  <GuestFace name={name} pictureUrl={pictureUrl} initials={nameInitials(name)} />
);
