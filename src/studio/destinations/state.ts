import type { ConnectedPlatformAccount, DestinationRecord } from '../../../bridge/broadcast/platforms';
import { PLATFORM_KEYS } from '../../../bridge/broadcast/platformTable';
import type { StatePart } from '../runtime';

export type DestinationDraft = { name: string; rtmpUrl: string; streamKey: string; accountId: string };
export type PlatformError = { message: string; platform?: string };
/** The viewers by destination, or by platform if the destination is unknown. "total" is the service's own sum. */
export type ViewCount = Record<string, { count: number; platform?: string; destinationId?: string }>;
export type ViewerSample = { at: number; count: number };
export type SessionAnalytics = { peakViewers: number; chatMessagesTotal: number; viewerSamples: ViewerSample[] };

export type DestinationsState = {
  destinations: DestinationRecord[];
  destinationDraft: DestinationDraft;
  editingDestinationId: string | null;
  broadcastHubOpen: boolean;
  broadcastHubRequestedPlatform: string | null;
  selectedHubPlatform: string;
  platformConnections: Record<string, boolean>;
  platformAccounts: ConnectedPlatformAccount[];
  platformLoading: boolean;
  platformLoadingKey: string | null;
  platformConnectionPendingKey: string | null;
  /** The operator is done in the browser, and the service completes the connection. */
  platformConnectionFinishing?: boolean;
  platformError: PlatformError | null;

  veroStreamId: string;
  /** The destinations of the running broadcast, also during a recovery. After a failure, those of the last one. */
  veroDestinationIds: string[];
  /** The destinations that have received the running broadcast at any time. */
  receivedDestinationIds: string[];
  /** Those that have also kept it for some seconds at any time. So their servers and stream keys are right. */
  keptDestinationIds: string[];
  /** The destinations that Studio is trying to reconnect, or to reach for the first time. */
  reconnectingDestinationIds: string[];
  veroDestinationUpdating: boolean;

  viewCount: ViewCount;
  reactionCount: number;
  sessionAnalytics: SessionAnalytics;
};

declare module '../runtime/state' {
  interface StudioState extends DestinationsState {}
}

/** Destinations are not saved with the production. See `accounts/savedDestinations.ts`. */
export const destinationsPart: StatePart<DestinationsState> = {
  initial: () => ({
    destinations: [],
    destinationDraft: { name: '', rtmpUrl: '', streamKey: '', accountId: '' },
    editingDestinationId: null,
    broadcastHubOpen: false,
    broadcastHubRequestedPlatform: null,
    selectedHubPlatform: 'facebook',
    platformConnections: Object.fromEntries(PLATFORM_KEYS.map((key) => [key, false])),
    platformAccounts: [],
    platformLoading: false,
    platformLoadingKey: null,
    platformConnectionPendingKey: null,
    platformError: null,

    veroStreamId: '',
    veroDestinationIds: [],
    receivedDestinationIds: [],
    keptDestinationIds: [],
    reconnectingDestinationIds: [],
    veroDestinationUpdating: false,

    viewCount: {},
    reactionCount: 0,
    sessionAnalytics: { peakViewers: 0, chatMessagesTotal: 0, viewerSamples: [] },
  }),
};
