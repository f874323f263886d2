import type { DestinationRecord } from '../../../bridge/broadcast/platforms';
import { patch, type Store } from '../../store';
import type { StudioState } from '../runtime';
import type { OwnerGuard } from './ownerGuard';
import { hubDestinationName } from './panel/rowRules';
import { NOT_LOADED, whyLeftOut } from './records/selection';
import { EMPTY_DRAFT } from './rtmpEditor';

const missingForStart = (destinations: readonly DestinationRecord[]): string => {
  const leftOut = destinations.find(whyLeftOut);
  if (!leftOut) return 'Choose at least one destination before going live.';
  const name = `“${hubDestinationName(leftOut)}”`;
  const reason = whyLeftOut(leftOut);
  return reason === NOT_LOADED ? `${name} is not loaded yet. Try again in a moment.` : `${reason} of ${name} first.`;
};

type Given = { store: Store<StudioState>; isOwner: OwnerGuard };

/** Opens and closes the Destinations dialog, and selects its platform. */
export const createBroadcastHub = ({ store, isOwner }: Given) => ({
  openBroadcastHub: (platform?: string) => {
    if (!isOwner('Leave contributor mode before managing broadcast destinations.')) return;
    patch(store, {
      broadcastHubOpen: true,
      broadcastHubRequestedPlatform: platform ?? null,
      ...(platform && { selectedHubPlatform: platform }),
      platformError: null,
    });
  },

  /** Called when the operator presses GO VERO and no selected destination can be used. */
  askForDestination: () =>
    patch(store, {
      broadcastHubOpen: true,
      broadcastHubRequestedPlatform: null,
      platformError: { message: missingForStart(store.getState().destinations) },
    }),

  closeBroadcastHub: () =>
    patch(store, {
      broadcastHubOpen: false,
      broadcastHubRequestedPlatform: null,
      ...(store.getState().editingDestinationId && { editingDestinationId: null, destinationDraft: EMPTY_DRAFT }),
    }),

  setHubPlatform: (platform: string) =>
    store.update((state) => {
      const { accountId } = state.destinationDraft;
      const isOfPlatform = state.platformAccounts.some(
        (account) => account.platform === platform && account.accountId === accountId,
      );
      return {
        ...state,
        selectedHubPlatform: platform,
        platformError: null,
        destinationDraft: { ...state.destinationDraft, accountId: isOfPlatform ? accountId : '' },
      };
    }),
});
