/*
 * Loads and changes who may invite the account, including its lists of allowed and blocked people.
 * The handlers check their input and pass it to `ask`, which adds the token, calls `askUserApi`
 * and returns the settings from the answer. Since the input is checked first, a bad value is
 * refused with its own message even when the token is missing. Failures carry `settings: null`.
 */
import type { Failure } from '../../bridge/declaration';
import type { InviteSettingsAnswer } from '../../bridge/guests/inviteSettings';
import { isObjectId } from '../../bridge/reading';
import { askUserApi, signInAgain, type UserRecords } from './userApi';

const PATH = 'users/invite-settings';
const MODES = ['anyone', 'nobody', 'list'];
const LONGEST_NAME = 254;
const FORBIDDEN = 403;

/**
 * `path` is added to `PATH` as it stands, so it needs its leading slash: "/allow" gives
 * "users/invite-settings/allow".
 */
type Asked = { method: 'GET' | 'POST' | 'PUT' | 'DELETE'; path?: string; body?: object; fallback: string };

const refuse = (message: string) => ({ ok: false, settings: null, message }) as const;

/** Handles the setting of who may invite the account. The service stores it, and explains its refusals itself. */
export const registerInviteSettingsHandlers = ({ bridge, clients, account }: UserRecords): void => {
  const withoutSettings = (failure: Failure) => ({ ...failure, settings: null });
  const ask = async (payload: unknown, { path = '', ...asked }: Asked): Promise<InviteSettingsAnswer> => {
    const token = account.tokenFromPayload(payload);
    if (!token) return withoutSettings(signInAgain);
    const answer = await askUserApi(clients, { path: `${PATH}${path}`, token, ...asked });
    // A success without settings is still a success, with null in their place.
    if (answer.ok) return { ok: true, settings: answer.fields.settings ?? null };
    // This refusal is about the other person, not about the user's own sign-in.
    return withoutSettings({ ...answer, authInvalid: answer.authInvalid === true && answer.status !== FORBIDDEN });
  };
  // The id goes into the path, so anything that is not an object id is refused before a request is
  // made. A missing id becomes empty text first.
  const remove = async (payload: { userId?: unknown }, list: 'allow' | 'block', fallback: string) => {
    const id = String(payload?.userId ?? '');
    if (!isObjectId(id)) return refuse('Unknown person.');
    return ask(payload, { method: 'DELETE', path: `/${list}/${id}`, fallback });
  };

  bridge.answer('inviteSettings', 'load', (payload) =>
    ask(payload, { method: 'GET', fallback: 'Unable to load who can invite you.' }),
  );
  bridge.answer('inviteSettings', 'setMode', async (payload) => {
    const { mode } = payload;
    if (!MODES.includes(mode)) return refuse('Choose who can invite you.');
    return ask(payload, { method: 'PUT', body: { mode }, fallback: 'Unable to save who can invite you.' });
  });
  bridge.answer('inviteSettings', 'setAutoJoinOwnVero', (payload) => {
    // Only a real `true` turns this on; "true" or 1 is sent as false.
    const body = { autoJoinOwnVero: payload.autoJoinOwnVero === true };
    return ask(payload, { method: 'PUT', path: '/own-live', body, fallback: 'Unable to save your choice.' });
  });
  bridge.answer('inviteSettings', 'allow', async (payload) => {
    // Null becomes empty text here, not the word "null", and is then refused below.
    const identifier = String(payload.identifier ?? '')
      .trim()
      .slice(0, LONGEST_NAME);
    if (!identifier) return refuse('Enter a username or email.');
    return ask(payload, {
      method: 'POST',
      path: '/allow',
      body: { identifier },
      fallback: 'Unable to add this person.',
    });
  });
  bridge.answer('inviteSettings', 'disallow', (payload) => remove(payload, 'allow', 'Unable to remove this person.'));
  bridge.answer('inviteSettings', 'unblock', (payload) => remove(payload, 'block', 'Unable to unblock this person.'));
};
