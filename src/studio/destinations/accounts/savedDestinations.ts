import type { ConnectedPlatformAccount, DestinationRecord } from '../../../../bridge/broadcast/platforms';
import { fieldsOf, isRecord, trimmed } from '../../../../bridge/reading';

import { dropServerDeselectedIds, stableDestinationId } from '../records/selection';
import { type Offer, offersById } from './offers';
import { destinationOf } from './reconciliation';
import type { ServerFlags } from './serverFlags';

/** Saved from launch to launch, without stream keys: the page's storage is readable text. */
export type SavedDestinations = {
  destinations: DestinationRecord[];
  selectedStableDestinationIds: string[];
  /** The operator's RTMP servers. They can be selected again only with their keys. */
  selectedServerIds: string[];
  /** The selection that the service keeps for all devices, as it last reported it. */
  serverFlags: ServerFlags;
};

type Storage = Pick<globalThis.Storage, 'getItem' | 'setItem'>;

const keyOf = (userId: string) => `varnelo-desktop-destinations-v1:${userId}`;

const readRtmpEndpoint = (value: unknown): DestinationRecord[] => {
  if (!isRecord(value) || value.platform === 'varnelo' || !trimmed(value.id)) return [];
  const { streamKey: _unread, veroStatus: _ended, veroError: _told, ...endpoint } = value;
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
      status: 'Ready',
    },
  ];
};

const parse = (text: string | null): unknown => {
  try {
    return JSON.parse(text ?? '');
  } catch {
    return undefined;
  }
};

export const readSavedDestinations = (text: string | null): SavedDestinations => {
  const { rtmpEndpoints, serverFlags, ...selected } = fieldsOf(parse(text));
  const textsIn = (value: unknown) =>
    Array.isArray(value) ? value.filter((id): id is string => typeof id === 'string') : [];
  return {
    destinations: Array.isArray(rtmpEndpoints) ? rtmpEndpoints.flatMap(readRtmpEndpoint) : [],
    selectedStableDestinationIds: textsIn(selected.selectedStableDestinationIds),
    selectedServerIds: textsIn(selected.selectedServerIds),
    serverFlags: fieldsOf(serverFlags) as ServerFlags,
  };
};

/** The last selection, while the accounts or stream keys that it needs have not been read yet. */
export type WaitingSelection = Partial<Omit<SavedDestinations, 'destinations'>>;

export const writeSavedDestinations = (
  destinations: readonly DestinationRecord[],
  { selectedStableDestinationIds = [], selectedServerIds = [], serverFlags = {} }: WaitingSelection = {},
): string =>
  JSON.stringify({
    rtmpEndpoints: destinations
      .filter(({ type }) => type === 'rtmp')
      .map(({ streamKey: _secret, ...endpoint }) => ({ ...endpoint, enabled: false })),
    selectedStableDestinationIds: [
      ...new Set([
        ...destinations
          .filter(({ enabled }) => enabled)
          .map(stableDestinationId)
          .filter(Boolean),
        ...selectedStableDestinationIds,
      ]),
    ],
    selectedServerIds: [
      ...new Set([
        ...destinations.filter(({ type, enabled }) => type === 'rtmp' && enabled).map(({ id }) => id),
        ...selectedServerIds,
      ]),
    ],
    serverFlags,
  });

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
  if (!userId) return;
  try {
    storage.setItem(keyOf(userId), writeSavedDestinations(...saved));
  } catch {
    // The selection is then lost when Studio closes.
  }
};

const slug = (text: string) => text.replace(/\s+/g, '-').toLowerCase();

const restored = ({ account, entry }: Offer): DestinationRecord =>
  destinationOf(account, entry, slug(`${account.platform}-${entry.destinationId}-restored`));

/** Restores the selection of the last launch, as far as the accounts still offer it. */
export const applySavedSelection = (
  destinations: DestinationRecord[],
  accounts: readonly ConnectedPlatformAccount[],
  savedIds: readonly string[],
): DestinationRecord[] => {
  const offers = offersById(accounts);
  const selected = new Set(dropServerDeselectedIds(savedIds, accounts).filter((id) => offers.has(id)));
  const known = new Set(destinations.map(stableDestinationId));
  const missing = [...selected].filter((id) => !known.has(id)).flatMap((id) => offers.get(id) ?? []);
  return [
    ...destinations.map((destination) =>
      selected.has(stableDestinationId(destination))
        ? { ...destination, enabled: true, status: 'Ready' as const }
        : destination,
    ),
    ...missing.map(restored),
  ];
};
