/*
 * Checks connecting accounts through the browser against a fake bridge whose `connect` calls stay
 * open until the test answers them. This lets a test cancel, start another attempt or send a
 * browser event between question and answer, and then look at the store. `start` builds a new
 * store and connection each time, so the tests share no state.
 */
import { expect, test, vi } from 'vitest';
import type { PlatformConnectResult } from '../../../bridge/broadcast/platforms';
import { createStore } from '../../store';
import { createNotices, type StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { createPlatformConnection } from './platformConnection';
import { connectedAccount } from './records.fixture';

type Heard = (step: { provider: string }) => void;

const start = () => {
  const store = createStore<StudioState>(createDefaultStudioState(null));
  // The open calls, oldest first. `answer` takes from the front, so a cancelled attempt is
  // answered before the one that followed it.
  const waiting: ((answer: PlatformConnectResult) => void)[] = [];
  const connect = vi.fn(() => new Promise<PlatformConnectResult>((resolve) => waiting.push(resolve)));
  const opened = new Set<Heard>();
  const connection = createPlatformConnection({
    store,
    bridge: {
      platforms: { connect },
      auth: {
        cancelSocialLogin: async () => ({ ok: true, cancelled: true }),
        onExternalBrowserOpened: (listener) => {
          opened.add(listener);
          return () => opened.delete(listener);
        },
      },
    },
    session: () => ({ token: 'token' }),
    notices: createNotices(store),
    addLog: () => {},
    canConnect: true,
    readAccounts: async () => true,
    openTelegramLogin: () => {},
  });
  const answer = async (given: PlatformConnectResult) => {
    waiting.shift()?.(given);
    // A timer runs after the pending promise callbacks, so the connection has dealt with the
    // answer before the test reads the state.
    await new Promise((resolve) => setTimeout(resolve));
  };
  const hear = (provider: string) => {
    for (const listener of opened) listener({ provider });
  };
  return { ...connection, state: store.getState, connect, answer, hear, opened };
};
const connected: PlatformConnectResult = {
  ok: true,
  status: 'connected',
  message: '',
  accounts: [connectedAccount({ platform: 'twitch' })],
};

test('one connection runs at a time, shows its progress, and ends with its account', async () => {
  const { connectHubPlatform, connect, state, hear, answer, opened } = start();
  connectHubPlatform('twitch');
  // Refused while Twitch is pending: it only selects the pending platform again, hence one call
  // and `twitch` below.
  connectHubPlatform('youtube');
  expect(connect).toHaveBeenCalledTimes(1);
  expect(state().selectedHubPlatform).toBe('twitch');
  // An event for another provider is ignored. The next one counts, because its `platform:` prefix
  // is removed before the names are compared.
  hear('youtube');
  expect(state().platformError).toBeNull();
  hear('platform:twitch');
  expect(state()).toMatchObject({ platformLoading: false, platformConnectionPendingKey: 'twitch' });
  await answer(connected);
  expect(state()).toMatchObject({
    platformConnectionPendingKey: null,
    platformError: null,
    platformConnections: { twitch: true },
  });
  // The listener must be gone once the attempt has ended, or it would pile up with each
  // connection.
  expect(opened.size).toBe(0);
});

test('a late answer to a cancelled connection does not affect the next one', async () => {
  const { connectHubPlatform, cancelHubPlatformConnection, state, answer } = start();
  connectHubPlatform('twitch');
  cancelHubPlatformConnection();
  connectHubPlatform('kick');
  // This answers the cancelled Twitch call, so Kick stays pending and no account is added. The
  // next answer belongs to Kick.
  await answer(connected);
  expect(state()).toMatchObject({ platformConnectionPendingKey: 'kick', platformAccounts: [] });
  await answer({ ok: false, status: 'error', message: 'Refused.' });
  expect(state()).toMatchObject({
    platformConnectionPendingKey: null,
    platformError: { platform: 'kick', message: 'Refused.' },
  });
});

test('while a new account is not listed yet, the others stay', async () => {
  const { connectHubPlatform, state, answer } = start();
  connectHubPlatform('twitch');
  // `readAccounts` does nothing here, so Twitch is still not connected after the list was read,
  // and the message of the answer is shown.
  await answer({ ok: true, status: 'pending', message: 'Refresh.' });
  expect(state()).toMatchObject({ platformAccounts: [], platformError: { message: 'Refresh.' } });
});
