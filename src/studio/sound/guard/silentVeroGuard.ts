import type { Readable } from '../../../store';
import { isLayerOn, isLayerSeen, type MediaSource, showsPeople } from '../../composition';
import type { OnAir } from '../../program';
import { closedOf, type Notices, patch, type Store, type StudioState, watch, watchFields } from '../../runtime';
import { isDesktopSound, isMicLikeChannel, MASTER_CHANNEL, MEDIA_CHANNEL, type StudioAudioChannel } from '../channels';
import type { MasterMix } from '../graph/masterMix';
import type { SoundInputs } from '../graph/soundInputs';
import { hasGuest } from '../guests/guestRelays';
import type { Hearing } from '../guests/whoHears';
import { channelTitle } from '../mixer/mixerViewModel';
import { isSilent } from '../model/solo';
import { type AudioGuardSnapshot, createAudioPresenceMonitor, silenceTitle } from './audioPresence';
import { createUnheardHint } from './unheardHint';
import {
  findUnheardVoice,
  isNobodyHeard,
  type Listeners,
  listenersOf,
  showOf,
  type UnheardVoice,
  whyUnheard,
} from './unheardVoice';

const EVERY_MS = 1000;
/** The matter of a hint that the operator has closed. */
export const UNHEARD = 'unheard';
export const unheardMatter = ({ channel, because }: UnheardVoice): string => `${channel} ${because}`;

type Given = {
  store: Store<StudioState>;
  onAir: Pick<Store<OnAir>, 'getState' | 'subscribe'>;
  hearing: Readable<Hearing>;
  mix: Pick<MasterMix, 'engine' | 'levels' | 'heard'>;
  inputs: Pick<SoundInputs, 'get'>;
  notices: Pick<Notices, 'keepClosed'>;
  addLog: (line: string) => void;
};

/** Music in the background loops, and is often muted on purpose. */
const playsOnce = ({ settings }: MediaSource) => !settings?.loop && settings?.onEnd !== 'loop';

/** Warns the operator when a show is silent by mistake, or when somebody speaks whom nobody hears. */
export const createSilentVeroGuard = ({ store, onAir, hearing, mix, inputs, notices, addLog }: Given) => {
  let timer: ReturnType<typeof setInterval> | undefined;
  let renderedSeconds = -1;
  /** The DAWs that have played since somebody listens. One that was never open is not missed. */
  const playedDaws = new Set<string>();

  /** A source that is only on Preview has no audience, and one without an input is not listed. */
  const isOnAir = (name: string) => mix.heard.getState()[name]?.isInPreview === false;
  const whyNow = (channel: string) => whyUnheard(hearing.getState().channels, channel, listenersOf(store.getState()));
  const isClosed = (voice: UnheardVoice) =>
    closedOf(store.getState().closedMatters, UNHEARD).includes(unheardMatter(voice));
  const isNobodyOnAirHeard = () =>
    showsPeople(onAir.getState().composition) && isNobodyHeard(hearing.getState().channels);
  /** A camera is on Vero, and viewers hear no microphone of this room. */
  const isRoomOnAirUnheard = () =>
    onAir.getState().composition.cameraSources.some(isLayerSeen) &&
    isNobodyHeard(hearing.getState().channels, isMicLikeChannel);

  /** Whether viewers should hear this channel, because somebody speaks there or because Vero shows its source. */
  const isMeantForViewers = (name: string, channel: StudioAudioChannel): boolean => {
    if (isMicLikeChannel(name, channel)) return true;
    if (!isOnAir(name)) return false;
    const { mediaSources, screenShares } = onAir.getState().composition;
    if (channel.type === 'media-audio')
      return mediaSources.some((source) => name === `${MEDIA_CHANNEL}${source.id}` && playsOnce(source));
    if (channel.type === 'daw-audio')
      return Object.entries(store.getState().channels).every(
        ([one, { type }]) => type !== 'daw-audio' || isSilent(store.getState().channels, one),
      );
    return isDesktopSound(channel.type) && screenShares.some(isLayerOn);
  };

  /** Called once a second. Each call starts a new measurement. */
  const listenToVoices = () => {
    const { channels, relays } = store.getState();
    const isMeant = hasGuest(relays) && !isNobodyOnAirHeard() && !isRoomOnAirUnheard();
    return findUnheardVoice(
      Object.entries(channels).flatMap(([channel, record]) => {
        if (!isMeantForViewers(channel, record)) return [];
        const level = mix.levels.takePeakActivity(channel);
        const because = whyNow(channel);
        if (because && isClosed({ channel, because })) return [];
        // A solo during a show has a notice of its own.
        if (because === 'solo' && showOf(store.getState())) return [];
        // With guests in the room, a microphone may be for them alone, as in a break.
        return [{ channel, because: because === 'routing' && isMeant ? undefined : because, level }];
      }),
    );
  };

  const snapshotAudioGuardInputs = (): AudioGuardSnapshot => {
    const state = store.getState();
    const { channels, networkHealth } = state;
    const show = showOf(state);
    /** Without a network, no show reaches anybody, whatever the guests do. A recording goes on, and misses them. */
    const isCutOff = !networkHealth.online && show !== 'recording';
    const masterMuted = channels[MASTER_CHANNEL]?.muted ?? false;
    const entries = Object.entries(channels).filter(([name]) => name !== MASTER_CHANNEL);
    const before = renderedSeconds;
    renderedSeconds = mix.engine()?.context.currentTime ?? -1;
    return {
      show,
      masterMuted,
      masterPipelineUp: mix.engine() !== undefined,
      pcmFlowing: renderedSeconds !== before,
      channels: entries.flatMap(([name, { label = name, type, gain, error }]) => {
        if (isCutOff && type === 'guest') return [];
        const input = inputs.get(name);
        if (input && type === 'daw-audio') playedDaws.add(name);
        // A channel that has lost its source should have sound, too.
        const hasLost = error !== undefined && (type !== 'daw-audio' || playedDaws.has(name));
        const isExpected = input ? isOnAir(name) : hasLost;
        return isExpected
          ? [
              {
                name: channelTitle(label),
                muted: isSilent(channels, name),
                gainZero: gain === 0,
                producing: input?.isProducing() ?? false,
              },
            ]
          : [];
      }),
    };
  };

  const start = (listeners: Listeners) => {
    clearInterval(timer);
    patch(store, { silentVeroWarning: null, speakingWhileMutedHint: null });
    playedDaws.clear();
    if (listeners === 'none') return;
    const evaluate = createAudioPresenceMonitor();
    const hintFor = createUnheardHint((voice) => whyNow(voice.channel) === voice.because && !isClosed(voice));
    const look = () => {
      const now = performance.now();
      const warning = evaluate(snapshotAudioGuardInputs(), now);
      const hint = hintFor(listenToVoices(), now);
      const { silentVeroWarning: known, speakingWhileMutedHint } = store.getState();
      if (warning && !known) {
        const where = `stage=${warning.stage}${warning.source ? ` source=${warning.source}` : ''}`;
        addLog(`[audio:guard] ${silenceTitle(warning)} - ${warning.detail} (${where})`);
      }
      if (known && !warning) addLog(`[audio:guard] audio restored to the ${known.show}`);
      if (hint && !speakingWhileMutedHint) addLog("[audio:guard] You're muted (advisory - no recovery)");
      const isKnown =
        known?.detail === warning?.detail && known?.isPartial === warning?.isPartial && known?.show === warning?.show;
      patch(store, {
        silentVeroWarning: isKnown ? known : warning,
        speakingWhileMutedHint: hint,
      });
    };
    // Discard what was said before anybody listened.
    listenToVoices();
    snapshotAudioGuardInputs();
    timer = setInterval(look, EVERY_MS);
  };

  /** A closed hint comes back after a new mute. One that has been answered goes at once. */
  const followMutes = () => {
    const { channels, speakingWhileMutedHint: hint } = store.getState();
    const unheard = Object.keys(channels).flatMap((channel) => {
      const because = whyNow(channel);
      return because ? [unheardMatter({ channel, because })] : [];
    });
    notices.keepClosed(UNHEARD, unheard);
    if (hint && (whyNow(hint.channel) !== hint.because || isClosed(hint)))
      patch(store, { speakingWhileMutedHint: null });
  };

  const stops = [
    watch(store, listenersOf, start),
    watchFields(store, ['closedMatters'], followMutes),
    hearing.subscribe(followMutes),
    watch(
      onAir,
      ({ sceneId }) => sceneId,
      () => isNobodyOnAirHeard() && notices.keepClosed(UNHEARD, []),
    ),
  ];
  return {
    dispose: () => {
      for (const stop of stops) stop();
      clearInterval(timer);
    },
  };
};
