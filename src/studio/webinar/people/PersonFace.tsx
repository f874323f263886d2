import { GuestFace } from '../../guests';
import { type Participant, personInitials } from './participants';

export const PersonFace = ({ name, pictureUrl }: Pick<Participant, 'name' | 'pictureUrl'>) => (
  <GuestFace name={name} pictureUrl={pictureUrl} initials={personInitials(name)} />
);
