/*
 * Loads and saves the account's public profile through one shared `ask`, which adds the token and
 * puts `profile: null` on every failure. A success can also have a null profile, which means that
 * the service returned none, so callers have to look at `ok` to tell the two apart.
 */
import type { PublicProfile } from '../../bridge/account/publicProfile';
import { fieldsOf, isRecord } from '../../bridge/reading';
import { askUserApi, signInAgain, type UserRecords } from './userApi';

const PATH = 'users/public-profile';
const LONGEST_FIELD = 2000;

/**
 * A missing value becomes empty text, and 2500 characters are cut to 2000.
 */
const fieldOf = (value: unknown): string => String(value ?? '').slice(0, LONGEST_FIELD);

/**
 * Handles the profile that attendees of a webinar read about its host. The service cleans it, and explains its refusals
 * itself.
 */
export const registerPublicProfileHandlers = ({ bridge, clients, account }: UserRecords): void => {
  const ask = async (payload: unknown, asked: { method: 'GET' | 'PUT'; body?: object; fallback: string }) => {
    const token = account.tokenFromPayload(payload);
    if (!token) return { ...signInAgain, profile: null };
    // An empty or null answer counts here as a host without a profile, not as a failure.
    const answer = await askUserApi(clients, { path: PATH, token, mayBeMissing: true, ...asked });
    if (!answer.ok) return { ...answer, profile: null };
    const { profile } = answer.fields;
    return { ok: true, profile: isRecord(profile) ? (profile as PublicProfile) : null } as const;
  };

  bridge.answer('publicProfile', 'load', (payload) =>
    ask(payload, { method: 'GET', fallback: 'Unable to load your profile.' }),
  );
  bridge.answer('publicProfile', 'save', (payload) => {
    // Only these three fields are sent, and each save sends all of them. One that the page leaves
    // out arrives as empty text.
    const { bio, linkedinUrl, websiteUrl } = fieldsOf(payload?.profile);
    const profile: PublicProfile = {
      bio: fieldOf(bio),
      linkedinUrl: fieldOf(linkedinUrl),
      websiteUrl: fieldOf(websiteUrl),
    };
    return ask(payload, { method: 'PUT', body: { profile }, fallback: 'Unable to save your profile.' });
  });
};
