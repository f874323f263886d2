/*
 * Draws the chat panel as two rooms, the chat with viewers and the private guest room, behind tabs
 * unless a caller locks the room. `ChatView` makes a draft for each room and hands the right one
 * to the room on show. The room components turn the state of the broadcast into a status line,
 * placeholders and the right to write, and pass them on to a feed and a `ComposeLine`. Unread
 * counts come from comparing each chat with a mark that is taken when the operator switches rooms.
 */
import { useCallback, useRef, useState } from 'react';
import { desktopOnlyReason } from '../../../config/studioRuntime';
import { useStore } from '../../../store';
import { Badge, Lamp, Tabs } from '../../../ui';
import { isWebinarOpen } from '../../remote';
import { isBroadcasting, isInAnothersShow, type StudioState, useStudio, useStudioStore } from '../../runtime';
import { useChat } from '../createChat';
import { hasContributors } from '../guestRoom';
import type { Sent } from '../sending';
import { ComposeLine } from './ComposeLine';
import { GuestFeed } from './GuestFeed';
import { type Draft, useDraft } from './useDraft';
import { VeroFeed } from './VeroFeed';

/**
 * `VeroRoom` passes the result of `isBroadcasting` here, not the state's own `isVero`. While it is
 * false the socket does not count: even a connected one gives 'Chat becomes active when live'.
 */
const statusOf = (isVero: boolean, isConnected: boolean): string => {
  if (!isVero) return 'Chat becomes active when live';
  return isConnected ? 'Vero chat connected' : 'Connecting chat';
};

/**
 * A server only takes a stream: no messages come back, and none get there. The service's watch page has its own chat, so
 * whoever has written there reads the answer.
 */
const hasNoReaders = ({ destinations, sessionAnalytics }: StudioState): boolean => {
  const chosen = destinations.filter(({ enabled }) => enabled);
  // `every` is true for an empty list, so without the length check a Studio with no enabled
  // destination would count as one with servers only. One enabled destination of another type
  // makes this false.
  const hasOnlyServers = chosen.length > 0 && chosen.every(({ type }) => type === 'rtmp');
  // One counted message is enough to bring the ordinary texts back, whatever the destinations are.
  return hasOnlyServers && sessionAnalytics.chatMessagesTotal === 0;
};

/**
 * Without a remote production the chain gives undefined, which is not `false`, so the answer is
 * no. With `!` in place of the comparison, undefined would pass, and reading `status` would throw.
 */
const isOnAirElsewhere = ({ remoteProduction }: StudioState): boolean =>
  remoteProduction?.isLeading === false && remoteProduction.status === 'vero';

const VeroRoom = ({ draft }: { draft: Draft }) => {
  const { canPost } = useChat();
  const field = useRef<HTMLInputElement>(null);
  // `useDraft` returns a new object on each render. Taking `address` out lets `reply` depend on
  // that function alone and not on the text being typed.
  const { address } = draft;
  // Must stay the same function between renders, because the rows of `VeroFeed` are memoised and
  // would all be drawn again with each letter in the draft.
  const reply = useCallback(
    (name: string) => {
      address(name);
      field.current?.focus();
    },
    [address],
  );
  const isUnheard = useStudio(hasNoReaders);
  const isVero = useStudio((state) => state.isVero);
  const isRunning = useStudio(isBroadcasting);
  const isConnected = useStudio((state) => state.chatSocketStatus === 'connected');
  const isElsewhere = useStudio(isOnAirElsewhere);
  const beforeShow = isElsewhere ? 'Chat runs in the Studio that is on air.' : 'Start a broadcast to chat';
  const onAir = isUnheard ? 'Write on the platform’s own page' : 'Send to everyone watching…';
  // On air the destinations decide the text; otherwise it depends on whether another Studio is on
  // air. Both give way to the desktop-only reason when `canPost` is false.
  const placeholder = isVero ? onAir : beforeShow;
  return (
    <>
      <p className="chat-view__status note" role="status">
        <Lamp isOn={isConnected} />
        {statusOf(isRunning, isConnected)}
      </p>
      <VeroFeed
        emptyText={
          isUnheard
            ? 'Read the messages on the platform’s own page. Mute the stream there.'
            : 'Messages from active destinations will appear here.'
        }
        canReply={canPost && isVero}
        onReply={reply}
      />
      <ComposeLine
        label="Chat message"
        sendLabel="Send message"
        placeholder={canPost ? placeholder : desktopOnlyReason('Chat posting')}
        canWrite={canPost && isVero}
        draft={draft}
        field={field}
      />
    </>
  );
};

/** The texts of the guest room: with the operator's own guests, in a webinar, or as a guest in another show. */
const BACKSTAGE = {
  own: {
    readers: 'you and your guests',
    sendLabel: 'Send to guests',
    placeholder: 'Message your guests',
  },
  // In a meeting, everybody is on stage, but only those whom the host has brought there read this.
  webinar: {
    readers: 'you, guests with their own link, and people you brought on stage yourself',
    sendLabel: 'Send backstage',
    placeholder: 'Message backstage',
  },
  another: {
    readers: 'the host and their guests',
    sendLabel: 'Send to the host',
    placeholder: 'Message the host',
  },
};

/**
 * The order matters: a guest in another show gets 'another' even if a webinar is open as well. The
 * result is a key of `BACKSTAGE`.
 */
const placeOf = (state: StudioState): keyof typeof BACKSTAGE => {
  if (isInAnothersShow(state)) return 'another';
  return isWebinarOpen(state) ? 'webinar' : 'own';
};

const BackstageRoom = ({ draft }: { draft: Draft }) => {
  const messages = useStore(useChat().backstage, (room) => room.messages);
  // `readers` goes to the status line and the feed. All other fields are spread onto
  // `ComposeLine`, so a field added to `BACKSTAGE` arrives there as a prop.
  const { readers, ...words } = BACKSTAGE[useStudio(placeOf)];
  return (
    <>
      <p className="chat-view__status note">
        <Lamp isOn />
        Private to {readers}
      </p>
      <GuestFeed messages={messages} readers={readers} />
      <ComposeLine label="Backstage message" {...words} canWrite draft={draft} />
    </>
  );
};

/** The number of unread messages. `arrivals` starts at 0 again with each broadcast. */
const cameSince = (arrivals: number, left: number): number => (arrivals < left ? arrivals : arrivals - left);

/** The chat with the viewers and the one with the guests, as two tabs. With `lockedRoom` there are no tabs. */
export const ChatView = ({ lockedRoom }: { lockedRoom?: 'backstage' }) => {
  const store = useStudioStore();
  const { actions, backstage, room: chosen } = useChat();
  const veroDraft = useDraft('viewers', actions.sendChatMessage);
  const roomId = useStore(backstage, (state) => state.roomId);
  // The room's id is part of the key, so another guest room asks for another draft.
  // `sendBackstageMessage` reports failure by throwing, while a draft expects a `Sent`, so this
  // wrapper translates between the two.
  const backstageDraft = useDraft(`backstage ${roomId}`, async (text): Promise<Sent> => {
    try {
      await actions.sendBackstageMessage(text);
      return { ok: true };
    } catch (failure) {
      // Anything can be thrown in JavaScript, so a value that is no `Error` is turned into text
      // instead of being read for a `message`.
      return { ok: false, message: failure instanceof Error ? failure.message : String(failure) };
    }
  });

  const chosenRoom = useStore(chosen, (now) => now);
  // A locked room wins over the operator's choice, which is still read above because hooks must
  // run in the same order on each render.
  const room = lockedRoom ?? chosenRoom;
  // Reads both stores at the moment of the call and does not subscribe to them.
  const newest = () => ({
    arrivals: store.getState().chatArrivals,
    messageId: backstage.getState().messages.at(-1)?.id ?? '',
  });
  // Passed as a function, so the mark is taken on the first render and not on later ones. What
  // came before the panel opened does not count as unread.
  const [left, setLeft] = useState(newest);
  // Marks both chats with each switch, so the room being left starts to count from 0.
  const enter = (next: typeof room) => {
    setLeft(newest());
    chosen.update(() => next);
  };
  // The hook stands first so that `&&` cannot skip it. The tab stays usable while the guest room
  // is open, even after the last guest has gone.
  const isClosed = !useStudio(hasContributors) && room !== 'backstage';

  // The room on show counts 0. For viewers, a mark of 40 and a counter of 47 give 7; after a new
  // broadcast a counter of 3 is below the mark, so all 3 count. For guests, five messages with the
  // marked one at index 2 give 5 - 1 - 2 = 2. If the marked message is not found, the index is -1
  // and all five count.
  const missed = {
    vero: useStudio((state) => (room === 'vero' ? 0 : cameSince(state.chatArrivals, left.arrivals))),
    backstage: useStore(backstage, ({ messages }) =>
      room === 'backstage' ? 0 : messages.length - 1 - messages.findLastIndex(({ id }) => id === left.messageId),
    ),
  };
  // The comparison gives `false` for 0, which React does not draw. A bare `count &&` would print
  // the 0.
  const badgeOf = (count: number) => count > 0 && <Badge label={`${count} unread`}>{count}</Badge>;

  return (
    <div className="chat-view">
      {!lockedRoom && (
        <Tabs
          className="chat-view__rooms"
          label="Chat room"
          tabs={[
            { id: 'vero', label: 'Vero chat', badge: badgeOf(missed.vero) },
            {
              id: 'backstage',
              label: 'Guest room',
              badge: badgeOf(missed.backstage),
              isDisabled: isClosed,
              ...(isClosed && { hint: 'The guest room opens when somebody joins, or comes on stage in a webinar' }),
            },
          ]}
          selected={room}
          onSelect={enter}
        />
      )}
      {room === 'vero' ? <VeroRoom draft={veroDraft} /> : <BackstageRoom draft={backstageDraft} />}
    </div>
  );
};
