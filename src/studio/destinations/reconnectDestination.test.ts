/*
 * Runs a reconnection against a real store and a bridge that records each request and then refuses
 * it. The requests show what would reach the service, so the test can tell a call that was never
 * made from one that was made with the wrong destinations.
 */
import { expect, test } from 'vitest';
import type { DestinationSyncRequest } from '../../../bridge/stream';
import { createStore } from '../../store';
import { createDefaultStudioState, type StudioState } from '../runtime';
import { createIsolatedReconnect } from './reconnectDestination';
import { rtmpDestination } from './testRecords';

test('trying a lost destination again starts and ends nothing that the operator has changed meanwhile', async () => {
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    isVero: true,
    veroStreamId: 'stream',
    veroDestinationIds: ['lost', 'deselected'],
    destinations: ['lost', 'deselected', 'for-later'].map((id) =>
      rtmpDestination({ id, enabled: id !== 'deselected' }),
    ),
  });
  const asked: DestinationSyncRequest[] = [];
  const updateDestinations = async (request: DestinationSyncRequest) => {
    asked.push(request);
    return { ok: false as const, message: 'No.' };
  };
  const bridge = { stream: { updateDestinations } };
  const reconnect = createIsolatedReconnect({ store, bridge, token: () => 'token', addLog: () => {} });
  // `for-later` is enabled but not among the broadcast's ids, so this returns before the bridge is
  // called. The expected list therefore holds one request, the one for `lost`.
  await reconnect('for-later');
  await reconnect('lost');
  // `deselected` is still in the running broadcast, so it is sent with `enabled: true`; leaving it
  // out could end it. Only `lost` counts as added.
  expect(asked).toMatchObject([
    { destinations: [{ id: 'lost' }, { id: 'deselected', enabled: true }], addedDestinations: [{ id: 'lost' }] },
  ]);
});
