import type { GuestRelay } from '../../remote';
import { createMixerChannelRecord, guestChannelId } from '../channels';
import { deviceInput, type SoundInput, trackInput } from '../graph/soundInputs';
import type { InputTools } from '../inputs/inputTools';
import { createReceivedPlayers } from './receivedPlayers';
import { guestAudioChannelName } from './relayChannels';

/**
 * A guest's voice arrives at the pace of an output device, and the mix runs at another, so it is taken in like a
 * device. The other guests get it directly, without that delay.
 */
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

/** Adds the voices of guests as channels. A guest's track still belongs to its sender. */
export const createGuestChannels = ({
  channels,
  inputs,
  addLog,
  playerStarted,
}: Pick<InputTools, 'channels' | 'inputs' | 'addLog'> & { playerStarted: () => void }) => {
  const players = createReceivedPlayers(playerStarted);
  const addGuestChannel = (guestId: string, label = `Guest ${guestId}`): void => {
    const name = guestChannelId(guestId);
    if (channels.get(name)) return;
    channels.put(name, createMixerChannelRecord({ type: 'guest', sourceId: guestId, label, removable: false }));
  };

  return {
    /** A guest who comes back with another track keeps their fader and their mute. */
    injectGuestTrack: (guestId: string, stream: MediaStream, label?: string): void => {
      const name = guestChannelId(guestId);
      const [track] = stream.getAudioTracks();
      // A guest who has left needs no new channel.
      if (track) addGuestChannel(guestId, label);
      channels.update(name, { connected: track !== undefined });
      inputs.set(name, track ? receivedInput(track, players.play(track)) : null);
      if (track) addLog(`[audio] guest audio channel ${name} attached to the mix`);
    },
    /**
     * An encoder has its own clock, as a device has. Its track is stopped when it leaves the mix. If it comes over WebRTC,
     * it needs a player like that of a guest.
     */
    setEncoderTrack: (relay: GuestRelay, track: MediaStreamTrack | null): void => {
      const stopPlayer = track ? players.play(track) : () => {};
      const stop = () => {
        stopPlayer();
        track?.stop();
      };
      inputs.set(guestAudioChannelName(relay), track && { ...deviceInput(track), stop });
    },
  };
};
