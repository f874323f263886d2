/*
 * Checks that an unplugged output stays selected while a film plays, and is replaced once the film
 * has gone.
 */
import { expect, test, vi } from 'vitest';
import { createStore, patch } from '../../../store';
import { createDefaultStudioState } from '../../studioState';
import { createDevices } from './createDevices';

const output = (label: string) => ({ kind: 'audiooutput', deviceId: label, groupId: label, label });

test('a film waits for unplugged headphones, and the next one plays on the output that is left', async () => {
  let plugged = [output('Headphones'), output('Loudspeakers')];
  // The listeners do nothing, so scans start only at creation, by a direct call or when the use of
  // the output ends.
  const mediaDevices = { enumerateDevices: async () => plugged, addEventListener: () => {} };
  const permissions = { query: async () => ({ addEventListener: () => {} }) };
  const store = createStore(createDefaultStudioState(null));
  const navigator = { mediaDevices, permissions } as unknown as Navigator;
  const { refreshDevices, dispose } = createDevices({ store, navigator, host: undefined, addLog: () => {} });
  const { channels } = store.getState();
  const chosen = () => store.getState().selectedSpeakerId;
  await refreshDevices();

  patch(store, { channels: { ...channels, film: { gain: 75, muted: false, type: 'media-audio' } } });
  plugged = [output('Loudspeakers')];
  await refreshDevices();
  expect(chosen()).toBe('Headphones');
  patch(store, { channels });
  // The removal of the film's channel starts a scan that nobody awaits, so the new choice arrives
  // a little later.
  await vi.waitFor(() => expect(chosen()).toBe('Loudspeakers'));
  dispose();
});
