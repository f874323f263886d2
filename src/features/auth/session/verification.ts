import type { VerificationChannel } from '../../../../bridge/auth';

export const OTP_EXPIRY_SECONDS = 300;

type User = Record<string, unknown>;
const textOf = (value: unknown): string => String(value ?? '').trim();

/** The host finds the channel in the same way, and does not trust the page's. */
export const resolveVerificationChannel = (user: User): VerificationChannel => {
  if (textOf(user.phoneNumberToChange)) return 'sms';
  return textOf(user.verificationChannel).toLowerCase() === 'email' ? 'email' : 'sms';
};

export const verificationDestination = (user: User, fallbackEmail: string): string =>
  resolveVerificationChannel(user) === 'sms'
    ? textOf(user.phoneNumberToChange) || textOf(user.phoneNumber)
    : textOf(user.email) || fallbackEmail.trim();

const twoDigits = (value: number) => String(Math.max(0, value)).padStart(2, '0');
export const formatOtpTime = (seconds: number): string =>
  `${twoDigits(Math.floor(seconds / 60))}:${twoDigits(seconds % 60)}`;
