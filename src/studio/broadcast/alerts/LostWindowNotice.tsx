import { TriangleAlert } from 'lucide-react';
import { Button, Notice } from '../../../ui';
import { useCapture } from '../../capture';
import { useStore } from '../../runtime';
import { useIsOnlyRecorded } from './useIsOnlyRecorded';

/** Each window that closed while viewers saw it, such as a game that opens a new one in the middle of a match. */
export const LostWindowNotice = () => {
  const { lostToViewers, actions } = useCapture();
  const lost = useStore(lostToViewers, (shares) => shares);
  const isOnlyRecorded = useIsOnlyRecorded();
  return lost.map((share) => (
    <Notice
      key={share.id}
      icon={TriangleAlert}
      tally="alert"
      title={`${isOnlyRecorded ? 'Your recording no longer shows' : 'Viewers no longer see'} “${share.desktopSourceName || share.name}”`}
      text="Its window was closed. “Reconnect” puts it back on Vero at once."
    >
      <Button onClick={() => void actions.reconnectForViewers(share)}>Reconnect</Button>
    </Notice>
  ));
};
