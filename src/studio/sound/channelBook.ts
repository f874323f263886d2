import { patch, type Readable, type Store } from '../../store';
import type { StudioState } from '../runtime';
import { MASTER_CHANNEL, type StudioAudioChannel, UNITY_FADER } from './channels';
import { type HeardChannels, reachesViewers } from './graph/routes';
import type { Hearing } from './guests/whoHears';
import { soloedChannelOf, withChannelFields, withSoloOver } from './model/solo';
import { restingChannelsOf } from './model/storedChannels';

/** The operations on the state's channels. */
export const createChannelBook = (store: Store<StudioState>) => {
  const all = () => store.getState().channels;
  const get = (name: string): StudioAudioChannel | undefined => all()[name];
  /** Ignores a channel that does not exist. */
  const update = (name: string, fields: Partial<StudioAudioChannel>) =>
    patch(store, { channels: withChannelFields(all(), name, fields) });
  const endSolo = () => patch(store, { channels: withSoloOver(all()) });

  return {
    get,
    update,
    /** Whether the production that is set aside has the channel, too. */
    isSetAside: (name: string): boolean => store.getState().setAside?.channels[name] !== undefined,
    /** Also works before a source is there, and while it is away: the channel then comes muted or not, as set here. */
    setMuted: (name: string, muted: boolean) => {
      const { restingChannels } = store.getState();
      const resting = restingChannels[name] ?? (get(name) ? undefined : { gain: UNITY_FADER, muted });
      patch(store, {
        channels: withChannelFields(all(), name, { muted }),
        ...(resting && { restingChannels: { ...restingChannels, [name]: { ...resting, muted } } }),
      });
    },
    put: (name: string, channel: StudioAudioChannel) => patch(store, { channels: { ...all(), [name]: channel } }),
    remove: (name: string) => {
      const { [name]: removed, ...channels } = all();
      if (!removed) return;
      const resting = restingChannelsOf({ [name]: removed });
      patch(store, { restingChannels: { ...store.getState().restingChannels, ...resting }, channels });
    },
    /** Forgets what the operator had set on a channel that is gone. */
    forget: (name: string) => {
      const { [name]: _forgotten, ...restingChannels } = store.getState().restingChannels;
      patch(store, { restingChannels });
    },
    /** The channel, or what the operator had set on it before its source left. */
    recall: (name: string): StudioAudioChannel | undefined => get(name) ?? store.getState().restingChannels[name],
    /** By the operator's hand: whoever it had silenced is heard again. */
    setSolo: (solo: string | undefined) => update(MASTER_CHANNEL, { solo }),
    /** The sound of a channel is over, e.g. that of a film which stays in the picture. */
    endSoloOf: (name: string): void => {
      if (soloedChannelOf(all()) === name) endSolo();
    },
    /** Ends a solo when viewers no longer hear its channel. Otherwise the whole show would be silent. */
    endSoloWith: (heard: Readable<HeardChannels>, hearing: Readable<Hearing>) => {
      const look = () => {
        const soloed = soloedChannelOf(all());
        if (soloed === undefined || reachesViewers(heard.getState()[soloed])) return;
        // "Talk" takes the microphone off air only while it is held.
        if (!hearing.getState().channels[soloed]?.isForTalk) endSolo();
      };
      // A TAKE changes what is heard in several steps. Only the result counts.
      const stops = [heard, hearing].map((one) => one.subscribe(() => queueMicrotask(look)));
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
};
export type ChannelBook = ReturnType<typeof createChannelBook>;
