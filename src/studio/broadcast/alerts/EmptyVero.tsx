import { TriangleAlert } from 'lucide-react';
import { Button, Notice } from '../../../ui';
import { isCompositionEmpty, isSceneBlank } from '../../composition';
import { useProgram } from '../../program';
import { type StudioState, useOpenMatters, useStore, useStudio } from '../../runtime';
import { type Hearing, isRoomClosed, useSound } from '../../sound';
import { useIsOnlyRecorded } from './useIsOnlyRecorded';

/** With two screens, Vero stays empty until the operator presses TAKE. */
export const useIsVeroEmpty = (): boolean => {
  const isEmpty = useStore(useProgram().onAir, ({ composition }) => isCompositionEmpty(composition));
  const takesByHand = useStudio(({ studioScreenMode, veroSync }) => studioScreenMode === 'studio' && !veroSync);
  return isEmpty && takesByHand;
};

/**
 * In a closed session, an empty scene is meant, and TAKE would show the people on Preview. Nobody is on Vero, so those on
 * Preview say whose voices the viewers hear.
 */
export const isTakeMissing = (state: StudioState, channels: Hearing['channels']): boolean =>
  (state.isVero || state.isRecordingLocal) && !isSceneBlank(state) && !isRoomClosed(channels, state);

/** For an operator who sees a picture on Preview and has not noticed that Vero is empty. */
export const EmptyVeroAlert = () => {
  const isEmpty = useIsVeroEmpty();
  const channels = useStore(useSound().hearing, (hearing) => hearing.channels);
  const isMissing = useStudio((state) => isTakeMissing(state, channels));
  const isOnlyRecorded = useIsOnlyRecorded();
  const { takeProgram } = useProgram().actions;
  const { open, close } = useOpenMatters('empty-vero', isEmpty && isMissing ? ['empty'] : []);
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
