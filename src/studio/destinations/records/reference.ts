import type { DestinationRecord, DestinationStatus } from '../../../../bridge/broadcast/platforms';
import { findPlatform } from '../../../../bridge/broadcast/platformTable';
import { fieldsOf, isRecord, trimmed } from '../../../../bridge/reading';
import { firstPresent, normalized } from './texts';

/** The names and ids by which a message of the service identifies a destination. Unknown ones are empty. */
export type DestinationRef = {
  platform: string;
  accountId: string;
  accountName: string;
  /** The Studio's own id. */
  id: string;
  /** The platform's id of the channel or page. */
  externalId: string;
  destinationName: string;
  name: string;
};

type Fields = Record<string, unknown>;
const pick = (record: Fields, ...names: string[]): string => firstPresent(...names.map((name) => record[name]));

/** The service's messages have different structures, so this looks for each name in all known places. */
export const extractDestinationRef = (payload: unknown): DestinationRef => {
  const whole = fieldsOf(payload);
  const destination = fieldsOf(whole.destination);
  const details = fieldsOf(whole.details);
  const account = fieldsOf(whole.account);
  return {
    platform: firstPresent(
      whole.platform,
      destination.platform,
      whole.platformName,
      pick(details, 'platform', 'platformName'),
      destination.platformName,
    ),
    accountId: firstPresent(
      pick(whole, 'accountId', 'account_id', 'creatorId'),
      pick(account, 'accountId', 'account_id', 'id'),
      pick(details, 'accountId', 'account_id'),
    ),
    accountName: firstPresent(
      pick(whole, 'accountName', 'account_name', 'creator'),
      pick(account, 'name', 'accountName', 'account_name'),
      pick(details, 'accountName', 'account_name'),
    ),
    id: pick(whole, 'destinationId', 'destination_id', 'id'),
    externalId: firstPresent(
      pick(whole, 'externalId', 'external_id'),
      pick(destination, 'externalId', 'destinationId', 'destination_id'),
      pick(details, 'externalId', 'external_id'),
    ),
    destinationName: firstPresent(
      pick(whole, 'destinationName', 'destination_name'),
      pick(details, 'destinationName', 'destination_name'),
      pick(destination, 'destinationName', 'name', 'serviceName'),
    ),
    name: firstPresent(pick(whole, 'name', 'destinationName', 'destination_name'), details.name),
  };
};

const same = (one: unknown, other: unknown): boolean => normalized(one) === normalized(other);

/**
 * Compares the most exact name that is known: first the id, then the platform's id, then account and names together.
 */
export const destinationMatchesRef = (destination: DestinationRecord, reference: DestinationRef): boolean => {
  const { id, externalId, platform, accountId, accountName, destinationName, name } = reference;
  if (id) {
    const isNamedOtherwise = externalId || platform || accountId || accountName || destinationName;
    if (same(destination.id, id)) return true;
    if (!isNamedOtherwise) return false;
  }
  const wantedName = destinationName || name;
  // The service calls the operator's own servers "Custom RTMP", and may give them ids that only it knows. Their names
  // still tell which one is meant.
  const hasPlatformAndName = Boolean(platform && wantedName);
  if (externalId && (destination.externalId || !hasPlatformAndName)) return same(destination.externalId, externalId);

  const isOfAccount = (given: string) => same(destination.accountId, given) || same(destination.accountName, given);
  const spellings: readonly string[] = (hasPlatformAndName && findPlatform(destination.platform)?.spellings) || [];
  if (platform && ![destination.platform, ...spellings].some((one) => same(one, platform))) return false;
  if (accountId && !isOfAccount(accountId)) return false;
  if (accountName && !isOfAccount(accountName)) return false;
  if (wantedName && !same(destination.destinationName || destination.name, wantedName)) return false;
  return Boolean(platform || accountId || accountName || wantedName);
};

/** The destinations that a message is about. If it has an id of one, others with the same name are not. */
export const findReferenced = (
  destinations: readonly DestinationRecord[],
  reference: DestinationRef,
): DestinationRecord[] => {
  // Studio itself names a channel or page to the service by the platform's id.
  const exact = destinations.filter(
    ({ id, externalId }) => reference.id && (same(id, reference.id) || same(externalId, reference.id)),
  );
  return exact.length > 0 ? exact : destinations.filter((one) => destinationMatchesRef(one, reference));
};

export const issueTypeToStatus = (issueType: unknown): DestinationStatus | undefined => {
  const type = normalized(issueType);
  if (type === 'destination_failed') return 'Offline';
  return type === 'destination_recovered' ? 'VERO' : undefined;
};

/** The destinations that receive the broadcast, according to the service. `hasData` is false if it did not say. */
export type VeroIdReport = {
  veroIds: string[];
  /** The destinations that have failed, according to the service. */
  failedIds?: string[];
  hasData: boolean;
  /** How many receivers the service lists that the Studio cannot recognize. They have another id there, or none. */
  strangers?: number;
};

const ID_FIELDS = ['destinationId', 'id', '_id', 'externalId', 'external_id', 'channelId', 'pageId', 'accountId'];
const STATE_FIELDS = ['status', 'state', 'publishStatus', 'publishState'];
const NOT_PUBLISHING = /fail|error|offline|stopped|ended|disconnect/;
const CONNECTING = /connecting|starting|pending/;

const stateOf = (entry: Fields): string => pick(entry, ...STATE_FIELDS).toLowerCase();
const hasFailed = (entry: Fields): boolean => NOT_PUBLISHING.test(stateOf(entry));
const isPublishing = (entry: Fields): boolean =>
  !hasFailed(entry) && ![entry.isVero, entry.vero, entry.connected, entry.publishing].includes(false);

/** The id of each of these entries. It is empty for an entry that has none. */
const idsOf = (entries: unknown, isMeant: (entry: Fields) => boolean): string[] =>
  (Array.isArray(entries) ? entries : [])
    .filter(isRecord)
    .filter(isMeant)
    .map((entry) => pick(entry, ...ID_FIELDS));

export const extractVeroDestinationIds = (reported: unknown): VeroIdReport => {
  const ids = idsOf(reported, isPublishing);
  return {
    veroIds: [...new Set(ids.filter(Boolean))],
    hasData: Array.isArray(reported) && reported.length > 0,
    strangers: ids.filter((id) => !id).length,
  };
};

/** The destinations that have failed, according to the service. One that is still connecting has not failed. */
export const extractFailedDestinationIds = (reported: unknown): string[] => idsOf(reported, hasFailed);

/** Those that count as publishing although they are still connecting: one that connects again is not lost. */
export const extractConnectingDestinationIds = (reported: unknown): string[] =>
  idsOf(reported, (entry) => isPublishing(entry) && CONNECTING.test(stateOf(entry)));

/** All destinations that the service lists, whatever it says of them. */
export const extractListedDestinationIds = (reported: unknown): string[] => idsOf(reported, () => true);

/** Whether an active broadcast belongs to this Studio, and not to another device of the account. */
export const isOwnActiveVero = (answer: unknown, streamId: string): boolean => {
  if (!isRecord(answer) || answer.ok === false) return false;
  if (String(answer.broadcastSource ?? '').toLowerCase() === 'mobile_app') return false;
  return trimmed(streamId) !== '' && trimmed(streamId) === trimmed(answer.streamId);
};
