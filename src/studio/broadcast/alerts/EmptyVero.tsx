import { TriangleAlert } from 'lucide-react';
import { Button, Notice } from '../../../ui';
import { type Composition, isCompositionEmpty } from '../../composition';
import { useProgram } from '../../program';
import { type StudioState, useOpenMatters, useStore, useStudio } from '../../runtime';
import { MASTER_CHANNEL } from '../../sound';
import { useIsOnlyRecorded } from './useIsOnlyRecorded';

type Modes = Pick<StudioState, 'studioScreenMode' | 'veroSync'>;
const isVeroEmpty = ({ studioScreenMode, veroSync }: Modes, shown: Composition): boolean =>
  studioScreenMode === 'studio' && !veroSync && isCompositionEmpty(shown);

/** With two screens, Vero stays empty until the operator presses TAKE. */
export const useIsVeroEmpty = (): boolean => {
  const shown = useStore(useProgram().onAir, ({ composition }) => composition);
  return useStudio((state) => isVeroEmpty(state, shown));
};

/** In a closed session, with Vero muted, an empty scene is meant, and TAKE would show the people on Preview. */
export const isEmptyByMistake = (state: StudioState, shown: Composition): boolean =>
  (state.isVero || state.isRecordingLocal) &&
  isVeroEmpty(state, shown) &&
  !isCompositionEmpty(state) &&
  !state.channels[MASTER_CHANNEL]?.muted;

/** For an operator who sees a picture on Preview and has not noticed that Vero is empty. */
export const EmptyVeroAlert = () => {
  const { onAir, actions } = useProgram();
  const shown = useStore(onAir, ({ composition }) => composition);
  const isWrong = useStudio((state) => isEmptyByMistake(state, shown));
  const isOnlyRecorded = useIsOnlyRecorded();
  const { open, close } = useOpenMatters('empty-vero', isWrong ? ['empty'] : []);
  if (open.length === 0) return null;
  return (
    <Notice
      isUrgent
      icon={TriangleAlert}
      tally="alert"
      title={isOnlyRecorded ? 'Your recording shows an empty picture' : 'Viewers see an empty picture'}
      text="What you see on Preview goes to Vero when you press TAKE."
      onDismiss={close}
    >
      <Button onClick={() => actions.takeProgram()}>TAKE</Button>
    </Notice>
  );
};
