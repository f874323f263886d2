import { TriangleAlert } from 'lucide-react';
import { Button, Notice } from '../../../ui';
import { isScreenSourceConnected, useCapture } from '../../capture';
import { isLayerSeen } from '../../composition';
import { useProgram } from '../../program';
import { useStore, useStudio } from '../../runtime';
import { canvasesOf, useCanvas } from '../../scenes';
import { useBroadcast } from '../createBroadcast';

/** Without a click, a browser does not resume a screen share. */
const useLostShare = () => {
  const onVero = useStore(useProgram().onAir, ({ composition }) => composition.screenShares);
  const { getScreenShareStream } = useCanvas().actions;
  return useStudio((state) => {
    // The record on Vero is as old as the last TAKE.
    const shares = canvasesOf(state).flatMap(({ screenShares }) => screenShares);
    return onVero
      .filter(isLayerSeen)
      .flatMap(({ id }) => shares.find((share) => share.id === id) ?? [])
      .find((share) => !isScreenSourceConnected(share, getScreenShareStream(share.id)));
  });
};

const GapText = ({ seconds }: { seconds: number }) => {
  const { dismissVeroGap } = useBroadcast().actions;
  const { beginRelink, openScreenSourcePicker } = useCapture().actions;
  const lost = useLostShare();
  const gap = `Viewers saw nothing for ${seconds} seconds.`;
  return (
    <Notice
      icon={TriangleAlert}
      tally="alert"
      title="Studio stopped while you were on air"
      text={
        lost
          ? `${gap} Your broadcast is back, but “${lost.name}” is missing until you share it again.`
          : `${gap} Your broadcast is back, with the same picture, sound and destinations.`
      }
      onDismiss={dismissVeroGap}
    >
      {lost && (
        <Button
          onClick={() => {
            beginRelink({ kind: 'screen', slotId: lost.id, isForViewers: true });
            void openScreenSourcePicker(lost.captureKind);
          }}
        >
          Share again
        </Button>
      )}
    </Notice>
  );
};

/** The page died on air, and its successor resumed. The notice stays until it is closed, for an operator who was away. */
export const GapNotice = () => {
  const seconds = useStudio((state) => state.veroGapSeconds);
  return seconds !== null && <GapText seconds={seconds} />;
};
