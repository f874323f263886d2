import { patch, type Store, watchFields } from '../../store';
import type { StudioState } from '../runtime';
import { isMicLikeChannel, MASTER_CHANNEL, type StudioAudioChannel } from './channels';
import { applyChannelPatchWithSolo, type MuteSnapshot, reapplySolo, type Solo } from './model/solo';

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
      if (removed) adopt({ channels, snapshot });
    },
    /** As the operator has left it, whatever a solo makes of it for now. */
    isMutedByHand: (name: string): boolean => {
      const channel = get(name);
      return !channel || (channel.soloed ? channel.muted : (snapshot?.[name] ?? channel.muted));
    },
    mutedVoices: (): string[] =>
      Object.entries(store.getState().channels)
        .filter(([name, channel]) => channel.muted && (isMicLikeChannel(name, channel) || name === MASTER_CHANNEL))
        .map(([name]) => name),
    // A workspace that is loaded brings a whole map of its own.
    dispose: watchFields(store, ['channels'], () => adopt(current())),
  };
};
export type ChannelBook = ReturnType<typeof createChannelBook>;
