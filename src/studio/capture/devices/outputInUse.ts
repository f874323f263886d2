import type { StudioState } from '../../runtime';

/** Whoever plays a film expects to hear it, also while "Monitor" is off. */
export const isHeardWithoutMonitor = (type: string | undefined): boolean => type === 'media-audio';

/** Whether the operator has something to hear, or could have at any moment. */
export const isOutputInUse = ({ monitoringEnabled, channels }: Pick<StudioState, 'monitoringEnabled' | 'channels'>) =>
  monitoringEnabled || Object.values(channels).some(({ type }) => isHeardWithoutMonitor(type));
