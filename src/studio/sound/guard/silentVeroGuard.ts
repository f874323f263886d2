import { patch, type Store, type StudioState, watch } from '../../runtime';
import { isMicLikeChannel, MASTER_CHANNEL } from '../channels';
import type { MasterMix } from '../graph/masterMix';
import type { SoundInputs } from '../graph/soundInputs';
import { hasGuest } from '../guests/guestRelays';
import { channelTitle } from '../mixer/mixerViewModel';
import { type AudioGuardSnapshot, createAudioPresenceMonitor, silenceTitle } from './audioPresence';
import { findUnheardVoice, type Listeners, listenersOf, type UnheardVoice, whyUnheard } from './unheardVoice';

const EVERY_MS = 1000;

type Given = {
  store: Store<StudioState>;
  mix: Pick<MasterMix, 'engine' | 'levels' | 'heard'>;
  inputs: Pick<SoundInputs, 'get'>;
  addLog: (line: string) => void;
};

const isSameHint = (one: UnheardVoice | null, other: UnheardVoice | null) =>
  one?.channel === other?.channel && one?.because === other?.because;

/** Warns the operator when a broadcast is silent by mistake, or when they speak into a muted microphone. */
export const createSilentVeroGuard = ({ store, mix, inputs, addLog }: Given) => {
  let timer: ReturnType<typeof setInterval> | undefined;
  let renderedSeconds = -1;

  /** Called once a second. Each call starts a new measurement. */
  const listenToVoices = () => {
    const state = store.getState();
    const { channels, relays } = state;
    const listeners = listenersOf(state);
    const voices = Object.entries(channels).filter(([name, channel]) => isMicLikeChannel(name, channel));
    return findUnheardVoice(
      voices.map(([channel]) => {
        const because = whyUnheard(channels, channel, listeners);
        // With guests in the room, a microphone may be for them alone.
        const isMeant = because === 'routing' && hasGuest(relays);
        return { channel, because: isMeant ? undefined : because, level: mix.levels.takePeakActivity(channel) };
      }),
    );
  };

  const snapshotAudioGuardInputs = (micActivityPreMute = 0): AudioGuardSnapshot => {
    const state = store.getState();
    const { isVero, channels } = state;
    const masterMuted = channels[MASTER_CHANNEL]?.muted ?? false;
    const entries = Object.entries(channels).filter(([name]) => name !== MASTER_CHANNEL);
    const before = renderedSeconds;
    renderedSeconds = mix.engine()?.context.currentTime ?? -1;
    return {
      isVero,
      hasListeners: listenersOf(state) !== 'none',
      masterMuted,
      masterPipelineUp: mix.engine() !== undefined,
      pcmFlowing: renderedSeconds !== before,
      channels: entries.flatMap(([name, { label = name, muted, gain, error }]) => {
        const input = inputs.get(name);
        // A channel that has lost its source should have sound, too. One that is only on Preview should not.
        const isExpected = input ? mix.heard.getState()[name]?.isInPreview === false : error !== undefined;
        return isExpected
          ? [{ name: channelTitle(label), muted, gainZero: gain === 0, producing: input?.isProducing() ?? false }]
          : [];
      }),
      micActivityPreMute,
    };
  };

  const start = (listeners: Listeners) => {
    clearInterval(timer);
    patch(store, { silentVeroWarning: null, speakingWhileMutedHint: null });
    if (listeners === 'none') return;
    const evaluate = createAudioPresenceMonitor();
    const look = () => {
      const voice = listenToVoices();
      const { warning, speakingWhileMuted } = evaluate(snapshotAudioGuardInputs(voice?.level), performance.now());
      const { silentVeroWarning: known, speakingWhileMutedHint } = store.getState();
      if (warning && !known) {
        const where = `stage=${warning.stage}${warning.source ? ` source=${warning.source}` : ''}`;
        addLog(`[audio:guard] ${silenceTitle(warning)} - ${warning.detail} (${where})`);
      }
      if (known && !warning) addLog('[audio:guard] audio restored to the live broadcast');
      if (speakingWhileMuted && !speakingWhileMutedHint) addLog("[audio:guard] You're muted (advisory - no recovery)");
      const hint = speakingWhileMuted && voice ? { channel: voice.channel, because: voice.because } : null;
      const isKnown = known?.detail === warning?.detail && known?.isPartial === warning?.isPartial;
      const silentVeroWarning = isKnown ? known : warning;
      patch(store, {
        silentVeroWarning,
        speakingWhileMutedHint: isSameHint(speakingWhileMutedHint, hint) ? speakingWhileMutedHint : hint,
      });
    };
    // Discard what was said before anybody listened.
    listenToVoices();
    snapshotAudioGuardInputs();
    timer = setInterval(look, EVERY_MS);
  };

  const stopWatching = watch(store, listenersOf, start);
  return {
    dispose: () => {
      stopWatching();
      clearInterval(timer);
    },
  };
};
