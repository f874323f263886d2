import { MICROPHONE_CHANNEL, SYSTEM_AUDIO_CHANNEL } from '../channels';

const KEY = 'varneloAudioDebugMode';

/** The channels that each mode lets into the broadcast. The sound of a game arrives with its shared window. */
const AUDIO_DEBUG_MODES = new Map([
  ['mic-only', [MICROPHONE_CHANNEL]],
  ['screen-only', [SYSTEM_AUDIO_CHANNEL]],
  ['game-only', [SYSTEM_AUDIO_CHANNEL]],
  ['browser-only', [SYSTEM_AUDIO_CHANNEL]],
  ['system-only', [SYSTEM_AUDIO_CHANNEL]],
  ['mic-screen', [MICROPHONE_CHANNEL, SYSTEM_AUDIO_CHANNEL]],
  ['mic-browser', [MICROPHONE_CHANNEL, SYSTEM_AUDIO_CHANNEL]],
]);

export const resolveAudioDebugMode = (stored: string | null, isDev: boolean) => {
  const asked = (stored ?? '').trim().toLowerCase();
  const active = isDev && AUDIO_DEBUG_MODES.has(asked);
  return { mode: active ? asked : 'all', active, ignoredInProduction: !isDev && asked !== '' && asked !== 'all' };
};

export const passesDebugMode = (mode: string, channel: string): boolean =>
  AUDIO_DEBUG_MODES.get(mode)?.includes(channel) ?? true;

/**
 * Returns the active mode. Outside of development, it removes a switch that was left behind, which would keep sources
 * from the audience.
 */
export const startAudioDebugMode = (storage: Storage, isDev: boolean, addLog: (line: string) => void): string => {
  try {
    const stored = storage.getItem(KEY);
    if (stored && isDev) addLog(`[audio] development audio debug routing is set to "${stored}".`);
    if (stored && !isDev) {
      storage.removeItem(KEY);
      addLog(`[audio] removed obsolete audio debug flag "${stored}"; production always broadcasts the full mix.`);
    }
    return resolveAudioDebugMode(stored, isDev).mode;
  } catch {
    return 'all';
  }
};
