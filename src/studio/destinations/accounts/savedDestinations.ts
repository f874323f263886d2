/*
 * Turns the destinations of one user into JSON text for the page's storage, and back. Writing
 * takes out stream keys and records the selection in two lists of ids: stable ids, and the plain
 * ids of RTMP servers. Reading builds records that are all switched off, and marks those found in
 * the lists as waiting. Stored text is treated as unknown data, so entries of the wrong shape are
 * dropped one by one while the others are kept. Errors thrown by the storage are caught in both
 * directions.
 */
import type { DestinationRecord } from '../../../../bridge/broadcast/platforms';
import { fieldsOf, isRecord, trimmed } from '../../../../bridge/reading';
import { isApiPlatform, platformLabel } from '../platforms/catalogue';
import { isSelected, stableDestinationId } from '../records/selection';
import type { ServerFlags } from './serverFlags';

/** Saved from launch to launch, without stream keys: the page's storage is readable text. */
export type SavedDestinations = {
  /** What was selected waits for its account or its stream key. */
  destinations: DestinationRecord[];
  /** The selection that the service keeps for all devices, as it last reported it. */
  serverFlags: ServerFlags;
};

type Storage = Pick<globalThis.Storage, 'getItem' | 'setItem'>;

const keyOf = (userId: string) => `varnelo-desktop-destinations-v1:${userId}`;

const readRtmpEndpoint = (value: unknown, selectedIds: readonly string[]): DestinationRecord[] => {
  if (!isRecord(value) || value.platform === 'varnelo' || !trimmed(value.id)) return [];
  // The four named fields do not reach the restored record: whether it waits is worked out anew
  // from the list of selected servers. The rest is spread first, so the fixed fields below win
  // over stored values such as enabled: true.
  const { streamKey: _unread, veroStatus: _ended, veroError: _told, isWaiting: _selected, ...endpoint } = value;
  const platform = trimmed(value.platform) || 'rtmp';
  // It cannot be used until its stream key is there again.
  return [
    {
      ...endpoint,
      id: trimmed(value.id),
      name: String(value.name ?? ''),
      type: 'rtmp',
      platform,
      enabled: false,
      ...(selectedIds.includes(trimmed(value.id)) && { isWaiting: true }),
      status: 'Ready',
    },
  ];
};

/** Only its id is known until the accounts have been read. */
const readSelected = (stableId: string): DestinationRecord[] => {
  // Only the first colon separates. "youtube:UC1:b" gives the platform youtube and the externalId
  // UC1:b, which keeps its capitals, while the id becomes youtube-uc1:b-restored.
  const [platform = '', ...rest] = stableId.split(':');
  const externalId = rest.join(':');
  if (!isApiPlatform(platform) || !externalId) return [];
  const id = `${platform}-${externalId}-restored`.replace(/\s+/g, '-').toLowerCase();
  const name = platformLabel(platform);
  return [{ id, name, type: 'platform', platform, externalId, enabled: false, isWaiting: true, status: 'Ready' }];
};

const parse = (text: string | null): unknown => {
  try {
    return JSON.parse(text ?? '');
  } catch {
    // Damaged text is handled like an empty save instead of throwing to the caller.
    return undefined;
  }
};

export const readSavedDestinations = (text: string | null): SavedDestinations => {
  const { rtmpEndpoints, serverFlags, ...selected } = fieldsOf(parse(text));
  const textsIn = (value: unknown) =>
    Array.isArray(value) ? value.filter((id): id is string => typeof id === 'string') : [];
  const serverIds = textsIn(selected.selectedServerIds);
  return {
    destinations: [
      ...(Array.isArray(rtmpEndpoints) ? rtmpEndpoints.flatMap((one) => readRtmpEndpoint(one, serverIds)) : []),
      ...textsIn(selected.selectedStableDestinationIds).flatMap(readSelected),
    ],
    serverFlags: fieldsOf(serverFlags) as ServerFlags,
  };
};

export const writeSavedDestinations = (
  destinations: readonly DestinationRecord[],
  serverFlags: ServerFlags = {},
): string => {
  // Has to be taken from the records as they are now: the endpoints written below have enabled set
  // to false and isWaiting removed, so they no longer tell what was selected.
  const selected = destinations.filter(isSelected);
  return JSON.stringify({
    rtmpEndpoints: destinations
      .filter(({ type }) => type === 'rtmp')
      .map(({ streamKey: _secret, isWaiting: _selected, ...endpoint }) => ({ ...endpoint, enabled: false })),
    selectedStableDestinationIds: [...new Set(selected.map(stableDestinationId).filter(Boolean))],
    selectedServerIds: selected.filter(({ type }) => type === 'rtmp').map(({ id }) => id),
    serverFlags,
  });
};

export const loadSavedDestinations = (storage: Storage, userId: string): SavedDestinations => {
  if (!userId) return readSavedDestinations(null);
  try {
    return readSavedDestinations(storage.getItem(keyOf(userId)));
  } catch {
    return readSavedDestinations(null);
  }
};

export const saveDestinations = (
  storage: Storage,
  userId: string,
  ...saved: Parameters<typeof writeSavedDestinations>
): void => {
  // Without a user there is no key to save under. Loading gives the empty result in the same case.
  if (!userId) return;
  try {
    storage.setItem(keyOf(userId), writeSavedDestinations(...saved));
  } catch {
    // The selection is then lost when Studio closes.
  }
};
