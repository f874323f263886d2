/*
 * Checks when a replaced Mic is heard, both while its device is opening and afterwards. Each case
 * builds a channel book over a fresh store, stubs the opening of the device, and lets `meanwhile`
 * act while the attempt is pending. The Mic starts with the error 'Disconnected', which the
 * replacement compares with the error that it finds after a failed attempt.
 */
import { expect, test } from 'vitest';
import { createStore } from '../../../store';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { createChannelBook } from '../channelBook';
import { isSilent } from '../model/solo';
import { createMicrophoneReplacement } from './microphoneReplacement';

type Channels = ReturnType<typeof createChannelBook>;

/** A channel that has lost its microphone. `meanwhile` happens while another one opens. */
const deskWith = (
  opens: boolean,
  muted = false,
  meanwhile: (channels: Channels, forgetWish: () => void) => void = () => {},
) => {
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    channels: {
      Mic: { gain: 75, muted, error: 'Disconnected' },
      Music: { gain: 75, muted: false },
      Master: { gain: 75, muted: false },
    },
  });
  const channels = createChannelBook(store);
  const heard = () => !isSilent(store.getState().channels, 'Mic');
  const heardMeanwhile: boolean[] = [];
  const { replaceMicrophone, forgetWish } = createMicrophoneReplacement({
    channels,
    // Listens before `meanwhile` runs, so the recorded value shows what `replaceMicrophone` itself
    // did ahead of the attempt.
    open: async () => {
      heardMeanwhile.push(heard());
      meanwhile(channels, forgetWish);
      return opens;
    },
  });
  return { replaceMicrophone, heard, heardMeanwhile };
};

/**
 * This error differs from 'Disconnected', so the answer quotes it. When the error is still the old
 * one, the general sentence is expected.
 */
const fail = (channels: Channels) => channels.update('Mic', { error: 'In use.' });
const mute = (_channels: Channels, forgetWish: () => void) => forgetWish();
/**
 * The replacement does unmute the Mic in this case; the solo on Music is what keeps it silent.
 */
const soloMusic = (channels: Channels) => channels.setSolo('Music');

test.each([
  { name: 'opens', opens: true, says: '', isHeard: true },
  { name: 'opens for a muted Mic', opens: true, muted: true, says: '', isHeard: false },
  { name: 'is busy', opens: false, meanwhile: fail, says: 'In use. The channel stays muted.', isHeard: false },
  { name: 'is refused silently', opens: false, says: expect.stringContaining('could not be opened'), isHeard: false },
  { name: 'opens after "Keep muted"', opens: true, meanwhile: mute, says: '', isHeard: false },
  { name: 'opens beside a solo', opens: true, meanwhile: soloMusic, says: '', isHeard: false },
])(
  'a replacement that $name is heard only when it is open and wanted',
  async ({ opens, muted, meanwhile, says, isHeard }) => {
    const { replaceMicrophone, heard, heardMeanwhile } = deskWith(opens, muted, meanwhile);
    expect(await replaceMicrophone('table')).toEqual(says);
    // `[false]` also proves that the device was opened exactly once.
    expect([heardMeanwhile, heard()]).toEqual([[false], isHeard]);
  },
);
