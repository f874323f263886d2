import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import type { DestinationRecord } from '../../../../bridge/broadcast/platforms';
import { createStore, patch } from '../../../store';
import { createRuntime, StudioRuntimeProvider, type StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { readChatItems } from '../chatItem';
import { createChat, useChat } from '../createChat';
import { ChatView } from './ChatView';

// Without a browser, React reads no store.
vi.mock('react', async (load) => ({
  ...(await load<typeof import('react')>()),
  useSyncExternalStore: (_subscribe: unknown, read: () => unknown) => read(),
}));

const openChat = (fields: Partial<StudioState>) => {
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), isVero: true, ...fields });
  const runtime = createRuntime(store);
  const production = { id: 'this evening' };
  const chat = createChat({
    store,
    bridge: { user: undefined },
    canPost: true,
    session: () => ({ token: '', user: null }),
    notices: { showNoticeModal: () => {} },
    addLog: () => {},
    guestRoom: {
      productionId: () => production.id,
      backstage: createStore({ roomId: '', messages: [] }),
      actions: { sendBackstageMessage: async () => {} },
    },
    program: { change: () => {} },
    canvas: { changeHistory: () => {} },
  });
  runtime.open(useChat, chat);
  const markup = () =>
    renderToStaticMarkup(
      <StudioRuntimeProvider runtime={runtime}>
        <ChatView />
      </StudioRuntimeProvider>,
    );
  return { store, chat, production, markup, placeholder: () => /placeholder="([^"]*)"/.exec(markup())?.[1] };
};

test('when the last guest loses their line, what the host writes next still goes to the guests alone', () => {
  const ana = { id: 'ana', name: 'Ana', sourceType: 'mobile-device', contributionId: 'ana' };
  const { store, chat, production, placeholder } = openChat({ relays: [ana as StudioState['relays'][number]] });
  expect(placeholder()).toBe('Send to everyone watching…');
  chat.room.update(() => 'backstage');
  expect(placeholder()).toBe('Message your guests');
  patch(store, { relays: [] });
  expect(placeholder()).toBe('Message your guests');
  chat.begin();
  expect(placeholder()).toBe('Message your guests');
  // END VERO has ended their production, and Studio has opened the next one. Nobody would read the viewers' messages.
  production.id = 'tomorrow';
  chat.begin();
  expect(placeholder()).toBe('Send to everyone watching…');
});

test('an insult without a name can only be hidden: to block its sender would hide everybody without a name', () => {
  const chatData = readChatItems(
    [{ value: 'Idiots' }, { value: 'When do you start?' }, { value: 'Hi', name: 'Ana' }],
    0,
  );
  const { markup } = openChat({ chatData });
  const keys = [...markup().matchAll(/<button[^>]*aria-label="(Hide|Block) (\w+) locally"[^>]*>/g)];
  const usable = keys.filter(([button]) => !button.includes('disabled=""')).map(([, does, who]) => `${does} ${who}`);
  expect(usable.sort()).toEqual(['Block Ana', 'Hide Ana', 'Hide Viewer', 'Hide Viewer']);
});

test('the field does not promise to reach the viewers of a plain server, unless somebody has written here', () => {
  const hall: DestinationRecord = {
    id: 'hall',
    type: 'rtmp',
    platform: 'rtmp',
    name: 'Hall',
    enabled: true,
    status: 'Ready',
  };
  const channel: DestinationRecord = { ...hall, id: 'channel', type: 'platform', platform: 'youtube' };
  const { store, chat, placeholder } = openChat({ destinations: [hall] });
  expect(placeholder()).toBe('Write on the platform’s own page');
  patch(store, { destinations: [hall, channel] });
  expect(placeholder()).toBe('Send to everyone watching…');
  patch(store, { destinations: [hall] });
  vi.useFakeTimers();
  chat.receive({ chatData: [{ value: 'Hello from the watch page' }] });
  vi.runAllTimers();
  vi.useRealTimers();
  expect(placeholder()).toBe('Send to everyone watching…');
});
