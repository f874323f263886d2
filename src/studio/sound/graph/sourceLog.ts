import { type ChannelMap, typeOfChannel } from '../channels';
import type { SoundInput } from './soundInputs';

const SHORT = 12;

type Inputs = ReadonlyMap<string, SoundInput>;

/** Tells which sound has come, gone or taken another's place. A device that was pulled is named with it. */
export const createSourceLog = (addLog: (line: string) => void) => {
  let known: Inputs = new Map();

  return (inputs: Inputs, channels: ChannelMap): void => {
    const before = known;
    known = inputs;
    const tell = (action: 'added' | 'removed', name: string, { id, track }: SoundInput) => {
      const state = action === 'added' ? 'active' : track?.readyState === 'ended' ? 'ended' : 'removed';
      const device = track?.getSettings().deviceId?.slice(0, SHORT) ?? '';
      addLog(
        `[audio-source] action=${action} channelType=${typeOfChannel(name, channels[name])} name="${track?.label || name}" ` +
          `channelId=${name} actualDeviceId=${device} trackId=${id.slice(0, SHORT)} state=${state}`,
      );
    };
    for (const [name, input] of before) if (inputs.get(name) !== input) tell('removed', name, input);
    for (const [name, input] of inputs) if (before.get(name) !== input) tell('added', name, input);
  };
};
