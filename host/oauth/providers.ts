/*
 * Builds the address of the page on which an operator agrees, from one table entry for each
 * provider. `consentAddress` takes the entry, looks up the client id in the environment, computes
 * the values of this request, and fills the entry's parameters in their listed order.
 * `withParameters` then encodes them and drops the empty ones. A new provider therefore needs
 * mostly data: a key, a client id and an entry.
 */
import type { ChallengeKind } from './attempt';

/**
 * The two `-login` keys are for signing in, the others connect a platform. `google-login` and
 * `youtube` share an address, client and redirect, but ask for different scopes.
 */
export type ProviderKey =
  | 'google-login'
  | 'facebook-login'
  | 'youtube'
  | 'facebook'
  | 'twitch'
  | 'kick'
  | 'linkedin-live'
  | 'linkedin-social'
  | 'instagram'
  | 'tiktok';

/**
 * In `parameters`, a bare string is a name whose value is computed for each request. A pair
 * carries its own value, in which `{client}` stands for the client id.
 */
type Provider = {
  /** The provider's own page, on which the operator agrees. */
  address: string;
  /**
   * Holds the name and not the id itself, because some ids depend on the environment. A name that
   * `oauthClientIds` does not return fails to compile.
   */
  client: keyof ReturnType<typeof oauthClientIds>;
  /** Appended to the relay's callback address. */
  redirect: '' | '/google' | '/facebook';
  scopes: readonly string[];
  /**
   * Joins the scopes into one value: with a comma, Facebook's sign-in asks for
   * `email,public_profile`.
   */
  separator: ' ' | ',';
  /**
   * The connection flow passes this to `providerChallenge`. Entries with `none` list no
   * `code_challenge`, so no challenge is sent for them.
   */
  challenge: ChallengeKind;
  /** In the order of the provider's documentation. */
  parameters: readonly (string | readonly [name: string, value: string])[];
};

/** The public ids of the product's apps at the providers. */
export const oauthClientIds = (env: NodeJS.ProcessEnv) => ({
  google: 'varnelo-studio-google',
  facebook: env.VARNELO_FACEBOOK_CLIENT_ID || 'varnelo-studio-facebook',
  twitch: 'varnelo-studio-twitch',
  kick: env.VARNELO_KICK_CLIENT_ID ?? 'varnelo-studio-kick',
  linkedinVero: 'varnelo-studio-linkedin-live',
  linkedinSocial: 'varnelo-studio-linkedin-social',
  tiktok: 'varnelo-studio-tiktok',
  instagram: 'varnelo-studio-instagram',
});

const google = (...names: string[]) => names.map((name) => `https://www.googleapis.com/auth/${name}`);
/**
 * `as const` keeps this a pair. As a plain array of strings it would not fit the type of
 * `parameters`.
 */
const CODE = ['response_type', 'code'] as const;
const S256 = ['code_challenge_method', 'S256'] as const;
const BASICS = ['client_id', 'redirect_uri', CODE, 'scope'] as const;

const GOOGLE = {
  address: 'https://accounts.google.com/o/oauth2/v2/auth',
  client: 'google',
  redirect: '/google',
  separator: ' ',
  challenge: 'proof',
} as const;
// Each grant is separate. Permissions of a connection never become part of a sign-in.
const GOOGLE_END = [['include_granted_scopes', 'false'], 'state', 'code_challenge', S256] as const;

/**
 * `{version}` is filled in by `consentAddress`. `rerequest` makes Facebook ask again for
 * permissions that the operator declined earlier.
 */
const FACEBOOK = {
  address: 'https://www.facebook.com/{version}/dialog/oauth',
  client: 'facebook',
  redirect: '/facebook',
  separator: ',',
  challenge: 'none',
  parameters: [...BASICS, ['auth_type', 'rerequest'], 'state'],
} as const;

/**
 * Has no client, because each of the two LinkedIn entries uses a different app.
 */
const LINKEDIN = {
  address: 'https://www.linkedin.com/oauth/v2/authorization',
  redirect: '',
  separator: ' ',
  challenge: 'none',
  parameters: [...BASICS, 'state'],
} as const;

/**
 * The shared parts are spread first, so a field written in an entry wins over them. TikTok does
 * not use BASICS, because it calls the client id `client_key`.
 */
export const PROVIDERS: Record<ProviderKey, Provider> = {
  'google-login': {
    ...GOOGLE,
    scopes: ['openid', ...google('userinfo.email', 'userinfo.profile')],
    parameters: [...BASICS, ['prompt', 'select_account'], ...GOOGLE_END],
  },
  'facebook-login': { ...FACEBOOK, scopes: ['email', 'public_profile'] },
  youtube: {
    ...GOOGLE,
    scopes: google('youtube', 'youtube.readonly', 'yt-analytics.readonly', 'userinfo.email', 'userinfo.profile'),
    parameters: [...BASICS, ['access_type', 'offline'], ['prompt', 'consent select_account'], ...GOOGLE_END],
  },
  facebook: {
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
  },
  twitch: {
    address: 'https://id.twitch.tv/oauth2/authorize',
    client: 'twitch',
    redirect: '',
    scopes: ['user:write:chat', 'chat:read', 'user:read:email', 'channel:read:stream_key', 'channel:manage:broadcast'],
    separator: ' ',
    challenge: 'none',
    parameters: [...BASICS, ['force_verify', 'true'], 'state'],
  },
  kick: {
    address: 'https://id.kick.com/oauth/authorize',
    client: 'kick',
    redirect: '',
    scopes: ['user:read', 'channel:read', 'channel:write', 'streamkey:read', 'chat:write', 'events:subscribe'],
    separator: ' ',
    challenge: 'proof',
    parameters: [...BASICS, 'code_challenge', S256, 'state'],
  },
  'linkedin-live': {
    ...LINKEDIN,
    client: 'linkedinVero',
    scopes: [
      'r_liteprofile',
      'w_member_live',
      'r_member_live',
      'w_organization_live',
      'r_organization_live',
      'r_organization_admin',
    ],
  },
  'linkedin-social': {
    ...LINKEDIN,
    client: 'linkedinSocial',
    scopes: [
      'r_organization_social',
      'w_member_social',
      'w_organization_social',
      'r_basicprofile',
      'r_events',
      'rw_events',
    ],
  },
  instagram: {
    address: 'https://www.instagram.com/oauth/authorize',
    client: 'instagram',
    redirect: '',
    scopes: [
      'instagram_business_basic',
      'instagram_business_content_publish',
      'instagram_business_manage_comments',
      'instagram_business_manage_insights',
    ],
    separator: ',',
    challenge: 'none',
    parameters: [...BASICS, ['enable_fb_login', '0'], 'state'],
  },
  tiktok: {
    address: 'https://www.tiktok.com/v2/auth/authorize/',
    client: 'tiktok',
    redirect: '',
    scopes: ['user.info.basic'],
    separator: ',',
    challenge: 'hex',
    parameters: [['client_key', '{client}'], 'redirect_uri', CODE, 'scope', 'state', 'code_challenge', S256],
  },
};

const graphVersion = (env: NodeJS.ProcessEnv): string => {
  const version = env.VARNELO_FACEBOOK_GRAPH_API_VERSION?.trim() ?? '';
  // The whole text must match, because it becomes part of the path. ` v19.0 ` gives `v19.0` after
  // trimming, while `19.0`, `v19` or an unset variable gives the default.
  return /^v\d+\.\d+$/.test(version) ? version : 'v25.0';
};

/** Adds the parameters that have a value. */
export const withParameters = (address: string, parameters: readonly (readonly [string, string])[]): string => {
  const url = new URL(address);
  // `append` also encodes the value, so scopes and redirect addresses are passed in plain form.
  // Skipping an empty value avoids a bare `code_challenge=` in the address.
  for (const [name, value] of parameters) if (value) url.searchParams.append(name, value);
  return url.href;
};

export const redirectOf = (key: ProviderKey, callbackBase: string): string =>
  callbackBase.replace(/\/+$/, '') + PROVIDERS[key].redirect;

type Request = { state: string; challenge: string; callbackBase: string; env: NodeJS.ProcessEnv };

/** The address of the provider's page on which the operator agrees. */
export const consentAddress = (key: ProviderKey, { state, challenge, callbackBase, env }: Request): string => {
  const { address, client, scopes, separator, parameters } = PROVIDERS[key];
  const clientId = oauthClientIds(env)[client];
  // The keys are the parameter names used in PROVIDERS. A bare name without a value here becomes
  // empty and silently disappears from the address, so a new one must be added in both places.
  const values: Record<string, string> = {
    client_id: clientId,
    redirect_uri: redirectOf(key, callbackBase),
    scope: scopes.join(separator),
    state,
    code_challenge: challenge,
  };
  // The version is replaced before the address is parsed, because parsing would encode the braces
  // and the placeholder would no longer match.
  return withParameters(
    address.replace('{version}', graphVersion(env)),
    parameters.map((given): [string, string] => {
      if (typeof given === 'string') return [given, values[given] ?? ''];
      const [name, value] = given;
      // For TikTok, `{client}` in the `client_key` pair becomes the client id. Pairs without the
      // placeholder, such as `response_type`, stay as they are.
      return [name, value.replace('{client}', clientId)];
    }),
  );
};
