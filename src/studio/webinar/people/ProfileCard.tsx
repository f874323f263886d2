/*
 * Shows a person's face, name, role and, as far as they are filled in, the text and links of their
 * profile. Links open in a new tab with their full address, while the visible text is shortened by
 * profileLinkText.
 */
import { Globe } from 'lucide-react';
import { Icon } from '../../../ui';
import { PersonFace } from './PersonFace';
import type { Participant } from './participants';

/** An address without "https://", "www." and the last slash. */
export const profileLinkText = (address: string): string =>
  address
    .replace(/^https?:\/\//i, '')
    .replace(/^www\./i, '')
    .replace(/\/$/, '');

/**
 * The role goes before the presence: a co-host who still waits reads "Co-host". Blocked attendees
 * read "Guest".
 */
const roleWords = ({ role, presence }: Participant): string => {
  if (role === 'cohost') return 'Co-host';
  if (role === 'speaker') return 'Speaker';
  return presence === 'waiting' ? 'Waiting to join' : 'Guest';
};

/** Somebody's public profile. */
export const ProfileCard = ({ person }: { person: Participant }) => {
  // A null profile gives three undefined fields, so only the note remains.
  const { bio, linkedinUrl, websiteUrl } = person.profile ?? {};
  return (
    <div className="profile-card">
      <PersonFace {...person} />
      <strong>
        <bdi>{person.name}</bdi>
      </strong>
      <p className="legend">{roleWords(person)}</p>
      {bio && <p>{bio}</p>}
      {linkedinUrl && (
        <a className="link" href={linkedinUrl} target="_blank" rel="noopener noreferrer">
          <b>in</b> {profileLinkText(linkedinUrl)}
        </a>
      )}
      {websiteUrl && (
        <a className="link" href={websiteUrl} target="_blank" rel="noopener noreferrer">
          <Icon of={Globe} /> {profileLinkText(websiteUrl)}
        </a>
      )}
      {!person.profile && <p className="note">No profile yet.</p>}
    </div>
  );
};
