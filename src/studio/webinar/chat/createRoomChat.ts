/*
 * Keeps the talk of the open room in one store and offers the actions that change it. `follow`
 * reacts to a room that opens, closes or gives way to another: it resets the store, starts the
 * clocks, subscribes to events and reads everything once. Events and clocks both end in `read`,
 * which picks the readers by kind. `productionId` is shared by all of this and is empty without a
 * room, so it has to be set before clocks or subscriptions are renewed.
 */
import type { QuestionStatus, WebinarMessage, WebinarQuestion } from '../../../../bridge/guests/production';
import { createStore, patch, type Store, watch } from '../../../store';
import type { Sent } from '../../chat';
import { type Guests, isWebinarOpen, oneMore, openProductionId, wordsOf } from '../../guests';
import type { ChatItem } from '../../program';
import { keepUnchanged } from '../../remote';
import type { StudioState } from '../../runtime';
import { mergeWebinarMessages, reactionsSince, toggleReaction } from './roomTalk';

const CHAT_MS = 3000;
const QUESTIONS_MS = 5000;
const REACTIONS_MS = 3000;
/**
 * Replaces all three intervals above while events arrive, as a slow fallback for a missed one.
 */
const WITH_EVENTS_MS = 30_000;
const FLOATS_MS = 2600;
const MOST_FLOATS = 14;

export type Float = { key: string; reaction: string };
/** The tab that the operator reads: messages or questions. */
export type TalkView = 'chat' | 'qa';
export type Talk = {
  view: TalkView;
  /** The oldest first. */
  messages: readonly WebinarMessage[];
  /** The most wanted first. */
  questions: readonly WebinarQuestion[];
  /**
   * Totals by the name of the reaction, as the service counts them.
   */
  reactionCounts: Readonly<Record<string, number>>;
  /** Reactions that are rising over the stage. */
  floats: readonly Float[];
  /**
   * With null, countUnread starts at the top of the list and counts each message from others.
   */
  lastSeenId: string | null;
  /** The newest comment from the destinations that the host has seen. */
  lastComment: ChatItem | undefined;
};
const SILENCE: Talk = {
  view: 'chat',
  messages: [],
  questions: [],
  reactionCounts: {},
  floats: [],
  lastSeenId: null,
  lastComment: undefined,
};

type Given = {
  store: Store<StudioState>;
  guests: Pick<Guests, 'ask' | 'events'>;
  /**
   * A function, so that each new subscription gets the token of that moment.
   */
  token: () => string;
};

const openRoomOf = (state: StudioState): string => (isWebinarOpen(state) ? openProductionId(state) : '');

/** Messages, questions and reactions of the room. They are read when the service announces them, else on a clock. */
export const createRoomChat = ({ store, guests: { ask, events }, token }: Given) => {
  const talk = createStore<Talk>(SILENCE);
  let productionId = '';
  // Time of the newest reaction handled so far, by the service's clock. Undefined until the first
  // read of a room.
  let shownUntil: number | undefined;
  let leave = () => {};
  let timers: ReturnType<typeof setInterval>[] = [];
  const floating = new Set<ReturnType<typeof setTimeout>>();

  /** Ignores an answer if another room has been opened in the meantime. */
  const reading = (read: (id: string, take: (change: (now: Talk) => Partial<Talk>) => void) => Promise<void>) =>
    oneMore(async () => {
      // Remembers the room that the request is for. If room B opens while an answer for A is on
      // its way, the ids differ and the answer is dropped.
      const id = productionId;
      if (id)
        await read(id, (change) => {
          if (id === productionId) patch(talk, change(talk.getState()));
        });
    });
  const readChat = reading(async (id, take) => {
    const { messages } = await ask('listWebinarChat', { productionId: id });
    take((now) => ({ messages: mergeWebinarMessages(now.messages, messages) }));
  });
  const readQuestions = reading(async (id, take) => {
    const { questions } = await ask('listWebinarQuestions', { productionId: id });
    // Each answer brings new objects, so the content is compared, and an equal list leaves the old
    // one in place.
    take((now) => (JSON.stringify(questions) === JSON.stringify(now.questions) ? {} : { questions }));
  });
  const readReactions = reading(async (id, take) => {
    const { counts, recent } = await ask('listWebinarReactions', { productionId: id });
    take((now) => {
      const news = reactionsSince(recent, shownUntil);
      shownUntil = news.shownUntil;
      // Of 20 new reactions only the latest 14 rise. The index keeps keys apart when two equal
      // reactions have the same time.
      const added = news.fresh
        .slice(-MOST_FLOATS)
        .map(({ at, reaction }, index) => ({ key: `${at}-${index}-${reaction}`, reaction }));
      if (added.length > 0) letGoLater(added);
      // The limit holds for the whole stage: with 10 rising and 6 added, the oldest 2 go at once.
      const floats = added.length > 0 ? [...now.floats, ...added].slice(-MOST_FLOATS) : now.floats;
      return { reactionCounts: keepUnchanged(now.reactionCounts, counts), floats };
    });
  });
  const letGoLater = (added: readonly Float[]) => {
    const timer = setTimeout(() => {
      floating.delete(timer);
      // Compares the objects themselves, so floats already dropped by the limit or by a change of
      // room are simply not found.
      patch(talk, { floats: talk.getState().floats.filter((float) => !added.includes(float)) });
    }, FLOATS_MS);
    floating.add(timer);
  };

  const READERS = { chat: readChat, questions: readQuestions, reactions: readReactions };
  // Serves as the callback of both the events and the clocks. A kind without a reader does
  // nothing.
  const read = (kind: string) => {
    // A failed read is repeated by the next one.
    for (const [name, reader] of Object.entries(READERS)) if (kind === 'all' || kind === name) reader().catch(() => {});
  };
  const setClocks = (hasEvents: boolean) => {
    // Old timers go first, so repeated calls never leave two sets running. Without a room no new
    // ones start.
    for (const timer of timers) clearInterval(timer);
    const every = (kind: string, ms: number) => setInterval(read, hasEvents ? WITH_EVENTS_MS : ms, kind);
    timers = productionId
      ? [every('chat', CHAT_MS), every('questions', QUESTIONS_MS), every('reactions', REACTIONS_MS)]
      : [];
  };
  const subscribe = () => {
    // The new subscription is requested before the old one is left, so a renewed token causes no
    // gap between them.
    const before = leave;
    leave = events.follow({ productionId }, token(), { changed: read, liveness: ({ vero }) => setClocks(vero) });
    before();
  };
  const follow = () => {
    const next = openRoomOf(store.getState());
    if (next === productionId) return;
    productionId = next;
    leave();
    leave = () => {};
    // Starts with the short intervals, until `liveness` reports that events arrive.
    setClocks(false);
    // Otherwise the first read would compare with a time from the previous room and could let old
    // reactions rise.
    shownUntil = undefined;
    // Nobody can read the chat of a closed room, so nothing in it counts as unread.
    talk.update(({ view, lastComment }) => ({ ...SILENCE, view, lastComment }));
    if (!next) return;
    subscribe();
    read('all');
  };
  const stop = watch(store, openRoomOf, follow);
  // Covers a room that is open already. A call for the same room returns early.
  follow();

  return {
    store: talk,
    tokenRenewed: () => {
      if (productionId) subscribe();
    },
    actions: {
      showTalk: (view: TalkView) => patch(talk, { view }),
      markChatSeen: () =>
        patch(talk, {
          lastSeenId: talk.getState().messages.at(-1)?.id ?? null,
          lastComment: store.getState().chatData[0],
        }),
      writeToRoom: async (text: string): Promise<Sent> => {
        try {
          const { message } = await ask('sendWebinarChat', { productionId, body: text.trim() });
          const messages = message ? mergeWebinarMessages(talk.getState().messages, [message]) : [];
          // Writing counts as having read everything up to the host's own message.
          if (message) patch(talk, { messages, lastSeenId: message.id });
          return { ok: true };
        } catch (failure) {
          return { ok: false, message: wordsOf(failure, 'The message was not sent. Try again.') };
        }
      },
      reactToMessage: async (messageId: string, reaction: string): Promise<void> => {
        const change = (reactions: (message: WebinarMessage) => WebinarMessage['reactions']) =>
          patch(talk, {
            messages: talk
              .getState()
              .messages.map((one) => (one.id === messageId ? { ...one, reactions: reactions(one) ?? [] } : one)),
          });
        // Shows the reaction at once. The service's answer then replaces this guess, and a failure
        // asks for the chat again.
        change((message) => toggleReaction(message.reactions ?? [], reaction));
        try {
          const { message } = await ask('reactToWebinarMessage', { productionId, messageId, reaction });
          if (message) change(() => message.reactions);
        } catch {
          read('chat');
        }
      },
      /** Throws an error with a text for the operator. */
      setQuestionStatus: async (questionId: string, status: QuestionStatus): Promise<void> => {
        await ask('setWebinarQuestionStatus', { productionId, questionId, status });
        // The status is saved by now, so a failed read must not look like a failed change.
        await readQuestions().catch(() => {});
      },
    },
    dispose: () => {
      stop();
      // Cleared before the clocks are set, so that none start again and late answers are ignored.
      productionId = '';
      leave();
      setClocks(false);
      for (const timer of floating) clearTimeout(timer);
    },
  };
};
