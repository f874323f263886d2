/*
 * Tests how the bridge objects and the queue of invite codes behave towards a page, with a
 * transport that only records. Messages to the host end up in `sent`, and `push` plays the part of
 * the host by calling the listener of a channel. Where the code reaches for `window`, a small stub
 * replaces it, holding just what that path touches.
 */
import { expect, test, vi } from 'vitest';
import { mainWindowBridge, type VarNeloBridge } from '../../bridge/mainWindow';
import type { PageTransport } from '../../shell/index';
import { offerNamespace } from './bridgeObject';
import { createJoinLinkQueue, keptByWindow } from './joinLinks';
import { install } from './mainWindow';

const transportWith = () => {
  const sent: unknown[][] = [];
  // Holds one listener per channel, so a second `listen` on the same channel replaces the first.
  const listeners = new Map<string, (payload: unknown) => void>();
  const transport: PageTransport = {
    call: async (...given) => sent.push(given),
    send: (...given) => sent.push(given),
    listen: (channel, listener) => {
      listeners.set(channel, listener);
      return () => listeners.delete(channel);
    },
  };
  return { sent, transport, push: (channel: string, payload?: unknown) => listeners.get(channel)?.(payload) };
};
type Methods = Record<string, (...given: unknown[]) => unknown>;

test('a page gets only members with a handler, and no empty namespaces', () => {
  const { transport } = transportWith();
  const served = new Set(['app:version']);
  const app = offerNamespace(transport, mainWindowBridge.app, served);
  // `app:version` is the one served channel. The two events come along without being in `served`,
  // because one member that is not an event is there.
  expect(Object.keys(app ?? {})).toEqual(['version', 'onCloseRequest', 'onMirroredScreens']);
  expect(offerNamespace(transport, mainWindowBridge.projects, served)).toBeUndefined();
});

test.each([true, false])('a page may offer invites where the service takes guests: %s', (hasGuests) => {
  vi.stubGlobal('window', {});
  const { transport } = transportWith();
  // With `devToolsAllowed` true, `install` adds no key listener, which the empty `window` stub
  // could not take. No channels are served, but `runtime` is offered regardless.
  const rest = { channels: [], environment: 'local', localMediaPath: '/', devToolsAllowed: true, platform: 'linux' };
  install(transport, { ...rest, hasGuests });
  const { varnelo } = window as unknown as { varnelo: VarNeloBridge };
  vi.unstubAllGlobals();
  expect(varnelo.runtime?.capabilities).toMatchObject({ remoteContributionInvites: hasGuests, imageImport: true });
});

test('positional arguments, acknowledged messages and unusual payloads are sent as declared', async () => {
  const { sent, transport, push } = transportWith();
  // Claims to contain each channel it is asked about, so that the namespaces are offered whole.
  const everything = { has: () => true } as unknown as ReadonlySet<string>;
  const devices = offerNamespace(transport, mainWindowBridge.devices, everything) as Methods;
  const updates = offerNamespace(transport, mainWindowBridge.updates, everything) as Methods;
  const dawAudio = offerNamespace(transport, mainWindowBridge.dawAudio, everything) as Methods;
  devices.cameraUsers?.();
  devices.microphoneUsers?.();
  await expect(updates.reportSessionState?.()).resolves.toEqual({ ok: true });
  // Both device methods share one channel and differ only in the payload. The session state was
  // reported without arguments, so its declared shape filled in the three false flags.
  expect(sent).toEqual([
    ['devices:microphone-users', 'webcam'],
    ['devices:microphone-users', undefined],
    ['update:session-state', { isVero: false, isStartingVero: false, isRecording: false }],
  ]);
  const heard = vi.fn();
  dawAudio.onInstances?.(heard);
  // The declared reader turns a payload that is not a list into an empty list, so the listener
  // still gets an array.
  push('daw-audio:instances', 'no list');
  expect(heard).toHaveBeenCalledWith([]);
});

test('only the newest invite code waits for the first listener, even across a reload', async () => {
  const items: Record<string, string> = {};
  const sessionStorage = {
    getItem: (key: string) => items[key] ?? null,
    setItem: (key: string, value: string) => Object.assign(items, { [key]: value }),
  };
  vi.stubGlobal('window', { sessionStorage });
  const before = createJoinLinkQueue(keptByWindow);
  const first = vi.fn();
  const second = vi.fn();
  // Nobody listens yet, so each code goes to storage: `OLD` is overwritten by the trimmed
  // `ABC123`, and the blank one is dropped without erasing it.
  before.deliver('OLD');
  before.deliver(' ABC123 ');
  before.deliver('  ');
  // A new queue over the same storage acts as the page after a reload.
  const queue = createJoinLinkQueue(keptByWindow);
  const stop = queue.subscribe(first);
  queue.subscribe(second);
  expect(first).not.toHaveBeenCalled();
  // The stored code is delivered in a microtask, so one turn has to pass. The second listener gets
  // nothing, as the first subscription has already emptied the storage.
  await Promise.resolve();
  expect(first.mock.calls).toEqual([['ABC123']]);
  expect(second).not.toHaveBeenCalled();
  stop();
  queue.deliver('NEXT');
  expect([first.mock.calls.length, second.mock.calls]).toEqual([1, [['NEXT']]]);
  expect(queue.subscribe(7)).toBeTypeOf('function');
});
