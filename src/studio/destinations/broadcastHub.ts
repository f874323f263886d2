import { desktopOnlyReason } from '../../config/studioRuntime';
import { patch, type Store } from '../../store';
import type { Notices, StudioState } from '../runtime';
import type { OwnerGuard } from './ownerGuard';
import { isCataloguePlatform, LOGIN_PLATFORMS, platformLabel } from './platforms/catalogue';
import { EMPTY_DRAFT } from './rtmpEditor';

type Given = { store: Store<StudioState>; notices: Notices; isOwner: OwnerGuard; isDesktop: boolean };

/** Says why an account cannot be connected or disconnected here. */
export const connectionNotice = (isDesktop: boolean, feature: string) =>
  isDesktop
    ? { title: 'Not available yet', text: `${feature} is not possible in this version of the Studio yet.` }
    : { title: 'Desktop connection required', text: desktopOnlyReason(feature) };

/** Opening, closing and finding the way in the dialog where the operator chooses where a broadcast goes. */
export const createBroadcastHub = ({ store, notices, isOwner, isDesktop }: Given) => ({
  openBroadcastHub: (platform?: string) => {
    if (!isOwner('Leave contributor mode before managing broadcast destinations.')) return;
    patch(store, {
      broadcastHubOpen: true,
      broadcastHubRequestedPlatform: platform ?? null,
      ...(platform && { selectedHubPlatform: platform }),
      platformError: null,
    });
  },

  /** For a broadcast that was asked for while nothing is selected. */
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

  connectHubPlatform: (platform: string) => {
    if (!isCataloguePlatform(platform)) return;
    patch(store, { selectedHubPlatform: platform });
    if (!LOGIN_PLATFORMS.includes(platform)) return;
    notices.showNoticeModal(connectionNotice(isDesktop, `Connecting a new ${platformLabel(platform)} account`));
  },
});
