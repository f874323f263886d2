import { call, event, type Failure, shapedCall } from '../declaration';
import { text } from '../shapes';

/** The watermark of an account that has not chosen an image. */
export const DEFAULT_VARNELO_WATERMARK_URL = 'https://files.varnelo.example/watermarks/varnelo-v2.png';

/** An account as the host returns it: everything that the service says about it, and always these fields. */
export type DesktopUser = Record<string, unknown> & {
  id: string;
  _id: string;
  name: string;
  email: string;
  pictureURL: string;
  watermarkURL: string;
};

export type AuthFailure = Partial<Omit<Failure, 'ok'>> & {
  ok: false;
  /** Nobody is signed in on this computer. The sign-in screen comes next. */
  noSession?: true;
  /** The saved sign-in was refused, but perhaps not by the service: a network's sign-in page answers like this, too. */
  wasRefused?: boolean;
  /** The answer was a web page, or came after a redirect. So it is probably the network's, and not the service's. */
  isFromNetwork?: boolean;
  /** Somebody has signed in or out meanwhile, so this answer changed nothing. */
  stale?: true;
  token?: '';
  user?: null;
};
export type AuthAnswer<Fields = unknown> = ({ ok: true } & Fields) | AuthFailure;

export type SignedIn = { token: string; user: DesktopUser };
/** The token may carry no user. The page then keeps the user that it has. */
export type SessionTokens = { status: number; token: string; user: DesktopUser | null };

/** `isOnAir`: a page has died on air, and the page that asks takes over its broadcast. */
export type RestoredSession = SessionTokens & { isOnAir?: boolean };

export type VerificationChannel = 'email' | 'sms';

export type Registration = {
  nickname: string;
  password: string;
  fullName: string;
  category: string;
  location: string;
  email: string;
  phoneNumber: string;
  /** dd/mm/yyyy */
  birthday: string;
  legalConsentAccepted: boolean;
};
export type RegistrationCompletion = {
  token: string;
  userId: string;
  formData: Record<string, unknown>;
  legalConsentAccepted: boolean;
};

/** A field counts as available when the service cannot tell. The registration itself decides. */
export type FieldAvailability = { ok: true; available: boolean } | (AuthFailure & { available?: true });
export type CountryGuess = { ok: boolean; countryCode?: string; countryName?: string; status?: number };
export type LegacyMigration = { ok: boolean; migrated?: boolean; alreadyStored?: boolean; unavailable?: boolean };
export type ClearedSession = {
  accessToken: boolean;
  refreshToken: boolean;
  user: boolean;
  persistedRefreshToken: boolean;
};
export type BrowserStep = { provider: string };

const refreshTokenOnly = (payload: { refreshToken?: string }) => ({ refreshToken: text(payload?.refreshToken) });

export const auth = {
  domain: 'auth',
  members: {
    login: call<{ email: string; password: string }, AuthAnswer<SignedIn>>(),
    resetPassword: call<{ email: string }, AuthAnswer<{ message: string }>>(),
    socialLogin: call<{ provider: string }, AuthAnswer<SignedIn & { isRegister: boolean; isNewUser: boolean }>>(),
    cancelSocialLogin: call<undefined, AuthAnswer<{ cancelled: boolean }>>(),
    register: call<Registration, AuthAnswer<SessionTokens>>(),
    completeRegistration: call<
      RegistrationCompletion,
      AuthAnswer<SessionTokens & { verificationRequired: boolean; verificationChannel?: string }>
    >(),
    verifyOtp: call<
      { token: string; email: string; code: string; verificationChannel?: VerificationChannel },
      AuthAnswer<SessionTokens>
    >(),
    resendOtp: call<
      { token: string; userId: string; verificationChannel?: VerificationChannel },
      AuthAnswer<{ status: number }>
    >(),
    validateField: call<{ field: string; value: unknown }, FieldAvailability>(),
    countryByIp: call<undefined, CountryGuess>(),
    restoreSession: call<undefined, AuthAnswer<RestoredSession>>(),
    refreshSession: call<undefined, AuthAnswer<SessionTokens>>(),
    updatePhone: call<{ token: string; userId: string; newPhoneNumber: string }, AuthAnswer<{ status: number }>>(),
    logout: call<undefined, AuthAnswer<{ cleared: ClearedSession }>>(),
    migrateLegacySession: shapedCall<[payload: { refreshToken?: string }], { refreshToken: string }, LegacyMigration>(
      refreshTokenOnly,
    ),
    onExternalBrowserOpened: event<BrowserStep>(),
    onExternalBrowserReturned: event<BrowserStep>(),
  },
};
