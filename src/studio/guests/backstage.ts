import type { BackstageMessage } from '../../../bridge/production';
import { createStore, patch, type Store, watch } from '../../store';
import { keepUnchanged } from '../remote';
import type { StudioState } from '../runtime';
import { oneMore } from './oneMore';
import { type AskProduction, wordsOf } from './productionCalls';

const MOST_MESSAGES = 250;
const LONGEST_TEXT = 2000;
/** Of one read. */
const PAGE = 100;

type BackstageState = {
  /** The oldest first. */
  messages: readonly BackstageMessage[];
  state: 'idle' | 'loading' | 'ready' | 'error';
  /** Why the last read has failed. What was there before stays. */
  error: string;
  /** What a guest has written last, unless the Studio has found it in an old conversation. */
  news: BackstageMessage | null;
};
const EMPTY: BackstageState = { messages: [], state: 'idle', error: '', news: null };
/** Somebody may have written while the Studio was starting. */
const IS_NEWS_FOR_MS = 5 * 60_000;

const timeOf = ({ createdAt }: BackstageMessage): number => Date.parse(createdAt ?? '') || 0;

/** One of each, by their time; the newest stay. */
const withMessages = (
  before: readonly BackstageMessage[],
  added: readonly BackstageMessage[],
): readonly BackstageMessage[] => {
  const byId = new Map(before.map((message) => [message.id, message]));
  for (const message of added) byId.set(message.id, keepUnchanged(byId.get(message.id), message));
  const messages = [...byId.values()]
    .sort((a, b) => timeOf(a) - timeOf(b) || a.id.localeCompare(b.id))
    .slice(-MOST_MESSAGES);
  const isSame = messages.length === before.length && messages.every((message, index) => message === before[index]);
  return isSame ? before : messages;
};

type Given = { store: Store<StudioState>; ask: AskProduction; addLog: (line: string) => void };

/** What the operator and the guests write to each other, whether or not anybody looks at it. It is the production's. */
export const createBackstage = ({ store, ask, addLog }: Given) => {
  const backstage = createStore<BackstageState>(EMPTY);
  /** Whether this production's earlier conversation is known. */
  let hasRead = false;
  const productionId = () => store.getState().remoteProduction?.id ?? '';
  const take = (of: string, messages: readonly BackstageMessage[]) => {
    // Another production has begun meanwhile.
    if (of !== productionId()) return;
    const before = backstage.getState();
    const all = withMessages(before.messages, messages);
    const [latest, known] = [all, before.messages].map((list) =>
      list.findLast(({ sender }) => sender.role !== 'owner'),
    );
    const isNew = latest && latest.id !== known?.id && (hasRead || Date.now() - timeOf(latest) < IS_NEWS_FOR_MS);
    patch(backstage, { messages: all, state: 'ready', error: '', news: isNew ? latest : before.news });
  };

  const load = async () => {
    const id = productionId();
    if (!id) return;
    if (backstage.getState().state === 'idle') patch(backstage, { state: 'loading' });
    try {
      take(id, (await ask('listBackstageMessages', { productionId: id, limit: PAGE })).messages);
      hasRead ||= id === productionId();
    } catch (failure) {
      if (id !== productionId()) return;
      patch(backstage, { state: 'error', error: wordsOf(failure, 'Unable to load backstage messages.') });
      throw failure;
    }
  };
  const stop = watch(
    store,
    ({ remoteProduction }) => remoteProduction?.id,
    () => {
      hasRead = false;
      backstage.update(() => EMPTY);
    },
  );

  return {
    store: backstage,
    load: oneMore(load),
    sendBackstageMessage: async (given: string): Promise<BackstageMessage> => {
      const text = given.normalize('NFC').trim();
      if (!text) throw new Error('Enter a backstage message first.');
      if (text.length > LONGEST_TEXT) throw new Error('Backstage messages are limited to 2,000 characters.');
      const id = productionId();
      if (!id) throw new Error('Invite a guest before sending a backstage message.');
      const { message } = await ask('sendBackstageMessage', { productionId: id, text });
      take(id, [message]);
      addLog('[backstage] private message confirmed by the production server.');
      return message;
    },
    dispose: stop,
  };
};
