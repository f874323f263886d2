import { patch, type Store } from '../../store';
import type { StudioState } from '../runtime';
import type { OwnerGuard } from './ownerGuard';
import { EMPTY_DRAFT } from './rtmpEditor';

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

  /** Called when the operator presses GO VERO without a selected destination. */
  askForDestination: () =>
    patch(store, {
      broadcastHubOpen: true,
      broadcastHubRequestedPlatform: null,
      platformError: { message: 'Choose at least one destination before going live.' },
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
