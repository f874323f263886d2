/*
 * Controls the Destinations dialog through fields of the shared store: whether it is open, which
 * platform it shows, and the draft in its form. Opening on request passes the owner check first.
 * When a broadcast cannot start, the first destination that was left out decides what the operator
 * sees: an RTMP server opens its own form, and other cases show a message in the dialog. Closing
 * and changing the platform also tidy up the draft, so that it does not point to a server or an
 * account that no longer fits.
 */
import type { DestinationRecord } from '../../../bridge/broadcast/platforms';
import { patch, type Store } from '../../store';
import type { StudioState } from '../runtime';
import type { OwnerGuard } from './ownerGuard';
import { hubDestinationName } from './panel/rowRules';
import { NOT_LOADED, whyLeftOut } from './records/selection';
import { EMPTY_DRAFT } from './rtmpEditor';

const missingForStart = (leftOut: DestinationRecord | undefined): string => {
  if (!leftOut) return 'Choose at least one destination before going live.';
  const name = `“${hubDestinationName(leftOut)}”`;
  const reason = whyLeftOut(leftOut);
  // The reason from whyLeftOut has to read as the start of a sentence, because "of “name” first."
  // is put after it.
  return reason === NOT_LOADED ? `${name} is not loaded yet. Try again in a moment.` : `${reason} of ${name} first.`;
};

type Given = {
  store: Store<StudioState>;
  isOwner: OwnerGuard;
  /** Returns whether the form now holds the destination. */
  beginEdit: (id: string) => boolean;
};

/** Opens and closes the Destinations dialog, and selects its platform. */
export const createBroadcastHub = ({ store, isOwner, beginEdit }: Given) => {
  const openBroadcastHub = (platform?: string) => {
    if (!isOwner('Leave contributor mode before managing broadcast destinations.')) return;
    patch(store, {
      broadcastHubOpen: true,
      broadcastHubRequestedPlatform: platform ?? null,
      ...(platform && { selectedHubPlatform: platform }),
      platformError: null,
    });
  };
  /** Opens the form with the address and the key of this server. */
  const openRtmpForm = ({ id, platform }: DestinationRecord) => {
    // The form has to be filled before the dialog opens; if the edit is refused, the dialog is not
    // opened either.
    if (beginEdit(id)) openBroadcastHub(['instagram', 'tiktok'].includes(platform) ? platform : 'rtmp');
  };

  /** Called when the operator presses GO VERO and no selected destination can be used. */
  const askForDestination = () => {
    const { destinations } = store.getState();
    // Finds the first destination for which whyLeftOut gives a reason. If there is none, nothing
    // was waiting, and the message asks for a choice.
    const leftOut = destinations.find(whyLeftOut);
    if (leftOut?.type === 'rtmp') openRtmpForm(leftOut);
    else
      patch(store, {
        broadcastHubOpen: true,
        broadcastHubRequestedPlatform: null,
        platformError: { message: missingForStart(leftOut) },
      });
  };

  return {
    openBroadcastHub,
    openRtmpForm,
    askForDestination,

    // The draft is emptied only if it belongs to an edit. What was typed for a new server is still
    // there when the dialog opens again.
    closeBroadcastHub: () =>
      patch(store, {
        broadcastHubOpen: false,
        broadcastHubRequestedPlatform: null,
        ...(store.getState().editingDestinationId && { editingDestinationId: null, destinationDraft: EMPTY_DRAFT }),
      }),

    setHubPlatform: (platform: string) =>
      store.update((state) => {
        // An account chosen for one platform must not be saved with a server of another. It stays
        // in the draft only if the new platform has a connected account with that id.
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
  };
};
