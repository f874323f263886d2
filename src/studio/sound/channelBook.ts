import { patch, type Store, watchFields } from '../../store';
import type { StudioState } from '../runtime';
import type { StudioAudioChannel } from './channels';
import { channelsWithoutSolo, settleSolo, withChannelFields } from './model/solo';
import { restingChannelsOf } from './model/storedChannels';

/** The one way by which the channels of the state change, so that a solo holds whoever comes, goes or is muted. */
export const createChannelBook = (store: Store<StudioState>) => {
  const all = () => store.getState().channels;
  const get = (name: string): StudioAudioChannel | undefined => all()[name];

  return {
    get,
    /** The production that is not on the desk has it, too. */
    isSetAside: (name: string): boolean => store.getState().setAside?.channels[name] !== undefined,
    /** Nothing happens to a channel that is not there. */
    update: (name: string, fields: Partial<StudioAudioChannel>) =>
      patch(store, { channels: withChannelFields(all(), name, fields) }),
    /** Also while its source is away: it comes back so. */
    setMuted: (name: string, muted: boolean) => {
      const { restingChannels } = store.getState();
      const resting = restingChannels[name];
      patch(store, {
        channels: withChannelFields(all(), name, { muted }),
        ...(resting && { restingChannels: { ...restingChannels, [name]: { ...resting, muted } } }),
      });
    },
    put: (name: string, channel: StudioAudioChannel) =>
      patch(store, { channels: settleSolo({ ...all(), [name]: channel }) }),
    remove: (name: string) => {
      const { [name]: removed, ...channels } = all();
      if (!removed) return;
      const resting = restingChannelsOf({ [name]: removed });
      patch(store, {
        restingChannels: { ...store.getState().restingChannels, ...resting },
        channels: settleSolo(channels),
      });
    },
    /** What was set on it comes back for nobody. */
    forget: (name: string) => {
      const { [name]: _forgotten, ...restingChannels } = store.getState().restingChannels;
      patch(store, { restingChannels });
    },
    /** The channel, or what the operator had set on it before its source went. */
    recall: (name: string): StudioAudioChannel | undefined => get(name) ?? store.getState().restingChannels[name],
    clearSolo: () => patch(store, { channels: channelsWithoutSolo(all()) }),
    // A workspace that is loaded brings a whole map of its own.
    dispose: watchFields(store, ['channels'], () => patch(store, { channels: settleSolo(all()) })),
  };
};
export type ChannelBook = ReturnType<typeof createChannelBook>;
