/*
 * Builds the actions behind the RTMP form, which add a destination to the store or change one
 * there. They share two fields of the state: the draft, which holds what is typed, and the id
 * being edited, which is null while a new one is entered. Adding reads the draft directly, while
 * an edit must first be begun, which fills the draft from the destination, and then be saved or
 * cancelled. Both ways of saving check the draft, the list and the account before they write, so a
 * refusal leaves the destinations as they were.
 */
import type { ConnectedPlatformAccount, DestinationRecord } from '../../../bridge/broadcast/platforms';
import { trimmed } from '../../../bridge/reading';
import { patch, type Store } from '../../store';
import type { Notices, StudioState } from '../runtime';
import type { OwnerGuard } from './ownerGuard';
import { isApiPlatform, platformLabel } from './platforms/catalogue';
import {
  applyRtmpDestinationEdit,
  hasDuplicateStream,
  isSameStream,
  isVeroRtmpDestination,
  maskStreamKey,
  validateRtmpDestination,
} from './records/rtmp';

type Given = {
  store: Store<StudioState>;
  notices: Notices;
  isOwner: OwnerGuard;
  addLog: (line: string) => void;
  now?: () => number;
};

export const EMPTY_DRAFT = { name: '', rtmpUrl: '', streamKey: '', accountId: '' };
const NOT_EDITING = { editingDestinationId: null, destinationDraft: EMPTY_DRAFT };
const DUPLICATE = '[rtmp] The Stream Key that you entered already exists. Please try again.';
const LIVE = '[rtmp] cannot edit a live destination; stop or remove it first.';

/** These platforms need a stream key and the account to which it belongs. */
const needsAccount = (platform: string) => platform === 'instagram' || platform === 'tiktok';

/**
 * Empty texts are passed over too: an account with an empty name and no email is shown by its id.
 */
const accountNameOf = ({ accountName, email, accountId }: ConnectedPlatformAccount) =>
  accountName || email || accountId;

/** The actions of the RTMP form. Its fields are kept in the state, so closing the dialog does not lose them. */
export const createRtmpEditor = ({ store, notices, isOwner, addLog, now = Date.now }: Given) => {
  const { getState } = store;

  // Both platform and id must match, so an account id that stays in the draft from another
  // platform finds nothing and the operator is asked to choose.
  const chosenAccount = (platform: string) =>
    getState().platformAccounts.find(
      (account) => account.platform === platform && account.accountId === getState().destinationDraft.accountId,
    );
  const askForAccount = (text: string) => notices.showNoticeModal({ title: 'Choose an account', text });

  const refuseLive = ({ name }: DestinationRecord, more: string) => {
    addLog(LIVE);
    notices.showNoticeModal({
      title: 'Destination is live',
      text: `"${name}" is currently broadcasting. Stop the broadcast or remove this destination before editing ${more}.`,
    });
  };

  /** A broadcast uses the old address, or is about to, so it cannot be edited now. */
  const isInUse = (destination: DestinationRecord) => {
    const { isStartingVero, veroDestinationIds } = getState();
    return isVeroRtmpDestination(destination) || (isStartingVero && veroDestinationIds.includes(destination.id));
  };

  /** Whether the form can be saved. If not, the reason is in the log. */
  const isUsable = (draft: typeof EMPTY_DRAFT, ownId: string | null) => {
    // An empty name is refused here, so callers put their fallback name in first. An edit passes
    // its own id, or saving it with an unchanged key would count as a duplicate of itself.
    const checked = validateRtmpDestination(draft);
    if (!checked.ok) addLog(`[rtmp] ${checked.error}`);
    else if (!hasDuplicateStream(getState().destinations, draft, ownId)) return true;
    else addLog(DUPLICATE);
    return false;
  };

  return {
    // Fields left out keep their value, so a caller can begin an edit and then replace only the
    // key.
    updateDestinationDraft: (fields: Partial<typeof EMPTY_DRAFT>) =>
      store.update((state) => ({ ...state, destinationDraft: { ...state.destinationDraft, ...fields } })),

    addRtmpDestination: () => {
      if (!isOwner('Contributors cannot add or manage destinations.')) return;
      const { destinationDraft: draft, destinations, selectedHubPlatform } = getState();
      // With two RTMP destinations in the list, a blank name becomes "Custom RTMP 3".
      const number = destinations.filter(({ type }) => type === 'rtmp').length + 1;
      const name = trimmed(draft.name) || `Custom RTMP ${number}`;
      if (!isUsable({ ...draft, name }, null)) return;

      const platform = isApiPlatform(selectedHubPlatform) ? 'rtmp' : selectedHubPlatform;
      const label = platformLabel(platform);
      const account = needsAccount(platform) ? chosenAccount(platform) : undefined;
      if (needsAccount(platform) && !account) {
        askForAccount(`Select a connected ${label} account before adding this destination.`);
        return;
      }
      // The saved entries are matched against this same form, label, " - " and name, so both
      // places must change together.
      const shownName = platform === 'rtmp' ? name : `${label} - ${name}`;
      addLog(`[rtmp] added custom destination: ${shownName}`);
      // Without an account, a plain server added at time 1000 gets the id "rtmp-rtmp-1000". The
      // empty `savedKeyId` matters: an undefined one marks an entry of an earlier version.
      const added: DestinationRecord = {
        id: `${platform}-${account?.accountId ?? 'rtmp'}-${now()}`,
        name: shownName,
        type: 'rtmp',
        platform,
        rtmpUrl: trimmed(draft.rtmpUrl),
        streamKey: trimmed(draft.streamKey),
        savedKeyId: '',
        ...(account && { accountId: account.accountId, accountName: accountNameOf(account) }),
        enabled: true,
        status: 'Ready',
      };
      // The draft is emptied only here, after all checks, so a refused form keeps its text.
      store.update((state) => ({
        ...state,
        platformConnections: { ...state.platformConnections, [platform]: true },
        destinations: [...state.destinations, added],
        destinationDraft: EMPTY_DRAFT,
      }));
    },

    /** Returns whether the form now holds the destination. */
    beginEditRtmpDestination: (id: string): boolean => {
      const destination = getState().destinations.find((candidate) => candidate.id === id);
      if (destination?.type !== 'rtmp') return false;
      if (isInUse(destination)) {
        refuseLive(destination, 'its RTMP URL or Stream Key');
        return false;
      }
      // A server that lacks its key since the last launch opens with an empty key field.
      const { name, rtmpUrl = '', streamKey = '', accountId = '' } = destination;
      patch(store, { editingDestinationId: id, destinationDraft: { name, rtmpUrl, streamKey, accountId } });
      return true;
    },

    updateRtmpDestination: () => {
      const { editingDestinationId: id, destinationDraft: draft, destinations } = getState();
      if (!id) return;
      const destination = destinations.find((candidate) => candidate.id === id);
      if (destination?.type !== 'rtmp') {
        patch(store, NOT_EDITING);
        return;
      }
      // Checked again, because a broadcast may have started since the form was opened. Only the id
      // is cleared, so the typed text stays in the draft.
      if (isInUse(destination)) {
        patch(store, { editingDestinationId: null });
        refuseLive(destination, 'it');
        return;
      }
      const name = trimmed(draft.name) || destination.name;
      if (!isUsable({ ...draft, name }, id)) return;

      // The platform comes from the destination, not from the hub's selection, so an edit cannot
      // move it to another one.
      const { platform } = destination;
      const account = needsAccount(platform) ? chosenAccount(platform) : undefined;
      if (needsAccount(platform) && !account) {
        askForAccount(`Select the connected ${platformLabel(platform)} account for this destination.`);
        return;
      }
      const edit = { ...draft, ...(account && { accountName: accountNameOf(account) }) };
      // The old stream is compared with the edit: a new name alone keeps the id in
      // `keptDestinationIds`, but a key changed from "abc" to "abd" drops it, and `rtmpOutcome`
      // then reports no success until it is back.
      store.update((state) => ({
        ...state,
        ...NOT_EDITING,
        destinations: applyRtmpDestinationEdit(state.destinations, id, edit),
        // Whether the new server or key is right is not known yet.
        keptDestinationIds: state.keptDestinationIds.filter((kept) => kept !== id || isSameStream(destination, edit)),
      }));
      addLog(`[rtmp] updated destination "${name}" (streamKey=${maskStreamKey(trimmed(draft.streamKey))})`);
    },

    cancelEditRtmpDestination: () => {
      // Without an edit in progress, a draft typed for a new destination is left alone.
      if (getState().editingDestinationId) patch(store, NOT_EDITING);
    },
  };
};
export type RtmpEditor = ReturnType<typeof createRtmpEditor>;
