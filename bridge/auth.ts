import type { Failure, Result } from './declaration';

/** An account as the service describes it. Pages read it through their own normaliser. */
export type AccountUser = Record<string, unknown>;

/** What a page holds of a session. The credential that renews it never leaves the host. */
export type SignedIn = { token: string; user: AccountUser | null; status?: number };

export type SocialProvider = 'google' | 'facebook' | 'apple';
export type VerificationChannel = 'sms' | 'email';
export type AvailabilityField = 'email' | 'nickname' | 'phoneNumber';

export type LoginRequest = { email: string; password: string };

/** Every text as the operator means it; the host encrypts the password before it leaves the computer. */
export type RegistrationPayload = {
  nickname: string;
  password: string;
  fullName: string;
  category: string;
  /** The English name of the country that the phone number belongs to. */
  location: string;
  email: string;
  phoneNumber: string;
  /** dd/mm/yyyy */
  birthday: string;
  legalConsentAccepted: boolean;
};

export type ProfileFormData = {
  nickname: string;
  displayName: string;
  fullName: string;
  legalName: string;
  category: string;
  location: string;
  email: string;
  phoneNumber: string;
  /** dd/mm/yyyy */
  birthday: string;
  authMethod: string;
  expoPushToken: string;
  pictureURL?: string;
};

export type ProfileRequest = {
  token: string;
  userId: string;
  formData: ProfileFormData;
  legalConsentAccepted: boolean;
};

export type VerifyCodeRequest = {
  token: string;
  email: string;
  code: string;
  verificationChannel: VerificationChannel;
};
export type ResendCodeRequest = { token: string; userId: string; verificationChannel: VerificationChannel };

/** `noSession`: nothing to restore. `stale`: somebody signed in or out while the answer was on its way. */
export type RenewalAnswer = Result<SignedIn> & { noSession?: true; stale?: true };
export type SocialLoginAnswer = Result<SignedIn & { isRegister: boolean; isNewUser: boolean }>;
export type CompletedProfile = SignedIn & { verificationRequired: boolean; verificationChannel?: string };

/** `available` is true when nobody could be asked; `ok` tells whether somebody was. */
export type AvailabilityAnswer = { ok: boolean; available: boolean; status?: number };
export type CountryAnswer = { ok: boolean; countryCode: string; countryName: string; status?: number };
export type LogoutAnswer = { ok: true; cleared: Record<string, boolean> } | Failure;
