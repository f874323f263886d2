import { patch, type Store, watchFields } from '../../store';
import type { StudioState } from '../runtime';
import { isMicLikeChannel, MASTER_CHANNEL, type StudioAudioChannel } from './channels';
import { applyChannelPatchWithSolo, type MuteSnapshot, reapplySolo, type Solo } from './model/solo';
import { restingChannelsOf } from './model/storedChannels';

/** The one way by which the channels of the state change, so that a solo holds whoever comes, goes or is muted. */
export const createChannelBook = (store: Store<StudioState>) => {
  let snapshot: MuteSnapshot | null = null;
  const current = (): Solo => ({ channels: store.getState().channels, snapshot });
  const adopt = (solo: Solo) => {
    const settled = reapplySolo(solo);
    snapshot = settled.snapshot;
    patch(store, { channels: settled.channels });
  };
  const get = (name: string): StudioAudioChannel | undefined => store.getState().channels[name];
  const update = (name: string, fields: Partial<StudioAudioChannel>) =>
    adopt(applyChannelPatchWithSolo(current(), name, fields));

  return {
    get,
    /** Nothing happens to a channel that is not there. */
    update,
    put: (name: string, channel: StudioAudioChannel) =>
      adopt({ channels: { ...store.getState().channels, [name]: channel }, snapshot }),
    remove: (name: string) => {
      const { [name]: removed, ...channels } = store.getState().channels;
      if (!removed) return;
      // Whatever a solo makes of it for now.
      const muted = removed.soloed ? removed.muted : (snapshot?.[name] ?? removed.muted);
      const resting = restingChannelsOf({ [name]: { ...removed, muted } });
      patch(store, { restingChannels: { ...store.getState().restingChannels, ...resting } });
      adopt({ channels, snapshot });
    },
    /** What was set on it comes back for nobody. */
    forget: (name: string) => {
      const { [name]: _forgotten, ...restingChannels } = store.getState().restingChannels;
      patch(store, { restingChannels });
    },
    /** The channel, or what the operator had set on it before its source went. */
    recall: (name: string): StudioAudioChannel | undefined => get(name) ?? store.getState().restingChannels[name],
    mutedVoices: (): string[] =>
      Object.entries(store.getState().channels)
        .filter(([name, channel]) => channel.muted && (isMicLikeChannel(name, channel) || name === MASTER_CHANNEL))
        .map(([name]) => name),
    // A workspace that is loaded brings a whole map of its own.
    dispose: watchFields(store, ['channels'], () => adopt(current())),
  };
};
export type ChannelBook = ReturnType<typeof createChannelBook>;
