import type { DestinationRecord } from '../../../bridge/broadcast/platforms';
import type { SavedRtmpItem, SavedRtmpPlatform } from '../../../bridge/broadcast/savedRtmp';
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

/** Destinations on Instagram and TikTok have the platform in front of the operator's name. */
const isNamed = ({ name, platform }: DestinationRecord, given: string) =>
  name === given || (platform !== 'rtmp' && name === `${platformLabel(platform)} - ${given}`);

/** Two channels of one platform share a server, and often a name, so only the key tells them apart. */
const mayHaveKey = ({ streamKey }: DestinationRecord, keyHint: string) =>
  !streamKey || !keyHint || streamKey.endsWith(keyHint.replaceAll('•', ''));

/** Finds the destination that was made from a saved one. It may lack its key. */
export const setupOfSaved = (
  destinations: readonly DestinationRecord[],
  { name, rtmpUrl, platform, keyHint }: Pick<SavedRtmpItem, 'name' | 'rtmpUrl' | 'platform' | 'keyHint'>,
): DestinationRecord | undefined =>
  destinations
    .filter((one) => one.type === 'rtmp' && one.platform === platform && one.rtmpUrl === rtmpUrl)
    .filter((one) => isNamed(one, name) && mayHaveKey(one, keyHint))
    .sort((one, other) => Number(Boolean(other.streamKey)) - Number(Boolean(one.streamKey)))[0];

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

  return {
    /** Gives the reason if the destination was not added, else an empty text. */
    addSavedRtmpDestination: async (item: SavedRtmpItem): Promise<string> => {
      const revealed = await reveal(item.id);
      if (!revealed) return `${UNREADABLE} Edit it and save it again.`;
      const { name, rtmpUrl, streamKey } = revealed;
      const known = find(revealed);
      if (known?.enabled) return `"${known.name}" is already in your DESTINATIONS.`;
      if (known) {
        toggleDestination(known.id);
        return '';
      }
      // The destination may already be in the list, without its key since the last launch.
      const waiting = setupOfSaved(getState().destinations, item);
      if (waiting && !waiting.streamKey) {
        if (!editor.beginEditRtmpDestination(waiting.id)) return '';
        editor.updateDestinationDraft({ streamKey });
        editor.updateRtmpDestination();
        const known = find(revealed);
        if (!known) return NEEDS_ACCOUNT;
        if (!known.enabled) toggleDestination(known.id);
        return '';
      }
      editor.updateDestinationDraft({ name, rtmpUrl, streamKey });
      editor.addRtmpDestination();
      return find(revealed) ? '' : NEEDS_ACCOUNT;
    },

    /** Reads the keys of the selected servers, as far as they are saved on this computer. */
    findKeys: async (): Promise<void> => {
      const needsKey = (one: DestinationRecord) => one.type === 'rtmp' && !one.streamKey;
      const servers = getState().destinations.filter(needsKey);
      if (!servers.some(isSelected)) return;
      const { items = [] } = (await savedRtmp?.list?.().catch(() => undefined)) ?? {};
      const left = [...items];
      // A server may have been added again with a new key. Both lists begin with the oldest, so compare them from the end.
      const found = servers.toReversed().map((destination) => {
        const at = left.findLastIndex((item) => setupOfSaved([destination], item));
        return { destination, item: at < 0 ? undefined : left.splice(at, 1)[0] };
      });
      const missing: string[] = [];
      for (const { destination, item } of found.toReversed()) {
        if (!isSelected(destination)) continue;
        const streamKey = item && (await reveal(item.id))?.streamKey;
        if (!streamKey) {
          missing.push(destination.name);
          continue;
        }
        // In the meantime, the operator may have entered the key or removed the server.
        store.update((state) => ({
          ...state,
          destinations: state.destinations.map((one) =>
            one.id === destination.id && needsKey(one) && isSelected(one) ? { ...one, streamKey, enabled: true } : one,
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
      if (answer?.ok) return;
      const reason = answer?.message ?? 'Please try again.';
      notices.showNoticeModal({
        title: 'Stream key not saved',
        text: `You can use "${name}" until you close Studio, but its stream key was not saved. ${reason}`,
      });
    },
  };
};
