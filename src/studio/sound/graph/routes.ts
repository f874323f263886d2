import { isHeardWithoutMonitor } from '../../capture';
import { type Composition, isLayerOn } from '../../composition';
import type { OnAir } from '../../program';
import { type GuestRelay, isSharedScreen } from '../../remote';
import { isDesktopSound, MICROPHONE_CHANNEL, typeOfChannel } from '../channels';
import { isHeardUnseen, relayOfChannel } from '../guests/guestRelays';
import type { Hearing } from '../guests/whoHears';
import { passesDebugMode } from '../model/debugMode';
import { isFaderDown } from '../model/gainLaw';
import { isChannelListening, MASTER_BUS } from '../model/routing';
import { isSilent } from '../model/solo';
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
  hearing: Hearing;
  relays: readonly GuestRelay[];
  inputs: ReadonlyMap<string, SoundInput>;
  /** The canvas on Vero. */
  shown: Canvas;
  /** The canvas that the operator works on. */
  edited: Canvas;
  /** Whether "Monitor" is on. */
  isMonitoring: boolean;
  fadeSeconds: number;
  debugMode: string;
};

const isOn = ({ remoteSources }: Canvas, { id }: GuestRelay) =>
  remoteSources.some((layer) => layer.relayId === id && isLayerOn(layer));

const NEVER_LEFT_OUT = ['guest', 'manual-external', 'audio-interface', 'daw-audio'];

/** Decides which buses each input feeds now: who may hear it, and whether Vero shows its picture. */
export const planBroadcastRoutes = (given: Given) => {
  const { hearing, relays, inputs, shown, edited, isMonitoring, fadeSeconds, debugMode } = given;
  const { channels, guests } = hearing;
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
  const hostWatchingHere = relays.some((relay) => relay.ownerDevice && relay.status !== 'ended' && !relay.departed);
  /** Undefined while nobody may hear it. */
  const busesOf = (id: string, type: string): readonly string[] | undefined => {
    const sends = channels[id]?.sends;
    const isLeftOut = !NEVER_LEFT_OUT.includes(type) && !passesDebugMode(debugMode, id);
    if (audienceOf(id) !== 'everybody' || isLeftOut) return undefined;
    // The operator's own device plays its return feed in this room, from where the sound would go round in circles.
    const isOneWindow = inputs.get(id)?.ofShare?.().audioScope === 'source';
    const wouldCircle = hostWatchingHere && isDesktopSound(type) && !isOneWindow;
    return wouldCircle ? sends?.filter((bus) => bus === MASTER_BUS) : sends;
  };

  const routes = [...inputs].map(([id, input]): BroadcastRoute => {
    const channel = channels[id];
    const type = typeOfChannel(id, channel);
    const sends = busesOf(id, type);
    const isForOperator = (isMonitoring || isHeardWithoutMonitor(type)) && isChannelListening(type, channel?.listen);
    const isMonitored = isForOperator && (sends || audienceOf(id) === 'operator');
    return {
      id,
      type,
      input,
      mono: id === MICROPHONE_CHANNEL && channel?.mono !== false,
      sends: [...(sends ?? []), ...(isMonitored ? [MONITOR_BUS] : [])],
      // Whoever holds "Talk" is heard by its group even if the Mic is muted.
      isBeforeFader:
        id === MICROPHONE_CHANNEL &&
        channel?.isForTalk === true &&
        (isSilent(channels, id) || isFaderDown(channel.gain)),
      // Whatever the operator mutes or moves must be gone at once, in a fade, too. Only clips belong to their scene.
      fadeSeconds: input.audience ? fadeSeconds : 0,
      isHeldBack: !sends,
      isInPreview: audienceOf(id) !== 'everybody',
    };
  });
  return { routes, guestBuses: guests.map(({ bus }) => bus) };
};
