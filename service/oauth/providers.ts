/** The values that each provider expects in a request, so that a wrong one already fails here. */
export type ConsentRules = {
  /** The address of the provider's page, without the scheme. */
  address: string;
  client: string;
  /**
   * Comes in three forms: a path such as "/google", the full address in APPLE_REDIRECT, or an
   * empty string in the rows that are built on "connection".
   */
  redirect: string;
  scopes: readonly string[];
  /**
   * Stands between the scopes when they are written as one string. With a comma, the Facebook
   * sign-in asks for "email,public_profile".
   */
  separator: ' ' | ',';
  challenge: 'none' | 'proof' | 'hex';
  /**
   * Returned by "answer" in consents.ts together with the outcome. It also decides the error for a
   * refusal: "apple" gives "user_cancelled_authorize", the other values give "access_denied". The
   * sign-ins have a value each, while the connections share "platform".
   */
  callback: 'google' | 'facebook' | 'apple' | 'platform';
  /** The user API's name of the connected platform; missing for a sign-in. */
  platform?: string;
};

/**
 * Puts the common prefix of Google's scopes before each name. "openid" has no such prefix, so the
 * sign-in row adds it outside this call.
 */
const google = (...names: string[]) => names.map((name) => `https://www.googleapis.com/auth/${name}`);
/**
 * Shared by the Google sign-in and the YouTube connection, so a change here reaches both. Without
 * "as const", the separator and the challenge would widen to plain strings and the rows would no
 * longer fit ConsentRules.
 */
const GOOGLE = {
  address: 'accounts.google.com/o/oauth2/v2/auth',
  client: 'varnelo-studio-google',
  redirect: '/google',
  separator: ' ',
  challenge: 'proof',
} as const;
const FACEBOOK = {
  address: 'www.facebook.com/v25.0/dialog/oauth',
  client: 'varnelo-studio-facebook',
  redirect: '/facebook',
  separator: ',',
  challenge: 'none',
} as const;
/**
 * Defaults for connections. The rows spread them first, so that a later field wins: Kick replaces
 * the challenge with "proof", and TikTok replaces both the separator and the challenge. Spread
 * last, they would undo those choices.
 */
const connection = { redirect: '', callback: 'platform', challenge: 'none', separator: ' ' } as const;

/** The real address belongs to the product's server. This service receives the form instead. */
export const APPLE_REDIRECT = 'https://user.varnelo.example/callback/apple';

/**
 * The keys are the provider names that "start" accepts and stores in an attempt. It checks them
 * with Object.hasOwn, because a plain lookup would also find inherited names such as "toString".
 * The platform does not identify a row, as both LinkedIn rows have the same one.
 */
export const CONSENT_RULES: Readonly<Record<string, ConsentRules>> = {
  google: { ...GOOGLE, scopes: ['openid', ...google('userinfo.email', 'userinfo.profile')], callback: 'google' },
  facebook: { ...FACEBOOK, scopes: ['email', 'public_profile'], callback: 'facebook' },
  apple: {
    address: 'appleid.apple.com/auth/authorize',
    client: 'varnelo-studio-apple',
    redirect: APPLE_REDIRECT,
    scopes: ['name', 'email'],
    separator: ' ',
    challenge: 'none',
    callback: 'apple',
  },
  'youtube-platform': {
    ...GOOGLE,
    scopes: google('youtube', 'youtube.readonly', 'yt-analytics.readonly', 'userinfo.email', 'userinfo.profile'),
    callback: 'platform',
    platform: 'YouTube',
  },
  'facebook-platform': {
    ...FACEBOOK,
    scopes: [
      'email',
      'public_profile',
      'pages_show_list',
      'pages_manage_posts',
      'pages_read_engagement',
      'pages_manage_engagement',
      'pages_read_user_content',
      'read_insights',
      'business_management',
    ],
    callback: 'platform',
    platform: 'Facebook',
  },
  'twitch-platform': {
    ...connection,
    address: 'id.twitch.tv/oauth2/authorize',
    client: 'varnelo-studio-twitch',
    scopes: ['user:write:chat', 'chat:read', 'user:read:email', 'channel:read:stream_key', 'channel:manage:broadcast'],
    platform: 'Twitch',
  },
  'kick-platform': {
    ...connection,
    address: 'id.kick.com/oauth/authorize',
    client: 'varnelo-studio-kick',
    scopes: ['user:read', 'channel:read', 'channel:write', 'streamkey:read', 'chat:write', 'events:subscribe'],
    challenge: 'proof',
    platform: 'Kick',
  },
  'linkedin-live-platform': {
    ...connection,
    address: 'www.linkedin.com/oauth/v2/authorization',
    client: 'varnelo-studio-linkedin-live',
    scopes: [
      'r_liteprofile',
      'w_member_live',
      'r_member_live',
      'w_organization_live',
      'r_organization_live',
      'r_organization_admin',
    ],
    platform: 'LinkedIn',
  },
  'linkedin-social-platform': {
    ...connection,
    address: 'www.linkedin.com/oauth/v2/authorization',
    client: 'varnelo-studio-linkedin-social',
    scopes: [
      'r_organization_social',
      'w_member_social',
      'w_organization_social',
      'r_basicprofile',
      'r_events',
      'rw_events',
    ],
    platform: 'LinkedIn',
  },
  'instagram-platform': {
    ...connection,
    address: 'www.instagram.com/oauth/authorize',
    client: 'varnelo-studio-instagram',
    scopes: [
      'instagram_business_basic',
      'instagram_business_content_publish',
      'instagram_business_manage_comments',
      'instagram_business_manage_insights',
    ],
    separator: ',',
    platform: 'Instagram',
  },
  'tiktok-platform': {
    ...connection,
    address: 'www.tiktok.com/v2/auth/authorize/',
    client: 'varnelo-studio-tiktok',
    scopes: ['user.info.basic'],
    separator: ',',
    challenge: 'hex',
    platform: 'TikTok',
  },
};
