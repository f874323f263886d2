import { RefreshCw } from 'lucide-react';
import { Notice } from '../../../ui';
import { isRoomReached } from '../../guests';
import { useStudio } from '../../runtime';

/** The line above the stage says so, too, but another window or a dialog may hide it. */
export const UnreachedRoomNotice = () => {
  const isReached = useStudio(isRoomReached);
  if (isReached) return null;
  return (
    <Notice icon={RefreshCw} tally="alert" title="The room sees and hears nothing" text="Studio is reconnecting." />
  );
};
