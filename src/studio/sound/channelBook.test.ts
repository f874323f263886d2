/*
 * Checks that a mute set before a guest's channel exists carries over to the channel that
 * reconciliation builds.
 */
import { expect, test } from 'vitest';
import { createStore } from '../../store';
import type { GuestRecord } from '../remote';
import { createDefaultStudioState } from '../studioState';
import { createChannelBook } from './channelBook';
import { reconcileGuestAudioChannels } from './guests/relayChannels';

test('a guest who was muted at the door is muted from the first moment, whatever the service has done by then', () => {
  const store = createStore(createDefaultStudioState(null));
  const name = 'guest:ben';
  // For an absent channel, setMuted keeps the mute in restingChannels, and the state passed below
  // carries it along.
  createChannelBook(store).setMuted(name, true);
  const ben = { id: 'ben', contributionId: 'ben', audioChannelName: name, sourceType: 'mobile-device' } as GuestRecord;
  expect(reconcileGuestAudioChannels([ben], store.getState()).channels[name]?.muted).toBe(true);
});
