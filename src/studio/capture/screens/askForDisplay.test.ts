import { expect, test } from 'vitest';
import { createDefaultStudioState } from '../../studioState';
import { askForDisplay } from './askForDisplay';

test.each([
  ['studio', 'window', 1],
  ['varbinar', 'window', 0],
  ['varbinar', 'monitor', 0],
  ['varbinar', 'browser', 1],
] as const)(
  'in the system "%s" a browser brings the sound of a "%s" along: %i track',
  async (system, surface, kept) => {
    const picture = { getSettings: () => ({ displaySurface: surface }) };
    const sounds = new Set([{ stop: () => {} }]);
    const shared = {
      getVideoTracks: () => [picture],
      getAudioTracks: () => [...sounds],
      removeTrack: (track: { stop: () => void }) => sounds.delete(track),
    };
    const mediaDevices = { getDisplayMedia: async () => shared } as unknown as MediaDevices;
    const store = { getState: () => ({ ...createDefaultStudioState(null), system }) };
    const stream = await askForDisplay(mediaDevices, { store, addLog: () => {} }, { video: true, audio: true });
    expect(stream.getAudioTracks().length).toBe(kept);
  },
);
