import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { isRecord } from '../../../bridge/reading';
import { createStore, patch, type Store, watch, watchFields } from '../../store';
import type { ChatItem, Program } from '../program';
import { createArea, type StudioState } from '../runtime';
import { type Canvas, createAutomaticChanges, withChatInScenes, withoutChat } from '../scenes';
import { type Audience, noAudience, withHeard, withoutDeparted, withViewers } from './audience';
import { parseChatPayload } from './chatEvent';
import { chatItemKey, readChatItems } from './chatItem';
import { createDrafts } from './drafts';
import { type GuestRoom, hasContributors } from './guestRoom';
import { type Hidden, isHidden } from './hidden';
import { createSending, type OwnMessage, type Given as Sending } from './sending';
import { createVeroCommentForwarder } from './veroComments';

/** Messages may come one by one, a hundred a second. The state changes only ten times a second. */
const GATHER_MS = 100;
/** How many messages are remembered, so that none is shown twice. */
const MOST_KNOWN = 5000;

type Given = Omit<Sending, 'expectOwn' | 'host'> & {
  store: Store<StudioState>;
  bridge: Pick<VarNeloBridge, 'user' | 'production'>;
  guestRoom: GuestRoom;
  program: Pick<Program, 'change'>;
  canvas: Pick<Canvas, 'changeHistory'>;
};

/** The conversation with everybody who watches, from all destinations. */
export const createChat = ({ store, bridge, guestRoom, program, canvas, ...given }: Given) => {
  const forwarder = createVeroCommentForwarder({
    send: async (productionId, comments) =>
      bridge.production?.postVeroComments?.({ token: given.session().token, productionId, comments }),
    log: given.addLog,
  });
  /** The messages of the current conversation. Each conversation has its own set. */
  let known = new Set<string>();
  const awaited = new Map<string, () => void>();
  let gathered: unknown[] = [];
  let timer: ReturnType<typeof setTimeout> | undefined;
  let hasHeard = false;
  /**
   * The room that the Chat panel shows. Only a press changes it. If it changed because the last guest has lost their
   * line, the next private message would go to the viewers.
   */
  const room = createStore<'vero' | 'backstage'>('vero');
  /** The production in which there were guests last. */
  let visited: string | undefined;
  const noteGuests = () => {
    if (hasContributors(store.getState())) visited = guestRoom.productionId();
  };

  const isNew = (item: ChatItem): boolean => {
    const key = chatItemKey(item);
    if (known.has(key)) return false;
    known.add(key);
    awaited.get(key)?.();
    awaited.delete(key);
    const [oldest] = known;
    if (known.size > MOST_KNOWN && oldest !== undefined) known.delete(oldest);
    return true;
  };

  const hear = (payloads: readonly unknown[]) => {
    const now = Date.now();
    const state = store.getState();
    const heard = payloads.map((payload) => {
      const event = parseChatPayload(payload);
      const items = readChatItems(event.chatItems, now).filter(isNew);
      return { event, items, shown: items.filter((item) => !isHidden(state.chatHidden, item)) };
    });
    const productionId = guestRoom.productionId();
    if (productionId)
      forwarder.push(
        productionId,
        heard.flatMap(({ shown }) => shown),
      );
    patch(
      store,
      heard.reduce<Audience>((before, one) => withHeard(before, one, state, now), state),
    );
  };
  const expectOwn = (item: ChatItem): OwnMessage => {
    const key = chatItemKey(item);
    const conversation = known;
    return {
      heard: new Promise((resolve) => awaited.set(key, resolve)),
      isHeard: () => conversation.has(key),
      add: () => {
        if (conversation === known) hear([{ chatData: [item] }]);
      },
    };
  };
  const flush = () => {
    timer = undefined;
    hear(gathered.splice(0));
  };

  const hide = (more: Partial<Hidden>) =>
    store.update((state) => {
      const { messages, senders } = state.chatHidden;
      const chatHidden = {
        messages: [...messages, ...(more.messages ?? [])],
        senders: [...new Set([...senders, ...(more.senders ?? [])])],
      };
      return { ...state, chatHidden, chatData: state.chatData.filter((item) => !isHidden(chatHidden, item)) };
    });

  const stopFollowing = watchFields(store, ['destinations', 'veroDestinationIds'], (state) => {
    const viewCount = withoutDeparted(state.viewCount, state);
    if (viewCount !== state.viewCount) patch(store, withViewers(state, viewCount, Date.now()));
  });

  const stopNotingGuests = watchFields(store, ['relays'], noteGuests);
  noteGuests();

  // Add a last sample when the broadcast ends: the viewers watched until now, even if their number did not change.
  const stopAwaitingEnd = watch(
    store,
    ({ isVero }) => isVero,
    (isVero) => {
      const state = store.getState();
      if (!isVero && state.sessionAnalytics.viewerSamples.length > 0)
        patch(store, withViewers(state, state.viewCount, Date.now()));
    },
  );

  return {
    canPost: given.canPost,
    backstage: guestRoom.backstage,
    draftFor: createDrafts(),
    room,
    /** Takes an event of the media server about the running broadcast. */
    receive: (payload: unknown) => {
      if (!hasHeard) {
        hasHeard = true;
        const names = isRecord(payload) ? Object.keys(payload).join(', ') || 'empty' : typeof payload;
        given.addLog(`[chat] Chat-Data payload detected. keys=${names}`);
      }
      gathered.push(payload);
      timer ??= setTimeout(flush, GATHER_MS);
    },
    /** Empties the chat for a new broadcast. A recovery does not call this. */
    begin: () => {
      noteGuests();
      // The last show's guests are gone. In their own production, one who has lost their line may still come back.
      if (guestRoom.productionId() !== visited) room.update(() => 'vero');
      gathered = [];
      known = new Set();
      awaited.clear();
      patch(store, noAudience());
    },
    actions: {
      sendBackstageMessage: guestRoom.actions.sendBackstageMessage,
      sendChatMessage: createSending({
        ...given,
        store,
        host: bridge.user,
        expectOwn,
      }),
      /**
       * Shows the chat in every scene, or in none. Switched off, it also leaves Vero at once, and undo does not bring it
       * back: somebody may have written an insult.
       */
      showInPicture: (isWanted: boolean) => {
        if (isWanted) return store.update(withChatInScenes);
        program.change(withoutChat);
        createAutomaticChanges({ store, changeHistory: canvas.changeHistory }).everywhere(withoutChat);
      },
      hideMessage: (item: ChatItem) => hide({ messages: [chatItemKey(item)] }),
      blockSender: (name: string) => hide({ senders: [name] }),
      /** Shows the sender's future messages. The blocked ones are gone. */
      unblockSender: (name: string) =>
        store.update(({ chatHidden, ...state }) => ({
          ...state,
          chatHidden: { ...chatHidden, senders: chatHidden.senders.filter((sender) => sender !== name) },
        })),
    },
    dispose: () => {
      clearTimeout(timer);
      forwarder.dispose();
      stopFollowing();
      stopNotingGuests();
      stopAwaitingEnd();
    },
  };
};
export type Chat = ReturnType<typeof createChat>;
export const useChat = createArea<Chat>('chat');
