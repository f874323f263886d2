/*
 * Runs `publishReturnPicture` against a mocked `publishWhip` whose answer the test holds back, so
 * that a take can fall between the request and the connection. The fake renderer and sender record
 * which bus was drawn and which track was sent.
 */
import { expect, test, vi } from 'vitest';
import { createStore, patch } from '../../../store';
import { emptyComposition } from '../../composition';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { publishReturnPicture } from './returnPicture';

/**
 * Vitest moves `vi.mock` above the imports, so the mock function must be hoisted too.
 */
const { publishWhip } = vi.hoisted(() => ({ publishWhip: vi.fn() }));
vi.mock('../../webrtc', async (original) => ({ ...(await original<object>()), publishWhip }));

test('guests see a TAKE that happens while their picture is still connecting', async () => {
  vi.stubGlobal('MediaStream', Array);
  const store = createStore<StudioState>(createDefaultStudioState(null));
  const buses: string[] = [];
  const sent: unknown[] = [];
  const sender = { track: { kind: 'video' }, replaceTrack: async (track: unknown) => void sent.push(track) };
  let answer = () => {};
  publishWhip.mockReturnValue(
    new Promise((resolve) => {
      answer = () => resolve({ peer: { getSenders: () => [sender] }, getStats: async () => new Map(), stop: () => {} });
    }),
  );
  const ending = new AbortController();
  const published = publishReturnPicture(
    {
      store,
      report: () => {},
      addLog: () => {},
      sound: { tapMaster: vi.fn() },
      program: {
        onAir: createStore({ composition: emptyComposition(store.getState()) }) as never,
        createReturnRenderer: ({ bus }) => {
          // The bus name doubles as the track, so `sent` shows which bus reached the sender.
          buses.push(bus);
          return { track: bus, stop: () => {}, onTrackReplaced: () => {}, recordSent: () => {} } as never;
        },
      },
    },
    { url: 'https://media.test', authorization: { scheme: 'Bearer', token: 't' }, iceServers: [] },
    { signal: ending.signal, lost: () => {} },
  );
  // Must come before `answer()`: the connection is still pending here.
  patch(store, { programTakeEpoch: 1 });
  answer();
  await published;
  // The preview renderer came first, and the take replaced its track with the program's on the
  // sender.
  expect([buses, sent]).toEqual([['preview', 'program'], ['program']]);
  ending.abort();
  vi.unstubAllGlobals();
});
