import { MICROPHONE_CHANNEL, mayCarryVoices } from '../channels';
import type { Hearing } from '../guests/whoHears';
import { whyUnheard } from './whyUnheard';

/**
 * Whether viewers hear anything of the room, through any microphone, input or DAW. `hasMicrophone`: the device of the Mic
 * channel is open. The channel itself does not tell.
 */
export const isRoomHeard = (channels: Hearing['channels'], hasMicrophone: boolean): boolean =>
  Object.entries(channels).some(
    ([name, channel]) =>
      mayCarryVoices(name, channel) &&
      (name === MICROPHONE_CHANNEL ? hasMicrophone : channel.connected !== false) &&
      !channel.error &&
      !whyUnheard(channels, name),
  );
