import type { GuestRelay } from '../../remote';
import { createMixerChannelRecord, guestChannelId } from '../channels';
import { deviceInput, type SoundInput, trackInput } from '../graph/soundInputs';
import type { Desk } from '../inputs/desk';
import { createReceivedPlayers } from './receivedPlayers';
import { guestAudioChannelName } from './relayChannels';

/** It comes at the pace of an output of this computer, and the mix has another. Only who answers it gets it at once. */
const receivedInput = (track: MediaStreamTrack, stop: () => void): SoundInput => {
  const steady = deviceInput(track);
  const direct = trackInput(track);
  return {
    ...steady,
    plugInto: (socket) => {
      const plugged = steady.plugInto(socket);
      const quick = direct.plugInto(socket);
      const unplug = () => {
        plugged.unplug();
        quick.unplug();
      };
      return { node: plugged.node, quick: quick.node, unplug };
    },
    stop,
  };
};

/** A guest's voice as a channel. The track stays its sender's. */
export const createGuestChannels = ({ channels, inputs, addLog }: Pick<Desk, 'channels' | 'inputs' | 'addLog'>) => {
  const players = createReceivedPlayers();
  const addGuestChannel = (guestId: string, label = `Guest ${guestId}`): void => {
    const name = guestChannelId(guestId);
    if (!channels.get(name)) channels.put(name, createMixerChannelRecord({ type: 'guest', sourceId: guestId, label }));
  };

  return {
    /** A guest who comes back with another track keeps their fader and their mute. */
    injectGuestTrack: (guestId: string, stream: MediaStream, label?: string): void => {
      const name = guestChannelId(guestId);
      const [track] = stream.getAudioTracks();
      // Whoever has gone needs no channel for their silence.
      if (track) addGuestChannel(guestId, label);
      channels.update(name, { connected: track !== undefined });
      inputs.set(name, track ? receivedInput(track, players.play(track)) : null);
      if (track) addLog(`[audio] guest audio channel ${name} attached to the mix`);
    },
    /** An encoder has a clock of its own, as a device has. The track is ended with its place in the mix. */
    setEncoderTrack: (relay: GuestRelay, track: MediaStreamTrack | null): void =>
      inputs.set(guestAudioChannelName(relay), track && deviceInput(track)),
  };
};
