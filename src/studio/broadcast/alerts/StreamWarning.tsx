import { TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import { friendlyConnectionError, PassingNotice } from '../../../ui';
import { type StudioState, useStudio } from '../../runtime';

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
  const [closed, setClosed] = useState('');
  if (closed && closed !== trouble) setClosed('');
  if (!trouble || trouble === closed) return null;
  return (
    <PassingNotice
      key={trouble}
      icon={TriangleAlert}
      tally="alert"
      title="Stream needs attention"
      text={friendlyConnectionError(trouble)}
      onDismiss={() => setClosed(trouble)}
    />
  );
};
