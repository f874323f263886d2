/*
 * Joins the real stores of the mixer and the guest groups and checks that an exception set in one
 * shows in the other. followGuestGroups is the only link between them, so it must run before the
 * first expectation.
 */
import { expect, test } from 'vitest';
import { createStore } from '../../../store';
import { emptyComposition } from '../../composition';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { guestBusId, MASTER_BUS } from '../model/routing';
import { followGuestGroups } from './groupRouting';
import { createGuestGroupStore } from './guestGroupStore';
import { reconcileGuestAudioChannels } from './relayChannels';
import { voicesOffAir } from './voicesOffAir';

test('a guest of a group off the broadcast is heard if the operator has let their voice through', () => {
  const relays = [{ id: 'ada', sourceType: 'mobile-device', contributionId: 'c1', guestName: 'Ada' }];
  const start = { ...createDefaultStudioState(null), relays } as StudioState;
  // The channel "Ada Audio" comes from the relay here, so the groups find a voice to route.
  const store = createStore<StudioState>({ ...start, ...reconcileGuestAudioChannels(start.relays, start) });
  const groups = createGuestGroupStore({ getItem: () => null, setItem: () => {} } as unknown as Storage);
  const onAir = createStore({ composition: emptyComposition(start) });
  followGuestGroups({ store, groups, onAir, hideGuest: () => {}, userId: 'me', hasBegun: false });
  const bus = guestBusId('c1');
  expect(voicesOffAir(store.getState(), bus)).toEqual(['Ada Audio']);
  // The exception is kept under the channel's name, and whoHears puts it before the rule of the
  // group.
  groups.setException('Ada Audio', MASTER_BUS, true);
  expect(voicesOffAir(store.getState(), bus)).toEqual([]);
});
