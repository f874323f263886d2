import { TriangleAlert } from 'lucide-react';
import { friendlyConnectionError, PassingNotice } from '../../../ui';
import { type StudioState, useOpenMatters, useStudio } from '../../runtime';

const troubleOf = ({ isVero, veroFailure, networkHealth, outputMonitoring }: StudioState): string => {
  if (!isVero) return '';
  if (veroFailure) return veroFailure.message;
  if (!networkHealth.online) return 'Network connection is unstable.';
  if (outputMonitoring.phase !== 'error') return '';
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
