/*
 * Checks which sound is left after `askForDisplay` in each system, using a fake `MediaDevices`
 * that returns one sound track whatever is asked.
 */
import { expect, test, vi } from 'vitest';
import { createDefaultStudioState } from '../../studioState';
import { askForDisplay } from './askForDisplay';

test.each([
  ['studio', 'window', 1, 'window'],
  ['varbinar', 'window', 0, 'exclude'],
  ['varbinar', 'monitor', 0, 'exclude'],
  ['varbinar', 'browser', 1, 'exclude'],
] as const)(
  'in the system "%s" a browser brings the sound of a "%s" along: %i track',
  async (system, surface, kept, windowAudio) => {
    const picture = { getSettings: () => ({ displaySurface: surface }) };
    // A set, so that `removeTrack` has a lasting effect that the final count can see.
    const sounds = new Set([{ stop: () => {} }]);
    const shared = {
      getVideoTracks: () => [picture],
      getAudioTracks: () => [...sounds],
      removeTrack: (track: { stop: () => void }) => sounds.delete(track),
    };
    // Ignores its options, as an older browser would. In a webinar the count for a window
    // therefore falls from 1 to 0 only if the track is removed afterwards.
    const getDisplayMedia = vi.fn(async () => shared);
    const mediaDevices = { getDisplayMedia } as unknown as MediaDevices;
    const store = { getState: () => ({ ...createDefaultStudioState(null), system }) };
    const stream = await askForDisplay(mediaDevices, { store, addLog: () => {} }, { video: true, audio: true });
    expect(stream.getAudioTracks().length).toBe(kept);
    expect(getDisplayMedia).toHaveBeenCalledWith(expect.objectContaining({ windowAudio }));
  },
);
