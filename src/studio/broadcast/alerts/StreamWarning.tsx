import { TriangleAlert } from 'lucide-react';
import { friendlyConnectionError, PassingNotice } from '../../../ui';
import { type StudioState, useOpenMatters, useStudio } from '../../runtime';

const troubleOf = (state: StudioState): string => {
  const { isVero, veroFailure, networkHealth, monitoringEnabled, outputMonitoring } = state;
  if (!isVero) return '';
  if (veroFailure) return veroFailure.message;
  if (!networkHealth.online) return 'Network connection is unstable.';
  // With "Monitor" off, it concerns only films at the desk, and the mixer says it.
  if (!monitoringEnabled || outputMonitoring.phase !== 'error') return '';
  return outputMonitoring.message || 'Audio monitoring reported an error.';
};

/** Warns of trouble on air. Once closed, it appears again when its text changes. */
export const StreamWarning = () => {
  const trouble = useStudio(troubleOf);
  const { open, close } = useOpenMatters('stream', trouble ? [trouble] : []);
  if (open.length === 0) return null;
  return (
    <PassingNotice
      key={trouble}
      icon={TriangleAlert}
      tally="alert"
      title="Stream needs attention"
      text={friendlyConnectionError(trouble)}
      onDismiss={close}
    />
  );
};
