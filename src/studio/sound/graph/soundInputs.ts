import { createStore } from '../../../store';
import type { Plugged, SoundIntake } from '../playout/soundIntake';

export type Socket = { context: AudioContext; intake: SoundIntake };

export type Audience = 'everybody' | 'operator' | 'nobody';

/** Whatever feeds a channel. */
export type SoundInput = {
  id: string;
  /** Only what a device or a guest delivers has one. */
  track?: MediaStreamTrack;
  plugInto: (socket: Socket) => Plugged;
  isProducing: () => boolean;
  /** For the sound of a share: whether Vero shows that share, and whether it holds one window's sound only. */
  ofShare?: () => { isOnAir: boolean; audioScope: 'source' | 'system' };
  /** For a clip: what the operator only tries on Preview is theirs alone. */
  audience?: () => Audience;
  /** Ends what was opened for it. */
  stop: () => void;
};

/** A second of blocks may wait while the worker is held up. */
const WAITING_BLOCKS = 100;

/** A track that somebody else owns, and that already keeps step with this computer, as a guest's does. */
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

/** A device has a clock of its own, for which the browser's source node makes up by dropping and padding. */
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

/** The one owner of what feeds each channel. An input that is replaced or taken away is stopped here. */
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
    /** As the browser itself will, once it has noticed. Until then their tracks carry other devices. */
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
