import { type Composition, isLayerOn } from '../../composition';
import type { OnAir } from '../../program';
import { type GuestRelay, isAdmitted, isContributor, isGuestGone } from '../../remote';
import { type ChannelMap, isTalkingBack, typeOfChannel } from '../channels';
import { relayOfChannel } from '../guests/guestRelays';
import { activeGuestKeys } from '../guests/relayChannels';
import { passesDebugMode } from '../model/debugMode';
import { channelGain } from '../model/gainLaw';
import { routedChannels } from '../model/routedChannels';
import { computeAudioRouting, isChannelListening, isGuestBus, MASTER_BUS, type RoutedChannel } from '../model/routing';
import { type EngineRoute, MONITOR_BUS } from './mixerEngine';
import type { SoundInput } from './soundInputs';

type Shown = readonly Pick<Composition, 'remoteSources'>[];

/**
 * The canvases that are heard. During a fade, the outgoing one is heard for as long as it is seen. After a cut, it is
 * silent at once.
 */
export const heardCompositions = ({ composition, outgoing, transition }: OnAir): Composition[] =>
  transition.kind === 'fade' ? [composition, ...outgoing] : [composition];

export type BroadcastRoute = EngineRoute & {
  /** Nobody hears it. It stays in the graph for its meter. */
  isHeldBack: boolean;
  /** It waits for its picture to be on Vero. */
  isInPreview: boolean;
};

/** Where each input is heard now, for the mixer. */
export type HeardChannels = Record<string, Pick<BroadcastRoute, 'sends' | 'isHeldBack' | 'isInPreview'>>;

type Given = {
  channels: ChannelMap;
  relays: readonly GuestRelay[];
  inputs: ReadonlyMap<string, SoundInput>;
  shown: Shown;
  debugMode: string;
};

/** A guest who has been admitted and is still there. The operator must hear them even while the audience does not. */
const isInTheProduction = (relay: GuestRelay | undefined) =>
  relay !== undefined && isContributor(relay) && isAdmitted(relay) && !isGuestGone(relay);

/** Decides which buses each input feeds now. */
export const planBroadcastRoutes = ({ channels, relays, inputs, shown, debugMode }: Given) => {
  const audienceOf = (id: string) => inputs.get(id)?.audience?.() ?? 'everybody';
  const mayBeHeard = ({ id, type }: RoutedChannel): boolean => {
    if (type === 'guest') {
      const relay = relayOfChannel(relays, id);
      if (!relay || isInTheProduction(relay)) return true;
      return shown.some(({ remoteSources }) => remoteSources.some((one) => one.relayId === relay.id && isLayerOn(one)));
    }
    if (inputs.get(id)?.ofShare?.().isOnAir === false || audienceOf(id) !== 'everybody') return false;
    const isTheOperators = ['manual-external', 'audio-interface', 'daw-audio'].includes(type);
    return isTheOperators || passesDebugMode(debugMode, id);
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
    const isAudible = sends && (sends.includes(MASTER_BUS) || isInTheProduction(relayOfChannel(relays, id)));
    const isMonitored = (isAudible || audienceOf(id) === 'operator') && isChannelListening(type, channel?.listen);
    return {
      id,
      type,
      input,
      mono: channel?.mono ?? type === 'microphone',
      sends: [...(sends ?? []), ...(isMonitored ? [MONITOR_BUS] : [])],
      isBeforeFader: channel !== undefined && isTalkingBack(id, channel) && channelGain(channel) === 0,
      isHeldBack: !sends,
      isInPreview: audienceOf(id) === 'operator' || input.ofShare?.().isOnAir === false,
    };
  });
  return { routes, guestBuses: Object.keys(plan.members).filter(isGuestBus) };
};
