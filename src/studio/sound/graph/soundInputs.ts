import { createStore } from '../../../store';
import type { Plugged, SoundIntake } from '../playout/soundIntake';

export type Socket = { context: AudioContext; intake: SoundIntake };

export type Audience = 'everybody' | 'operator' | 'nobody';

/** A source that feeds a channel. */
export type SoundInput = {
  id: string;
  /** Only the sound of a device or a guest has one. */
  track?: MediaStreamTrack;
  plugInto: (socket: Socket) => Plugged;
  isProducing: () => boolean;
  /** For the sound of a share: whether Vero shows that share, and whether it holds one window's sound only. */
  ofShare?: () => { isOnAir: boolean; audioScope: 'source' | 'system' };
  /** For a clip: who hears it. One that plays only on Preview is heard by the operator alone. */
  audience?: () => Audience;
  /** Closes what was opened for this input. */
  stop: () => void;
};

/** About a second of blocks, which may wait while the worker is held up. */
const WAITING_BLOCKS = 100;

/** A track that somebody else owns and that already runs at the pace of this computer, as a guest's does. */
export const trackInput = (track: MediaStreamTrack): SoundInput => ({
  id: track.id,
  track,
  plugInto: ({ context }) => {
    const node = context.createMediaStreamSource(new MediaStream([track]));
    return { node, unplug: () => node.disconnect() };
  },
  isProducing: () => track.readyState === 'live' && track.enabled && !track.muted,
  stop: () => {},
});

/**
 * A device runs on its own clock. The browser's source node would drop or pad samples to make up for that, so they are
 * taken in by `intake` where the browser allows it.
 */
export const deviceInput = (track: MediaStreamTrack): SoundInput => ({
  ...trackInput(track),
  ...(typeof MediaStreamTrackProcessor === 'function' && {
    plugInto: ({ intake }) =>
      intake.open({
        frames: new MediaStreamTrackProcessor<AudioData>({ track, maxBufferSize: WAITING_BLOCKS }).readable,
      }),
  }),
  stop: () => track.stop(),
});

/** Holds the input of each channel. An input that is replaced or removed is stopped here. */
export const createSoundInputs = () => {
  const byChannel = createStore<ReadonlyMap<string, SoundInput>>(new Map());
  const get = (channel: string) => byChannel.getState().get(channel);

  const set = (channel: string, input: SoundInput | null) => {
    const before = get(channel);
    if (before === (input ?? undefined)) return;
    const next = new Map(byChannel.getState());
    if (input) next.set(channel, input);
    else next.delete(channel);
    byChannel.update(() => next);
    before?.stop();
  };

  return {
    all: byChannel.getState,
    subscribe: byChannel.subscribe,
    get,
    set,
    /**
     * Ends the tracks of unplugged devices, as the browser will once it has noticed. Until then, the tracks would carry
     * the sound of other devices.
     */
    endDevices: (deviceIds: readonly string[]) => {
      for (const { track } of byChannel.getState().values()) {
        if (!track || !deviceIds.includes(track.getSettings().deviceId ?? '')) continue;
        track.stop();
        track.dispatchEvent(new Event('ended'));
      }
    },
    dispose: () => {
      for (const channel of byChannel.getState().keys()) set(channel, null);
    },
  };
};
export type SoundInputs = ReturnType<typeof createSoundInputs>;
