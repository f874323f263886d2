/*
 * Runs the real chat on a sample runtime, with stubs for the services around it.
 * `createChatSample` builds the chat on the runtime's own store, fills it through `receive` as if
 * messages had arrived, and registers it under `useChat`, where the views look for it. `Sample`
 * keeps one such runtime for each mount and provides it to its children, so rooms side by side do
 * not share messages.
 */
import { type ReactNode, useState } from 'react';
import { createStore } from '../store';
import { ChatView, CommunityChat, createChat, useChat } from '../studio/chat';
import { StudioRuntimeProvider, type StudioState } from '../studio/runtime';
import { SurfaceFloat } from '../studio/workspace/surfaces/SurfaceFloat';
import { Panel } from '../ui';
import { createSampleRuntime } from './sampleStudio';

const nothing = () => {};

/** Difficult messages: emoji, right-to-left text, long words, HTML, and names that change the direction of the text. */
const SAID = [
  { name: 'Jonas Wirth', platform: 'youtube', value: 'That last chord. Goosebumps over here in Bergen. 🔥' },
  { name: 'mira_k', platform: 'twitch', value: 'is the piano live or a track?' },
  { isCommentByStreamer: true, name: 'Tomas Reyne', value: 'All live, two microphones on the piano.' },
  { name: 'ليلى', platform: 'facebook', value: 'مرحبا من القاهرة! (3 أصدقاء)' },
  { name: 'Sofia Almeida', platform: 'facebook', value: '', type: 'gift', paidStars: 50 },
  { name: 'Ji-woo', platform: 'tiktok', value: 'For the band 👨‍👩‍👧‍👦 ❤️', type: 'gift', paidStars: 5 },
  { name: 'delta_nine', platform: 'kick', value: '❤️', type: 'reaction' },
  { name: '\u202enoitpircsbus eerf', platform: 'twitch', value: '<img src=x onerror=alert(1)>' },
  { name: 'W'.repeat(80), platform: 'youtube', value: 'a'.repeat(180) },
  { name: 'Henrik Aas', platform: 'linkedin', value: 'Second song was my favourite so far.' },
];
/**
 * Gives the chat one guest in the program. It is the default for each sample, and a state that has
 * its own `relays` replaces it because that state is spread later.
 */
const relays: StudioState['relays'] = [
  {
    id: 'ana',
    name: 'Ana',
    sourceType: 'mobile-device',
    contributionId: 'c1',
    status: 'receiving',
    stage: 'program',
  },
];
const BACKSTAGE = [
  { id: '1', body: 'Two minutes. Is your light on?', sender: { name: 'Tomas Reyne', role: 'owner' as const } },
  { id: '2', body: 'Yes, and the cat is out of the room.', sender: { name: 'Ana', role: 'contributor' as const } },
];

/**
 * The callback receives the store as well as `standIn`, because the chat has to read and write the
 * same store that the views read.
 */
const createChatSample = (state: Partial<StudioState>) =>
  createSampleRuntime({ relays, ...state }, (standIn, store) => {
    // Posting is allowed, but the bridge answers `ok: false`, so sending a message leads to the
    // failure path with a text to show.
    const chat = createChat({
      store,
      bridge: { user: { postComment: async () => ({ ok: false, message: 'The service does not answer.' }) } },
      canPost: true,
      session: () => ({ token: '', user: null }),
      notices: { showNoticeModal: nothing },
      addLog: nothing,
      guestRoom: {
        // The room id is empty while the backstage store already holds its two messages, so they
        // come from this store and not from a request.
        productionId: () => '',
        backstage: createStore({ roomId: 'production', messages: BACKSTAGE }),
        actions: { sendBackstageMessage: async () => {} },
      },
      program: { change: nothing },
      canvas: { changeHistory: nothing },
    });
    // Only a studio on Vero receives messages; the sample with an empty state leaves this step
    // out.
    if (store.getState().isVero) {
      // A fixed local time keeps the sample the same on each run. Months count from 0, so 1 is
      // February.
      const timestamp = new Date(2026, 1, 7, 20, 55).getTime();
      // The first entry is the newest and each later one is 20 seconds older: index 0 is at
      // 20:55:00 and index 9 at 20:52:00.
      chat.receive({ chatData: SAID.map((item, index) => ({ ...item, timestamp: timestamp - index * 20_000 })) });
    }
    standIn(useChat, chat);
  });

const LIVE: Partial<StudioState> = { isVero: true, veroStreamId: 'sample', chatSocketStatus: 'connected' };

const Sample = ({ state, children }: { state: Partial<StudioState>; children: ReactNode }) => {
  // The initialiser runs once for each mount, so messages and drafts survive renders. A later
  // change of the `state` prop has no effect; the `key` in `Rooms` gives each state its own mount.
  const [runtime] = useState(() => createChatSample(state));
  return <StudioRuntimeProvider runtime={runtime}>{children}</StudioRuntimeProvider>;
};

export const Rooms = () => (
  <main className="panels">
    {[LIVE, {}].map((state) => (
      <Sample key={String(state.isVero)} state={state}>
        <Panel className="panel--chat" label="Chat">
          <ChatView />
        </Panel>
      </Sample>
    ))}
    <Sample state={LIVE}>
      <Panel className="panel--chat" label="Guest room">
        <ChatView lockedRoom="backstage" />
      </Panel>
    </Sample>
  </main>
);

export const Community = () => (
  <Sample state={LIVE}>
    <SurfaceFloat title="Community chat" onClose={nothing}>
      <CommunityChat />
    </SurfaceFloat>
  </Sample>
);
