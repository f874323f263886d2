import { hasProvenEmail } from '../accounts/accounts';
import { readProfile } from '../accounts/profileRules';
import { readPublicProfile } from '../accounts/publicProfile';
import { userClaim } from '../accounts/signIns';
import { verificationChannel } from '../accounts/verification';
import { asFields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Routes } from '../http/routes';
import type { UserServices } from './services';

export const profileRoutes = ({ accounts, signIns, verification }: UserServices): Routes => ({
  'POST subscription/refresh-data': (call) => ({ accessToken: signIns.accessToken(signIns.signedIn(call)) }),

  'PUT users/handle': (call) => {
    const { account, signIn } = signIns.signedIn(call);
    const { nickname, category } = readProfile({ nickname: call.body.nickname, category: call.body.category });
    const changed = accounts.change(account, { nickname, category });
    return { accessToken: signIns.accessToken({ account: changed, signIn }) };
  },

  'GET users/public-profile': (call) => ({ profile: signIns.signedIn(call).account.publicProfile ?? null }),
  'PUT users/public-profile': (call) => {
    const publicProfile = readPublicProfile(asFields(call.body.profile));
    accounts.change(signIns.signedIn(call).account, { publicProfile });
    return { profile: publicProfile };
  },

  // A new e-mail address or phone number must be confirmed first. Everything else takes effect at once.
  'PUT users/update/:userId': (call) => {
    const { account, signIn } = signIns.signedInAsOwner(call);
    if (call.params.userId !== account.id) throw new Refusal(403, 'This is not your account.');
    const profile = readProfile(asFields(call.body.formData));
    accounts.checkUnique(profile, account.id);
    const { email, phoneNumber, ...changes } = profile;
    // An address that was never confirmed is replaced at once, which corrects a typing mistake at sign-up.
    const replaced = email !== undefined && !account.isConfirmed && !hasProvenEmail(account) ? { email } : {};
    const isNewEmail = email !== undefined && email !== account.email;
    const isNewPhone = phoneNumber !== undefined && phoneNumber !== account.phoneNumber;
    const changed = accounts.change(account, {
      ...changes,
      ...(email !== undefined && { pendingEmail: isNewEmail && !replaced.email ? email : '', ...replaced }),
      ...(phoneNumber !== undefined && { phoneNumberToChange: isNewPhone ? phoneNumber : '' }),
    });

    const verificationRequired = isNewEmail || isNewPhone || !changed.isConfirmed;
    const channel = isNewEmail && !isNewPhone ? 'email' : verificationChannel(changed);
    const accessToken = signIns.accessToken({ account: changed, signIn });
    try {
      if (verificationRequired) verification.send(changed, channel);
    } catch (error) {
      // The rest is saved. The Studio continues with the new token, and asks for the code again.
      throw error instanceof Refusal ? new Refusal(error.status, error.message, { accessToken }) : error;
    }
    return {
      accessToken,
      user: userClaim(changed),
      verificationRequired,
      ...(verificationRequired && { verificationChannel: channel }),
      ...(changed.pendingEmail && isNewEmail && { pendingEmail: email }),
    };
  },
});
