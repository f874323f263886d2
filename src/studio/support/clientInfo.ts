import { appVersion } from '../../config/serverEnvironment';
import type { StudioRuntime } from '../../config/studioRuntime';
import type { StudioState } from '../runtime';

/**
 * In UTF-16 units, as `slice` counts them; a longer user agent loses its end.
 */
const LONGEST_BROWSER = 300;
const yesOrNo = (is: boolean): string => (is ? 'yes' : 'no');
/**
 * Resolves the defaults of the runtime, which give both the locale and the time zone.
 */
const ownFormat = () => new Intl.DateTimeFormat().resolvedOptions();

/** Describes the operator's program and computer. Every new ticket has it. */
export const buildTicketClientInfo = (runtime: StudioRuntime, { navigator }: Window) => {
  // Not every browser has `userAgentData`, and the type of `Navigator` used here lacks it, hence
  // the cast. Without it, or with an empty platform, the older `navigator.platform` is used.
  const { userAgentData } = navigator as Navigator & { userAgentData?: { platform?: string } };
  return {
    appVersion,
    platform: runtime,
    osVersion: userAgentData?.platform || navigator.platform || '',
    device: runtime === 'desktop' ? 'VarNelo Desktop' : 'VarNelo Studio',
    browser: navigator.userAgent.slice(0, LONGEST_BROWSER),
    language: ownFormat().locale || navigator.language || '',
  };
};

/** Technical details that the operator may leave out. They contain no keys, addresses or names. */
export const buildTicketDiagnostics = (
  runtime: StudioRuntime,
  { isVero, isRecordingLocal }: Pick<StudioState, 'isVero' | 'isRecordingLocal'>,
  { screen, devicePixelRatio, innerWidth, innerHeight, navigator }: Window,
): string =>
  [
    `Client: ${runtime === 'desktop' ? 'VarNelo Desktop' : 'VarNelo Studio (browser)'} ${appVersion}`,
    `Screen: ${screen.width}x${screen.height} @${devicePixelRatio || 1}, window ${innerWidth}x${innerHeight}`,
    `Online: ${yesOrNo(navigator.onLine)} · Vero: ${yesOrNo(isVero)} · Recording: ${yesOrNo(isRecordingLocal)}`,
    `Time zone: ${ownFormat().timeZone || ''}`,
  ].join('\n');
