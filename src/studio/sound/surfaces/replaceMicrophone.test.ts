/*
 * Checks that `replaceMicrophone` keeps the channel muted while a device opens, and unmutes it
 * only on success. `deskWith` builds a store with a disconnected microphone and actions that
 * succeed or fail as told; the table then compares the returned sentence and the mute state during
 * and after the attempt.
 */
import { expect, test } from 'vitest';
import { createStore } from '../../../store';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { replaceMicrophone } from './replaceMicrophone';

/** A channel whose microphone has gone. `failure` is what opening another one says. */
const deskWith = (opens: boolean, failure?: string) => {
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    channels: { Mic: { gain: 75, muted: false, error: 'Disconnected' } },
  });
  const updateChannel = (name: string, fields: object) =>
    store.update((state) => {
      const channel = { gain: 75, muted: false, ...state.channels[name], ...fields };
      return { ...state, channels: { ...state.channels, [name]: channel } };
    });
  const heard = () => !store.getState().channels.Mic?.muted;
  const heardMeanwhile: boolean[] = [];
  const setSelectedMicrophoneId = async () => {
    // Sampled at the moment of opening. The expected `[false]` thus proves both that muting came
    // first and that one attempt was made.
    heardMeanwhile.push(heard());
    // A new error text replaces 'Disconnected', so the sentence quotes it. Without one the old
    // text remains, and the general refusal is expected.
    if (failure) updateChannel('Mic', { error: failure });
    return opens;
  };
  return {
    store,
    actions: { updateChannel, setSelectedMicrophoneId },
    heard,
    heardMeanwhile,
  };
};

test.each([
  { name: 'opens', opens: true, says: '', isHeard: true },
  { name: 'is busy', opens: false, failure: 'In use.', says: 'In use. The channel stays muted.', isHeard: false },
  { name: 'is refused silently', opens: false, says: expect.stringContaining('could not be opened'), isHeard: false },
])('a replacement that $name is heard only when it is open', async ({ opens, failure, says, isHeard }) => {
  const { store, actions, heard, heardMeanwhile } = deskWith(opens, failure);
  expect(await replaceMicrophone(store, actions, 'table')).toEqual(says);
  expect([heardMeanwhile, heard()]).toEqual([[false], isHeard]);
});
