import type { BackstageMessage } from '../../../bridge/guests/production';
import { createStore, patch, type Store, watch } from '../../store';
import { isInAnothersShow, type StudioState } from '../runtime';
import { followedRoom, idOfRoom } from './followedRoom';
import { mergeMessages, timeOfMessage } from './mergeMessages';
import { oneMore } from './oneMore';
import { type AskProduction, wordsOf } from './productionCalls';

const MOST_MESSAGES = 250;
const LONGEST_TEXT = 2000;
/** Messages in one read. */
const PAGE = 100;

type BackstageState = {
  /** Empty while there is no room. */
  roomId: string;
  /** The oldest first. */
  messages: readonly BackstageMessage[];
  state: 'idle' | 'loading' | 'ready' | 'error';
  /** Why the last read failed. The earlier messages stay. */
  error: string;
  /** The latest message from somebody else, unless it was already old when Studio first read it. */
  news: BackstageMessage | null;
};
const EMPTY: Omit<BackstageState, 'roomId'> = { messages: [], state: 'idle', error: '', news: null };
/** A message that is younger than this when Studio starts still counts as new. */
const IS_NEWS_FOR_MS = 5 * 60_000;

type Given = { store: Store<StudioState>; ask: AskProduction; addLog: (line: string) => void };

/**
 * The private messages between the operator and the guests. They belong to a production: Studio's own, or the one that
 * it has joined as a guest.
 */
export const createBackstage = ({ store, ask, addLog }: Given) => {
  const room = () => followedRoom(store.getState());
  const roomId = () => idOfRoom(room());
  const backstage = createStore<BackstageState>({ ...EMPTY, roomId: roomId() });
  /** Whether the earlier messages of this production have been read. */
  let hasRead = false;
  /** The texts that were sent from here. The operator may write from another computer, too, where a producer sits. */
  const sent = new Set<string>();
  const isFromOthers = ({ sender, body }: BackstageMessage): boolean => {
    const { contributionId } = room() ?? {};
    if (contributionId) return sender.contributionId !== contributionId;
    return sender.role !== 'owner' || (hasRead && !sent.has(body));
  };
  const take = (of: string, messages: readonly BackstageMessage[]) => {
    // Another production has started in the meantime.
    if (of !== roomId()) return;
    const before = backstage.getState();
    const all = mergeMessages(before.messages, messages, MOST_MESSAGES);
    const latest = all.findLast(isFromOthers);
    const known = before.messages.findLast(isFromOthers);
    const isNew = latest && latest.id !== known?.id && (hasRead || Date.now() - timeOfMessage(latest) < IS_NEWS_FOR_MS);
    patch(backstage, { messages: all, state: 'ready', error: '', news: isNew ? latest : before.news });
  };

  const load = async () => {
    const target = room();
    const id = roomId();
    if (!target) return;
    if (backstage.getState().state === 'idle') patch(backstage, { state: 'loading' });
    try {
      take(id, (await ask('listBackstageMessages', { ...target, limit: PAGE })).messages);
      hasRead ||= id === roomId();
    } catch (failure) {
      if (id !== roomId()) return;
      patch(backstage, { state: 'error', error: wordsOf(failure, 'Unable to load backstage messages.') });
      throw failure;
    }
  };
  const stop = watch(
    store,
    (state) => idOfRoom(followedRoom(state)),
    (id) => {
      hasRead = false;
      backstage.update(() => ({ ...EMPTY, roomId: id }));
    },
  );

  return {
    store: backstage,
    load: oneMore(load),
    sendBackstageMessage: async (given: string): Promise<BackstageMessage> => {
      const text = given.normalize('NFC').trim();
      if (!text) throw new Error('Enter a backstage message first.');
      if (text.length > LONGEST_TEXT) throw new Error('Backstage messages are limited to 2,000 characters.');
      const target = room();
      const id = roomId();
      const isGuest = isInAnothersShow(store.getState());
      if (!target)
        throw new Error(`${isGuest ? 'Join the production' : 'Invite a guest'} before sending a backstage message.`);
      // Before the call: the message may arrive by the list sooner than its answer.
      sent.add(text);
      const { message } = await ask('sendBackstageMessage', { ...target, text });
      take(id, [message]);
      addLog('[backstage] private message confirmed by the production server.');
      return message;
    },
    dispose: stop,
  };
};
