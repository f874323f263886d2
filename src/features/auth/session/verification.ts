/*
 * Picks the channel for a verification code and the address or number to show for it.
 */
import type { VerificationChannel } from '../../../../bridge/account/auth';
import { trimmed } from '../../../../bridge/reading';

export const OTP_EXPIRY_SECONDS = 300;

type User = Record<string, unknown>;

/** The host applies the same rule itself, and does not trust the page. */
export const resolveVerificationChannel = (user: User): VerificationChannel => {
  if (trimmed(user.phoneNumberToChange)) return 'sms';
  return trimmed(user.verificationChannel).toLowerCase() === 'email' ? 'email' : 'sms';
};

/**
 * A pending number wins over the saved one: with "+1" saved and "+2" pending, the result is "+2".
 */
export const verificationDestination = (user: User, fallbackEmail: string): string =>
  resolveVerificationChannel(user) === 'sms'
    ? trimmed(user.phoneNumberToChange) || trimmed(user.phoneNumber)
    : trimmed(user.email) || fallbackEmail.trim();
