import type { DestinationRecord } from '../../../bridge/broadcast/platforms';
import type { SavedRtmpDestination, SavedRtmpItem, SavedRtmpPlatform } from '../../../bridge/broadcast/savedRtmp';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { trimmed } from '../../../bridge/reading';
import type { Store } from '../../store';
import type { Notices, StudioState } from '../runtime';
import { platformLabel } from './platforms/catalogue';
import { isSameStream } from './records/rtmp';
import { isSelected } from './records/selection';
import type { RtmpEditor } from './rtmpEditor';

const NEEDS_ACCOUNT = 'Choose the account that it belongs to, then save it.';
const UNREADABLE = 'This saved stream key could not be read on this computer.';

/** The destination that has its key from this saved entry. It may lack the key since the last launch. */
export const setupOfSaved = (
  destinations: readonly DestinationRecord[],
  { id }: Pick<SavedRtmpItem, 'id'>,
): DestinationRecord | undefined => destinations.find(({ savedKeyId }) => savedKeyId === id);

/** The typed key would replace one with which a broadcast has worked. It may be somebody else's, for another channel. */
export const replacesWorkingKey = (
  { keyHint, lastUsedAt }: Pick<SavedRtmpItem, 'keyHint' | 'lastUsedAt'>,
  typed: string,
): boolean => {
  const end = keyHint.replace(/^•+/, '');
  return lastUsedAt !== '' && end !== '' && trimmed(typed) !== '' && !trimmed(typed).endsWith(end);
};

const needsKey = ({ type, streamKey }: DestinationRecord) => type === 'rtmp' && !streamKey;
const isOfEarlierVersion = (one: DestinationRecord) => needsKey(one) && one.savedKeyId === undefined;

/** Destinations on Instagram and TikTok have the platform in front of the operator's name. */
const isLike = ({ name, platform, rtmpUrl }: DestinationRecord, saved: SavedRtmpItem) =>
  platform === saved.platform &&
  rtmpUrl === saved.rtmpUrl &&
  (name === saved.name || (platform !== 'rtmp' && name === `${platformLabel(platform)} - ${saved.name}`));

/** Completes a list of an earlier version, in which only the name and the address tell which entry is whose. */
const withSavedKeyIds = (
  destinations: readonly DestinationRecord[],
  items: readonly SavedRtmpItem[],
): DestinationRecord[] => {
  const left = items.filter((item) => !setupOfSaved(destinations, item));
  // A server may have been added again with a new key. Both lists begin with the oldest, so compare them from the end.
  const completed = destinations.toReversed().map((destination) => {
    if (!isOfEarlierVersion(destination)) return destination;
    const at = left.findLastIndex((item) => isLike(destination, item));
    const [item] = at < 0 ? [] : left.splice(at, 1);
    return { ...destination, savedKeyId: item?.id ?? '' };
  });
  return completed.reverse();
};

type Given = Pick<VarNeloBridge, 'savedRtmp'> & {
  store: Store<StudioState>;
  notices: Notices;
  editor: RtmpEditor;
  toggleDestination: (id: string) => void;
};

/** The saved destinations, which the host stores. The page asks for a stream key only when it is needed. */
export const createSavedRtmp = ({ store, notices, editor, toggleDestination, savedRtmp }: Given) => {
  const { getState } = store;
  const reveal = async (id: string) => {
    const answer = await savedRtmp?.reveal?.(id).catch(() => undefined);
    return answer?.ok ? answer.destination : undefined;
  };

  /** A key belongs to its server: two servers may both have "stream". */
  const find = (given: { rtmpUrl: string; streamKey: string }) =>
    getState().destinations.find((one) => one.type === 'rtmp' && isSameStream(one, given));

  const noteSaved = (stream: { rtmpUrl: string; streamKey: string }, savedKeyId: string) => {
    const id = find(stream)?.id;
    store.update((state) => ({
      ...state,
      destinations: state.destinations.map((one) => (one.id === id ? { ...one, savedKeyId } : one)),
    }));
  };

  /** Gives the reason if the destination was not added, else an empty text. */
  const add = (item: SavedRtmpItem, { name, rtmpUrl, streamKey }: SavedRtmpDestination): string => {
    const stream = { rtmpUrl, streamKey };
    const known = find(stream);
    if (known?.enabled) return `"${known.name}" is already in your DESTINATIONS.`;
    if (known) {
      toggleDestination(known.id);
      return '';
    }
    // The destination may already be in the list, without its key since the last launch.
    const waiting = setupOfSaved(getState().destinations, item);
    if (!waiting) {
      editor.updateDestinationDraft({ name, ...stream });
      editor.addRtmpDestination();
      return find(stream) ? '' : NEEDS_ACCOUNT;
    }
    if (!editor.beginEditRtmpDestination(waiting.id)) return '';
    editor.updateDestinationDraft({ streamKey });
    editor.updateRtmpDestination();
    const completed = find(stream);
    if (!completed) return NEEDS_ACCOUNT;
    if (!completed.enabled) toggleDestination(completed.id);
    return '';
  };

  return {
    /** Gives the reason if the destination was not added, else an empty text. */
    addSavedRtmpDestination: async (item: SavedRtmpItem): Promise<string> => {
      const revealed = await reveal(item.id);
      if (!revealed) return `${UNREADABLE} Edit it and save it again.`;
      const reason = add(item, revealed);
      noteSaved(revealed, item.id);
      return reason;
    },

    /** Reads the keys of the selected servers, as far as they are saved on this computer. */
    findKeys: async (): Promise<void> => {
      if (!getState().destinations.some(needsKey)) return;
      // While the host answers, a page that takes over a show opens it. The notice below is then no dialog over it.
      const answer = await savedRtmp?.list?.().catch(() => undefined);
      if (answer?.ok && getState().destinations.some(isOfEarlierVersion))
        store.update((state) => ({ ...state, destinations: withSavedKeyIds(state.destinations, answer.items) }));
      const missing: string[] = [];
      for (const { id, name, savedKeyId } of getState().destinations.filter(
        (one) => needsKey(one) && isSelected(one),
      )) {
        const streamKey = savedKeyId && (await reveal(savedKeyId))?.streamKey;
        if (!streamKey) {
          missing.push(name);
          continue;
        }
        // In the meantime, the operator may have entered the key or removed the server.
        store.update((state) => ({
          ...state,
          destinations: state.destinations.map((one) =>
            one.id === id && needsKey(one) && isSelected(one) ? { ...one, streamKey, enabled: true } : one,
          ),
        }));
      }
      if (missing.length === 0) return;
      const names = missing.map((name) => `“${name}”`).join(', ');
      notices.showNoticeModal({
        title: 'Stream key needed',
        text: `Your next broadcast leaves out ${names}: this computer does not have the stream key. Enter it under Destinations to use the server again.`,
      });
    },

    /**
     * Opens a saved destination in the form. Gives the reason if the key must be entered again, else an empty text, and
     * nothing if the destination cannot be edited now.
     */
    editSavedRtmpDestination: async (item: SavedRtmpItem): Promise<string | undefined> => {
      const revealed = await reveal(item.id);
      const setup = setupOfSaved(getState().destinations, item);
      if (setup && !editor.beginEditRtmpDestination(setup.id)) return undefined;
      if (!setup) editor.cancelEditRtmpDestination();
      const { name, rtmpUrl } = item;
      editor.updateDestinationDraft({ name, rtmpUrl, streamKey: revealed?.streamKey ?? '' });
      return revealed ? '' : `${UNREADABLE} Type it again and save.`;
    },

    /** Saves the stream key. The destination is already in the list, so a failure only leads to a notice. */
    keepRtmpDestination: async (platform: SavedRtmpPlatform, draft: StudioState['destinationDraft'], id: string) => {
      const name = trimmed(draft.name);
      const rtmpUrl = trimmed(draft.rtmpUrl);
      const streamKey = trimmed(draft.streamKey);
      const answer = await savedRtmp?.save?.({ name, rtmpUrl, streamKey, platform }, id).catch(() => undefined);
      if (answer?.ok) {
        noteSaved({ rtmpUrl, streamKey }, answer.item.id);
        return;
      }
      const reason = answer?.message ?? 'Please try again.';
      notices.showNoticeModal({
        title: 'Stream key not saved',
        text: `You can use "${name}" until you close Studio, but its stream key was not saved. ${reason}`,
      });
    },
  };
};
