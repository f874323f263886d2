import { TriangleAlert } from 'lucide-react';
import { Button, Notice } from '../../../ui';
import { isScreenSourceConnected, useCapture } from '../../capture';
import { useStudio } from '../../runtime';
import { useCanvas } from '../../scenes';
import { useBroadcast } from '../createBroadcast';

/** A browser takes up no share without a press. */
const useLostShare = () => {
  const shares = useStudio((state) => state.screenShares);
  const { getScreenShareStream } = useCanvas().actions;
  return shares.find((share) => !isScreenSourceConnected(share, getScreenShareStream(share.id)));
};

const GapText = ({ seconds }: { seconds: number }) => {
  const { dismissVeroGap } = useBroadcast().actions;
  const { beginRelink, openScreenSourcePicker } = useCapture().actions;
  const lost = useLostShare();
  const gap = `Nothing went out for ${seconds} seconds.`;
  return (
    <Notice
      icon={TriangleAlert}
      tally="alert"
      title="Studio stopped while you were on air"
      text={
        lost
          ? `${gap} Your broadcast has resumed, but “${lost.name}” is missing until you share it again.`
          : `${gap} Your broadcast has resumed with the same picture, sound and destinations.`
      }
      onDismiss={dismissVeroGap}
    >
      {lost && (
        <Button
          onClick={() => {
            beginRelink({ kind: 'screen', slotId: lost.id });
            void openScreenSourcePicker(lost.captureKind);
          }}
        >
          Share again
        </Button>
      )}
    </Notice>
  );
};

/** A page has died on air and another has gone on. Whoever was away must learn of it, so it stays until it is closed. */
export const GapNotice = () => {
  const seconds = useStudio((state) => state.veroGapSeconds);
  return seconds !== null && <GapText seconds={seconds} />;
};
