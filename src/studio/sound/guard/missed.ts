import { type Composition, isLayerOn, isLayerSeen, type MediaSource, showsPeople } from '../../composition';
import type { StudioState } from '../../runtime';
import {
  isDesktopSound,
  isMicLikeChannel,
  MASTER_CHANNEL,
  MEDIA_CHANNEL,
  MICROPHONE_CHANNEL,
  mayCarryVoices,
} from '../channels';
import type { HeardChannels } from '../graph/routes';
import { BACKSTAGE_GROUP_ID, type GuestGroupState, isGroupOnAir, listGuestGroups } from '../guests/guestGroups';
import { busKeyOf, hasGuest, isRelayMuted } from '../guests/guestRelays';
import type { Hearing, RoutedChannel } from '../guests/whoHears';
import { isFaderDown } from '../model/gainLaw';
import { guestBusId, MASTER_BUS } from '../model/routing';
import { soloedChannelOf } from '../model/solo';
import { listenersOf, showOf, type UnheardBecause, whyUnheard } from './whyUnheard';

/** A noise is quieter. */
const SPEECH_LEVEL = 0.018;
/** A cough or a knock is shorter. */
const SPEAKS_FOR_MS = 1200;
const BREATH_MS = 1500;
/** After the last word, so that there is time to read the notice and to press its key. */
const STAYS_MS = 8000;
const STOPS_FOR_MS = 5000;

/** One thing that keeps channels from listeners who should hear them. */
export type Missed = {
  /** The key or the source that is to blame. "Close" is about this, not about one voice. */
  matter: string;
  /** `group`: guests are in the picture, and their group is off the broadcast. `stopped`: the source delivers nothing. */
  because: UnheardBecause | 'group' | 'stopped';
  /** With the Master among the stopped ones, nothing at all is heard. */
  channels: readonly string[];
};
/** When it was last missed, and since when without a long pause. */
export type Watched = Missed & { since: number; lastAt: number };

/** What `whoIsMissed` is told each time, besides its last answer. */
export type Moment = {
  state: StudioState;
  hearing: Hearing;
  groups: Pick<GuestGroupState, 'exceptions'>;
  /** What viewers see. */
  shown: Composition;
  heard: HeardChannels;
  /** Of each channel, since the last time. */
  peaks: Readonly<Record<string, number>>;
  /** The channels whose sources deliver nothing. "Master": the whole mix stands still. */
  stopped: readonly string[];
  /** The matters whose notices the operator is reading: the pointer or the focus is on them. */
  attended: ReadonlySet<string>;
  now: number;
};

type IsWanted = (name: string, channel: RoutedChannel) => boolean;

const whyNow = ({ state, hearing }: Moment, name: string): UnheardBecause | undefined =>
  whyUnheard(hearing.channels, name, listenersOf(state));
/** Also false for a channel without a source. */
const isOnVero = ({ heard }: Moment, name: string): boolean => heard[name]?.isInPreview === false;
const isHeard = (moment: Moment, isWanted: IsWanted): boolean => {
  const { channels } = moment.hearing;
  const isOpen = (name: string) => !whyNow(moment, name) && !isRelayMuted(moment.state.relays, channels, name);
  return Object.entries(channels).some(
    ([name, channel]) => isWanted(name, channel) && isOnVero(moment, name) && isOpen(name),
  );
};

const isVoice: IsWanted = (name, channel) => mayCarryVoices(name, channel) || channel.type === 'guest';
const isDaw: IsWanted = (_name, { type }) => type === 'daw-audio';
/** Also what films and screens play. */
const isMusic: IsWanted = (name, channel) => !isMicLikeChannel(name, channel) && channel.type !== 'guest';

/** People are in the picture, and nobody at all is heard. That is hardly meant. */
export const isEverybodySilent = (moment: Moment): boolean => showsPeople(moment.shown) && !isHeard(moment, isVoice);

/**
 * Whether the "Broadcast" key of a microphone or a DAW may be off on purpose. One wrong press would put the closed part of
 * an event on the air.
 */
const mayBeOff = (moment: Moment, name: string): boolean => {
  const { state, shown } = moment;
  if (name !== MICROPHONE_CHANNEL) return !showsPeople(shown);
  const isRoomSilent = shown.cameraSources.some(isLayerSeen) && !isHeard(moment, isMicLikeChannel);
  return hasGuest(state.relays) && !isRoomSilent && !isEverybodySilent(moment);
};

/** Music in the background loops, and is often muted on purpose. */
const comesToAnEnd = ({ settings }: MediaSource) => !settings?.loop && settings?.onEnd !== 'loop';

/** Whether listeners should get this channel, which they do not hear. */
const isMeantForThem = (moment: Moment, name: string, channel: RoutedChannel, because: UnheardBecause): boolean => {
  if (because === 'routing' && mayCarryVoices(name, channel) && mayBeOff(moment, name)) return false;
  if (isMicLikeChannel(name, channel)) return true;
  if (isDaw(name, channel)) return because === 'solo' || !isHeard(moment, isDaw);
  if (!isOnVero(moment, name)) return false;
  // A muted guest or encoder has a sign on its picture. What guests say backstage is not for viewers.
  const isBackstage = channel.ownBus !== null && !channel.sends.includes(MASTER_BUS);
  if (channel.type === 'guest') return because !== 'muted' && !isBackstage;
  const { mediaSources, screenShares } = moment.shown;
  if (channel.type === 'media-audio')
    return mediaSources.some((source) => name === `${MEDIA_CHANNEL}${source.id}` && comesToAnEnd(source));
  return isDesktopSound(channel.type) && screenShares.some(isLayerOn);
};

const matterOf = (moment: Moment, name: string, because: UnheardBecause): string => {
  if (because === 'master-muted' || because === 'master-fader') return because;
  return because === 'solo' ? `solo ${soloedChannelOf(moment.hearing.channels)}` : `${because} ${name}`;
};

/** "Solo is over" already says that these are muted. */
const isToldOtherwise = ({ state }: Moment, name: string, { muted, closedBySolo }: RoutedChannel): boolean =>
  muted && closedBySolo === true && !state.closedMatters['solo-over']?.includes(name);

/**
 * Whoever makes a sound that is not heard. An open microphone picks up its neighbors, so only the loudest counts, if it
 * is louder than all that is heard. The Mic is the operator's own voice and counts always, as does whoever a solo silences.
 * A DAW or a film picks up nobody, so a louder microphone does not hide it: the operator may speak through the DAW.
 */
const findUnheard = (moment: Moment): Missed[] => {
  const all = Object.entries(moment.hearing.channels).flatMap(([name, channel]) => {
    const level = moment.peaks[name] ?? 0;
    const because = whyNow(moment, name);
    if (name === MASTER_CHANNEL || level <= SPEECH_LEVEL || isToldOtherwise(moment, name, channel)) return [];
    const counts = because ? isMeantForThem(moment, name, channel, because) : isOnVero(moment, name);
    return counts ? { name, because, level, isFadedOut: because === 'fader' && isMusic(name, channel) } : [];
  });
  // Music is faded out under a voice, and plays on. It is missed only while nothing else sounds.
  const others = all.filter(({ isFadedOut }) => !isFadedOut);
  const sounds = others.length > 0 ? others : all;
  const loudestHeard = Math.max(0, ...sounds.map(({ because, level }) => (because ? 0 : level)));
  const missed = sounds
    .toSorted((one, other) => other.level - one.level)
    .flatMap(({ name, because, level }) =>
      because && (name === MICROPHONE_CHANNEL || because === 'solo' || level > loudestHeard)
        ? { matter: matterOf(moment, name, because), because, channels: [name] }
        : [],
    );
  const kindOf = ({ because, channels: [name = ''] }: Missed) =>
    because === 'solo' ? because : isMicLikeChannel(name, moment.hearing.channels[name] ?? {});
  return missed.filter((one, index) =>
    missed.slice(0, index).every((louder) => louder.matter !== one.matter && kindOf(louder) !== kindOf(one)),
  );
};

/** Guests in the picture whose group is off the broadcast. They count before they speak. */
const findSilentGroups = (moment: Moment): Missed[] => {
  const { state, hearing, groups, shown } = moment;
  if (!showOf(state)) return [];
  const seenIds = shown.remoteSources.flatMap((layer) => (isLayerOn(layer) ? layer.relayId : []));
  const seen = state.relays.flatMap((relay) => (seenIds.includes(relay.id) ? guestBusId(busKeyOf(relay)) : []));
  const isOff = (name: string) => whyNow(moment, name) === 'routing' && groups.exceptions[name]?.[MASTER_BUS] !== false;
  const silentOf = (group: string) =>
    hearing.guests.flatMap((guest) => {
      if (guest.group !== group || !seen.includes(guest.bus)) return [];
      const voices = Object.keys(hearing.channels).filter((name) => hearing.channels[name]?.ownBus === guest.bus);
      return voices.every(isOff) ? voices : [];
    });
  const groupsOnStage = new Set(
    hearing.guests.map(({ group }) => group).filter((group) => group !== BACKSTAGE_GROUP_ID),
  );
  return [...groupsOnStage].flatMap((group) => {
    const channels = silentOf(group);
    return channels.length > 0 ? { matter: `group ${group}`, because: 'group', channels } : [];
  });
};

/** Sources that deliver nothing, although no key keeps them off the air. */
const findStopped = (moment: Moment): Missed[] => {
  const { state, stopped } = moment;
  const isLost = (name: string) => name !== MASTER_CHANNEL && stopped.includes(name) && !whyNow(moment, name);
  const lost = Object.keys(moment.hearing.channels).filter(isLost);
  const isAnythingLeft = isHeard(moment, (name) => name !== MASTER_CHANNEL && !isLost(name));
  if (!showOf(state) || (lost.length === 0 && !isAnythingLeft)) return [];
  const isAllSilent = !isAnythingLeft || stopped.includes(MASTER_CHANNEL);
  if (isAllSilent)
    return [{ matter: `stopped ${MASTER_CHANNEL}`, because: 'stopped', channels: [MASTER_CHANNEL, ...lost] }];
  return lost.map((name) => ({ matter: `stopped ${name}`, because: 'stopped', channels: [name] }));
};

const isSound = ({ because }: Missed): boolean => because !== 'group' && because !== 'stopped';

/** Whether the operator is told. */
export const isTold = ({ because, since, lastAt }: Watched): boolean => {
  if (because === 'group') return true;
  return lastAt - since >= (because === 'stopped' ? STOPS_FOR_MS : SPEAKS_FOR_MS);
};

/**
 * What has a notice: the newest source that has stopped, and the newest other matter. The one that the operator reads
 * does not give way, or their press would open another microphone.
 */
export const noticedOf = (missed: readonly Watched[], closed: readonly string[], read: string): Watched[] => {
  const open = missed
    .filter((one) => isTold(one) && !closed.includes(one.matter))
    .toSorted((one, other) => one.since - other.since);
  const isStopped = ({ because }: Missed) => because === 'stopped';
  return [open.filter(isStopped), open.filter((one) => !isStopped(one))].flatMap(
    (kind) => kind.find(({ matter }) => matter === read) ?? kind.at(-1) ?? [],
  );
};

/** Who makes a sound that listeners should get and do not hear, and which key or source is to blame. */
export const whoIsMissed = (moment: Moment, before: readonly Watched[]): Watched[] => {
  const { state, now } = moment;
  if (listenersOf(state) === 'none') return [];
  const missed = [...findUnheard(moment), ...findSilentGroups(moment), ...findStopped(moment)];
  const isStillSo = ({ matter, channels }: Missed) =>
    channels.some((name) => {
      const because = whyNow(moment, name);
      return because !== undefined && matterOf(moment, name, because) === matter;
    });
  const pausing = before.filter(
    (one) =>
      missed.every(({ matter }) => matter !== one.matter) &&
      isSound(one) &&
      (moment.attended.has(one.matter) || now - one.lastAt < (isTold(one) ? STAYS_MS : BREATH_MS)) &&
      isStillSo(one),
  );
  const sinceOf = ({ matter }: Missed) => before.find((one) => one.matter === matter)?.since ?? now;
  return [...pausing, ...missed.map((one) => ({ ...one, since: sinceOf(one), lastAt: now }))];
};

/** All matters that are so now. What the operator has closed stays closed until its key changes. */
export const standingMatters = (
  { channels }: Hearing,
  groups: GuestGroupState,
  stopped: readonly string[],
): readonly string[] => {
  const master = channels[MASTER_CHANNEL];
  const ofChannels = Object.entries(channels).flatMap(([name, { muted, gain, isOnAir }]) => [
    ...(muted ? [`muted ${name}`] : []),
    ...(isFaderDown(gain) ? [`fader ${name}`] : []),
    ...(isOnAir === false ? [`routing ${name}`] : []),
  ]);
  return [
    ...(master?.muted ? ['master-muted'] : []),
    ...(master && isFaderDown(master.gain) ? ['master-fader'] : []),
    `solo ${soloedChannelOf(channels)}`,
    ...ofChannels,
    ...listGuestGroups(groups).flatMap(({ id }) => (isGroupOnAir(groups, id) ? [] : `group ${id}`)),
    ...stopped.map((name) => `stopped ${name}`),
  ];
};
