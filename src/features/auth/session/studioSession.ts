import { DEFAULT_VARNELO_WATERMARK_URL, type DesktopUser } from '../../../../bridge/account/auth';
import { fieldsOf } from '../../../../bridge/reading';
import { decodeRawJwtUser, readJwtPayload } from './accessToken';

type AnyRecord = Record<string, unknown>;

/** An account as the service describes it. */
export type AccountUser = AnyRecord;

/** The signed-in account with all the fields that the service sent. The ones declared here are always present. */
export type StudioUser = DesktopUser & {
  subscription: AnyRecord & { streamingSettings: AnyRecord & { displayLogo: unknown } };
};

/** The page has only the access token. The host keeps the refresh token. */
export type StudioSession = { token: string; user: StudioUser };

/** The first value that is not empty, as a text. Ids can be numbers. */
export const firstFilled = (...values: unknown[]): string => String(values.find(Boolean) ?? '');

export const normalizeVarNeloUser = (given: unknown): StudioUser => {
  const raw = fieldsOf(given);
  const id = firstFilled(raw._id, raw.id, raw.sub);
  const subscription = fieldsOf(raw.subscription);
  return {
    ...raw,
    id,
    _id: id,
    name: firstFilled(raw.fullName, raw.name, raw.nickname, raw.email),
    email: firstFilled(raw.email),
    pictureURL: firstFilled(raw.pictureURL, raw.pictureUrl, raw.avatar),
    watermarkURL: firstFilled(raw.watermarkURL, raw.watermarkUrl, DEFAULT_VARNELO_WATERMARK_URL),
    subscription: {
      ...subscription,
      streamingSettings: { displayLogo: true, ...fieldsOf(subscription.streamingSettings) },
    },
  };
};

/** The user in an access token. In some tokens the payload itself is the user. */
export const decodeJwtUser = (token: string): StudioUser | null => {
  const payload = readJwtPayload(token);
  return payload && normalizeVarNeloUser(decodeRawJwtUser(token) ?? payload);
};

/** The id under which the page stores preferences, or null without an account. */
export const accountIdOf = (user: AnyRecord | null | undefined): string | null =>
  firstFilled(user?.id, user?._id) || null;

/** The `key` of the Studio: another account gets a new one. */
export const stableAccountId = (user: AnyRecord | null | undefined): string =>
  firstFilled(user?._id, user?.id, user?.userId).trim();

const asText = (user: unknown): string | undefined => {
  try {
    return JSON.stringify(user);
  } catch {
    return undefined;
  }
};

export const isSameSession = (one: StudioSession | undefined, other: StudioSession | undefined): boolean => {
  if (!one || !other) return one === other;
  const text = asText(one.user);
  return one.token === other.token && text !== undefined && text === asText(other.user);
};
