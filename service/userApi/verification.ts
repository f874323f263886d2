/*
 * Handles the codes that confirm an account's e-mail address or phone number, and the request to
 * change that number. The caller is resolved through signIns before anything else happens.
 * Confirming and changing both answer with a new access token, built from the account that confirm
 * or change returned and not from the one read at the start, so the caller's token matches what
 * was stored.
 */
import { readProfile, requireFields } from '../accounts/profileRules';
import { verificationChannel } from '../accounts/verification';
import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Routes } from '../http/routes';
import type { UserServices } from './services';

export const verificationRoutes = ({ accounts, signIns, verification }: UserServices): Routes => ({
  'POST auth/verify-otp-code': (call) => {
    const { account, signIn } = signIns.signedInAsOwner(call);
    const { email, code, verificationChannel: channel } = call.body;
    // Either the address in use or the one still waiting for confirmation is accepted; the typed
    // one is lowercased before the comparison.
    if (![account.email, account.pendingEmail].includes(asText(email).toLowerCase()))
      throw new Refusal(400, 'The code you entered is incorrect.', { code: 'CODE_INCORRECT' });
    const confirmed = verification.confirm(account, asText(code), asText(channel));
    return { accessToken: signIns.accessToken({ account: confirmed, signIn }), email: confirmed.email };
  },

  'POST auth/resend-otp-code': (call) => {
    const { account } = signIns.signedIn(call);
    const channel = asText(call.body.verificationChannel);
    // A new e-mail address is always confirmed by e-mail, whichever channel the account uses.
    const isForNewEmail = channel === 'email' && account.pendingEmail !== '';
    if (channel !== verificationChannel(account) && !isForNewEmail)
      throw new Refusal(400, 'This account gets its codes by another channel.', { code: 'WRONG_CHANNEL' });
    verification.sendAgain(account, channel === 'email' ? 'email' : 'sms');
    return { ok: true };
  },

  'PUT users/updatePhone': (call) => {
    const { account, signIn } = signIns.signedInAsOwner(call);
    const profile = readProfile({ phoneNumber: call.body.newPhoneNumber });
    requireFields(profile, ['phoneNumber']);
    // Uniqueness is checked before anything is stored. The code is then sent with the changed
    // record, because that one carries phoneNumberToChange.
    accounts.checkUnique(profile, account.id);
    const changed = accounts.change(account, { phoneNumberToChange: profile.phoneNumber });
    verification.send(changed);
    return { accessToken: signIns.accessToken({ account: changed, signIn }) };
  },
});
