import { TriangleAlert } from 'lucide-react';
import { Notice } from '../../../ui';
import { useStudio } from '../../runtime';
import { useBroadcast } from '../createBroadcast';

/** A page has died on air and another has gone on. Whoever was away must learn of it, so it stays until it is closed. */
export const GapNotice = () => {
  const seconds = useStudio((state) => state.veroGapSeconds);
  const { dismissVeroGap } = useBroadcast().actions;
  if (seconds === null) return null;
  return (
    <Notice
      icon={TriangleAlert}
      tally="alert"
      title="The Studio stopped while you were on air"
      text={`Nothing went out for ${seconds} seconds. Your broadcast has gone on by itself, with the same picture, sound and destinations.`}
      onDismiss={dismissVeroGap}
    />
  );
};
