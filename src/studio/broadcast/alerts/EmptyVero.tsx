import { TriangleAlert } from 'lucide-react';
import { Button, Notice } from '../../../ui';
import { isCompositionEmpty } from '../../composition';
import { useProgram } from '../../program';
import { useOpenMatters, useStore, useStudio } from '../../runtime';
import { useIsOnlyRecorded } from './useIsOnlyRecorded';

/** With two screens, Vero stays empty until the operator presses TAKE. */
export const useIsVeroEmpty = (): boolean => {
  const isEmpty = useStore(useProgram().onAir, ({ composition }) => isCompositionEmpty(composition));
  const takesByHand = useStudio(({ studioScreenMode, veroSync }) => studioScreenMode === 'studio' && !veroSync);
  return isEmpty && takesByHand;
};

/** For an operator who sees a picture on Preview and has not noticed that Vero is empty. */
export const EmptyVeroAlert = () => {
  const isEmpty = useIsVeroEmpty();
  const isPreviewEmpty = useStudio(isCompositionEmpty);
  const isVero = useStudio((state) => state.isVero);
  const isRecording = useStudio((state) => state.isRecordingLocal);
  const isOnlyRecorded = useIsOnlyRecorded();
  const { takeProgram } = useProgram().actions;
  const isWrong = isEmpty && !isPreviewEmpty && (isVero || isRecording);
  const { open, close } = useOpenMatters('empty-vero', isWrong ? ['empty'] : []);
  if (open.length === 0) return null;
  return (
    <Notice
      icon={TriangleAlert}
      tally="alert"
      title={isOnlyRecorded ? 'Your recording shows an empty picture' : 'Viewers see an empty picture'}
      text="What you see on Preview goes to Vero when you press TAKE."
      onDismiss={close}
    >
      <Button onClick={() => takeProgram()}>TAKE</Button>
    </Notice>
  );
};
