import { appVersion } from '../../config/serverEnvironment';
import type { StudioRuntime } from '../../config/studioRuntime';
import type { StudioState } from '../runtime';

const LONGEST_BROWSER = 300;
const yesOrNo = (is: boolean): string => (is ? 'yes' : 'no');
const ownFormat = () => new Intl.DateTimeFormat().resolvedOptions();

/** What the operator works with, for every new ticket. */
export const buildTicketClientInfo = (runtime: StudioRuntime, { navigator }: Window) => {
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

/** What the operator may leave out. No key, address or name is in it. */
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
