import { type Composition, isLayerOn } from '../../composition';
import type { OnAir } from '../../program';
import { type GuestRelay, isSharedScreen } from '../../remote';
import { type ChannelMap, isTalkingBack, MICROPHONE_CHANNEL, typeOfChannel } from '../channels';
import { isHeardUnseen, relayOfChannel } from '../guests/guestRelays';
import { activeGuestKeys } from '../guests/relayChannels';
import { passesDebugMode } from '../model/debugMode';
import { channelGain } from '../model/gainLaw';
import { routedChannels } from '../model/routedChannels';
import { computeAudioRouting, isChannelListening, isGuestBus, MASTER_BUS, type RoutedChannel } from '../model/routing';
import { type EngineRoute, MONITOR_BUS } from './mixerEngine';
import type { Audience, SoundInput } from './soundInputs';

type Canvas = Pick<Composition, 'remoteSources'>;

/** What is left of a running fade, in which films and music mix as slowly as the picture. */
export const fadeSecondsLeft = ({ transition: { startedAtMs, durationMs } }: Pick<OnAir, 'transition'>): number =>
  Math.max(0, startedAtMs + durationMs - performance.now()) / 1000;

export type BroadcastRoute = EngineRoute & {
  /** Nobody hears it. It stays in the graph for its meter. */
  isHeldBack: boolean;
  /** It waits for its picture to be on Vero. */
  isInPreview: boolean;
};

type HeardChannel = Pick<BroadcastRoute, 'sends' | 'isHeldBack' | 'isInPreview'>;
/** Where each input is heard now, for the mixer. */
export type HeardChannels = Record<string, HeardChannel>;

/** Whether viewers hear a channel once it is unmuted. One without a source is not listed. */
export const reachesViewers = (heard: HeardChannel | undefined): boolean =>
  heard !== undefined && !heard.isHeldBack && !heard.isInPreview && heard.sends.includes(MASTER_BUS);

type Given = {
  channels: ChannelMap;
  relays: readonly GuestRelay[];
  inputs: ReadonlyMap<string, SoundInput>;
  /** The canvas on Vero. */
  shown: Canvas;
  /** The canvas that the operator works on. */
  edited: Canvas;
  fadeSeconds: number;
  debugMode: string;
};

const isOn = ({ remoteSources }: Canvas, { id }: GuestRelay) =>
  remoteSources.some((layer) => layer.relayId === id && isLayerOn(layer));

/** Decides which buses each input feeds now. */
export const planBroadcastRoutes = ({ channels, relays, inputs, shown, edited, fadeSeconds, debugMode }: Given) => {
  const audienceOf = (id: string): Audience => {
    const relay = typeOfChannel(id, channels[id]) === 'guest' ? relayOfChannel(relays, id) : undefined;
    if (relay && !isHeardUnseen(relay)) {
      if (isOn(shown, relay)) return 'everybody';
      return isSharedScreen(relay) && isOn(edited, relay) ? 'operator' : 'nobody';
    }
    const input = inputs.get(id);
    if (input?.ofShare?.().isOnAir === false) return 'nobody';
    return input?.audience?.() ?? 'everybody';
  };
  const mayBeHeard = ({ id, type }: RoutedChannel): boolean => {
    if (audienceOf(id) !== 'everybody') return false;
    const isNeverLeftOut = ['guest', 'manual-external', 'audio-interface', 'daw-audio'].includes(type);
    return isNeverLeftOut || passesDebugMode(debugMode, id);
  };

  const heard = routedChannels(channels, relays)
    .filter((channel) => inputs.has(channel.id) && mayBeHeard(channel))
    .map((channel) => ({ ...channel, audioScope: inputs.get(channel.id)?.ofShare?.().audioScope }));
  const hostWatchingHere = relays.some((relay) => relay.ownerDevice && relay.status !== 'ended' && !relay.departed);
  const plan = computeAudioRouting(heard, activeGuestKeys(relays), { hostWatchingHere });

  const routes = [...inputs].map(([id, input]): BroadcastRoute => {
    const channel = channels[id];
    const type = typeOfChannel(id, channel);
    const sends = plan.sends[id];
    const isMonitored = (sends || audienceOf(id) === 'operator') && isChannelListening(type, channel?.listen);
    return {
      id,
      type,
      input,
      mono: id === MICROPHONE_CHANNEL && channel?.mono !== false,
      sends: [...(sends ?? []), ...(isMonitored ? [MONITOR_BUS] : [])],
      isBeforeFader: channel !== undefined && isTalkingBack(id, channel) && channelGain(channel) === 0,
      // Whatever the operator mutes or moves must be gone at once, in a fade, too. Only clips belong to their scene.
      fadeSeconds: input.audience ? fadeSeconds : 0,
      isHeldBack: !sends,
      isInPreview: audienceOf(id) !== 'everybody',
    };
  });
  return { routes, guestBuses: Object.keys(plan.members).filter(isGuestBus) };
};
