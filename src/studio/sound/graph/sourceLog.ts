/*
 * Compares the inputs with those of the call before and logs what has changed. The last map is
 * kept between calls, so the first call reports every input as added. Each change must arrive as a
 * new map, as `createSoundInputs` provides: one that was altered in place would be compared with
 * itself and log nothing.
 */
import { type ChannelMap, typeOfChannel } from '../channels';
import type { SoundInput } from './soundInputs';

export const shortId = (id = ''): string => id.slice(0, 12);

type Inputs = ReadonlyMap<string, SoundInput>;

/** Empty if the system was to choose the device. */
const requestedDeviceOf = (track: MediaStreamTrack | undefined): string => {
  // `Object(undefined)` is an empty object, so a missing track or constraint gives an empty
  // string, as does a constraint without `exact`.
  const { exact = '' }: { exact?: string } = Object(track?.getConstraints().deviceId);
  return exact;
};

/** Logs each input that is added, removed or replaced. An unplugged device has `state=ended`. */
export const createSourceLog = (addLog: (line: string) => void) => {
  let known: Inputs = new Map();

  return (inputs: Inputs, channels: ChannelMap): void => {
    const before = known;
    known = inputs;
    const tell = (action: 'added' | 'removed', channelId: string, { id, track }: SoundInput) => {
      const state = action === 'added' ? 'active' : track?.readyState === 'ended' ? 'ended' : 'removed';
      const name = track?.label || channelId;
      const requested = requestedDeviceOf(track);
      const actual = track?.getSettings().deviceId ?? '';
      // Without a requested device, whatever was captured counts as a match.
      const isRequested = !requested || requested === actual;
      addLog(
        `[audio-source] action=${action} channelType=${typeOfChannel(channelId, channels[channelId])} name="${name}" ` +
          `channelId=${channelId} sourceId=${shortId(channels[channelId]?.sourceId)} requestedDeviceId=${shortId(requested)} ` +
          `actualDeviceId=${shortId(actual)} requestedDeviceMatch=${isRequested} trackId=${shortId(id)} state=${state}`,
      );
      if (action === 'added' && !isRequested)
        addLog(
          `[audio-source] WARNING requested device ${shortId(requested)} but captured ${shortId(actual)} for channel "${name}".`,
        );
    };
    // Inputs are compared by identity, so a replaced one is logged as removed and then as added.
    for (const [name, input] of before) if (inputs.get(name) !== input) tell('removed', name, input);
    for (const [name, input] of inputs) if (before.get(name) !== input) tell('added', name, input);
  };
};
