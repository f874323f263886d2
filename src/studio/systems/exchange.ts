import { COMPOSITION_FIELDS, emptyAspectLayouts, emptyComposition } from '../composition';
import type { StudioState, StudioSystem } from '../runtime';
import type { SetAside } from '../scenes';
import {
  type ChannelMap,
  MASTER_CHANNEL,
  MICROPHONE_CHANNEL,
  mayCarryVoices,
  restingChannelsOf,
  withChannelFields,
  withSoloOver,
} from '../sound';

const EXCHANGED = [
  ...COMPOSITION_FIELDS,
  'aspectLayouts',
  'scenes',
  'activeScene',
  'sourceOrder',
  'sourceCustomNames',
  'stagePlan',
  'studioScreenMode',
  'veroSync',
  'veroSyncTransition',
  'channels',
] as const satisfies (keyof SetAside)[];

const pick = (production: Omit<SetAside, 'onAir'>): Omit<SetAside, 'onAir'> =>
  Object.fromEntries(EXCHANGED.map((field) => [field, production[field]])) as Omit<SetAside, 'onAir'>;

const channelsWhere = (channels: ChannelMap, isWanted: (name: string) => boolean): ChannelMap =>
  Object.fromEntries(Object.entries(channels).filter(([name]) => isWanted(name)));

/** The first webinar begins with an empty canvas and the host's microphone. */
const firstWebinar = (state: StudioState): SetAside => ({
  ...pick(state),
  ...emptyComposition(state),
  aspectLayouts: emptyAspectLayouts(),
  scenes: [],
  activeScene: '',
  sourceCustomNames: {},
  stagePlan: null,
  studioScreenMode: 'single',
  veroSync: true,
  onAir: null,
  channels: channelsWhere(state.channels, (name) => name === MICROPHONE_CHANNEL || name === MASTER_CHANNEL),
});

/** Guests stay when the production changes, so their channels stay, too: they remain audible or muted as they were. */
const withGuestsOf = (now: ChannelMap, channels: ChannelMap): ChannelMap => ({
  ...channelsWhere(channels, (name) => channels[name]?.type !== 'guest'),
  ...channelsWhere(now, (name) => now[name]?.type === 'guest'),
});

/** Microphones, DAWs or a master that are muted stay muted: people are still in the same room. */
const withMutesOf = (now: ChannelMap, channels: ChannelMap): ChannelMap =>
  Object.entries(now)
    .filter(([name, channel]) => channel.muted && (name === MASTER_CHANNEL || mayCarryVoices(name, channel)))
    .reduce(
      (settled, [name, { closedBySolo }]) => withChannelFields(settled, name, { muted: true, closedBySolo }),
      channels,
    );

/**
 * Puts the other production on the canvas, and sets this one aside together with its picture on Vero. A solo ends here
 * by itself, and opens no microphone.
 */
export const withSystem = (before: StudioState, system: StudioSystem, onAir: SetAside['onAir'] = null): StudioState => {
  if (before.system === system) return before;
  const state = { ...before, channels: withSoloOver(before.channels) };
  const { onAir: _before, ...next } = state.setAside ?? firstWebinar(state);
  return {
    ...state,
    ...next,
    system,
    channels: withMutesOf(state.channels, withGuestsOf(state.channels, next.channels)),
    // The channels that are set aside are not all saved.
    restingChannels: { ...state.restingChannels, ...restingChannelsOf(state.channels) },
    quality: { ...state.quality, orientation: next.orientation },
    setAside: { ...pick(state), onAir },
  };
};
