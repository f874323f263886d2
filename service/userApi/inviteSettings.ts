/*
 * Reads and changes the invite settings of the signed-in account, with one wrapper that gives each
 * route the same sign-in and the same answer.
 */
import type { Account } from '../accounts/accounts';
import { asText } from '../http/fields';
import type { Call, Routes } from '../http/routes';
import type { UserServices } from './services';

/** The settings for who may invite the signed-in account. Each change returns all of them. */
export const inviteSettingsRoutes = ({ signIns, inviteSettings }: UserServices): Routes => {
  // The settings are read after the change, so the answer already contains it. If the change
  // throws, no settings are returned. Reading alone passes a change that does nothing.
  const after = (change: (account: Account, call: Call) => void) => (call: Call) => {
    const { account } = signIns.signedIn(call);
    change(account, call);
    return { settings: inviteSettings.shown(account) };
  };
  // Own-live is switched on only by the value true; the text "true" or a missing field switches it
  // off.
  return {
    'GET users/invite-settings': after(() => {}),
    'PUT users/invite-settings': after((account, { body }) => inviteSettings.setMode(account, body.mode)),
    'PUT users/invite-settings/own-live': after((account, { body }) =>
      inviteSettings.setAutoJoin(account, body.autoJoinOwnVero === true),
    ),
    'POST users/invite-settings/allow': after((account, { body }) =>
      inviteSettings.allow(account, asText(body.identifier)),
    ),
    'DELETE users/invite-settings/allow/:userId': after((account, { params }) =>
      inviteSettings.disallow(account, params.userId ?? ''),
    ),
    'DELETE users/invite-settings/block/:userId': after((account, { params }) =>
      inviteSettings.unblock(account, params.userId ?? ''),
    ),
  };
};
