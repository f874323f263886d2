/*
 * Checks that the host hears of its priority only when it changes.
 */
import { expect, test } from 'vitest';
import { createStore, patch } from '../../store';
import { createDefaultStudioState } from '../studioState';
import { tellHostOfBroadcast } from './hostPresence';

test('the host has a higher priority while a broadcast or a guest gets the show', () => {
  const store = createStore(createDefaultStudioState(null));
  const told: boolean[] = [];
  const presence = tellHostOfBroadcast({
    store,
    app: { setBroadcastPriority: async (isActive) => ({ ok: told.push(isActive) > 0 }) as { ok: true } },
    hasReceivingGuests: ({ streamTitle }) => streamTitle === 'with guests',
  });
  patch(store, { streamTitle: 'with guests' });
  patch(store, { isStartingVero: true });
  // The starting broadcast still holds the priority, so losing the guests tells the host nothing.
  patch(store, { streamTitle: '' });
  expect(told).toEqual([true]);
  patch(store, { isStartingVero: false });
  patch(store, { streamTitle: 'with guests' });
  // Guests still get the show here, so the last `false` comes from `dispose` itself.
  presence.dispose();
  expect(told).toEqual([true, false, true, false]);
});
