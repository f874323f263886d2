/*
 * Defines who may invite the operator and turns an untyped answer into complete rules, so that
 * callers get a valid mode and two lists whatever arrives.
 */
import { fieldsOf, firstText, textOf } from '../../../bridge/reading';

export const INVITE_MODES = [
  {
    id: 'anyone',
    name: 'Anyone',
    more: 'Anyone can invite you. Turn one down and that person cannot invite you again for 30 minutes.',
  },
  { id: 'list', name: 'Only people I choose', more: 'Only the people on your list can invite you.' },
  { id: 'nobody', name: 'Nobody', more: 'Nobody can send you an invitation. Links people share with you still work.' },
] as const;

export type InvitePerson = { id: string; nickname: string; name: string };
export type InviteRules = {
  mode: (typeof INVITE_MODES)[number]['id'];
  allow: InvitePerson[];
  blocked: InvitePerson[];
  autoJoinOwnVero: boolean;
};

const readPeople = (given: unknown): InvitePerson[] =>
  (Array.isArray(given) ? given : []).map(fieldsOf).flatMap(({ id, nickname, name }) => {
    // An entry without an id becomes an empty array, which flatMap drops. A missing name falls
    // back to the nickname.
    const person = { id: textOf(id), nickname: textOf(nickname), name: firstText(name, nickname) };
    return person.id ? person : [];
  });

/**
 * An unknown mode reads as 'anyone'. Joining needs a real true: the string "true" gives false.
 */
export const readInviteRules = (given: unknown): InviteRules => {
  const { mode, allow, blocked, autoJoinOwnVero } = fieldsOf(given);
  return {
    mode: INVITE_MODES.find(({ id }) => id === mode)?.id ?? 'anyone',
    allow: readPeople(allow),
    blocked: readPeople(blocked),
    autoJoinOwnVero: autoJoinOwnVero === true,
  };
};
