import { TriangleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { Button, Notice } from '../../../ui';
import { isCompositionEmpty } from '../../composition';
import { isGuestLayer, newToVero, type OnAir, type TakesLearned, useProgram } from '../../program';
import { isCanvasOnVero, type StudioState, useOpenMatters, useStore, useStudio } from '../../runtime';
import { MASTER_CHANNEL } from '../../sound';
import { useIsOnlyRecorded } from './useIsOnlyRecorded';

/** After so many TAKEs that changed what viewers see, the operator knows what TAKE is for. */
const TAKES_TO_LEARN = 2;
const NAMES = new Intl.ListFormat('en-GB');

type Kind = keyof TakesLearned;

/** What only Preview shows. The names are one text: a new list at each change of the state would draw this again. */
export const namesNotOnVero = (
  state: StudioState,
  { composition, sceneId }: Pick<OnAir, 'composition' | 'sceneId'>,
  kind: Kind,
): string => {
  const isWatched = (state.isVero || state.isRecordingLocal) && !isCanvasOnVero(state);
  // While Vero is muted, people may believe that nobody sees them either.
  if (!isWatched || state.channels[MASTER_CHANNEL]?.muted) return '';
  // Another scene is still being prepared, and an empty Vero has a notice of its own.
  if (state.activeScene !== sceneId || isCompositionEmpty(composition)) return '';
  if (state.takesLearned[kind] >= TAKES_TO_LEARN) return '';
  const layers = newToVero(state, composition).filter((layer) => isGuestLayer(layer) === (kind === 'guests'));
  return layers.map(({ name }) => (kind === 'guests' ? name : `“${name}”`)).join('\n');
};

type WaitingProps = { kind: Kind; title: (names: string, isOne: boolean) => ReactNode };

const Waiting = ({ kind, title }: WaitingProps) => {
  const program = useProgram();
  const onAir = useStore(program.onAir, (now) => now);
  const waiting = useStudio((state) => namesNotOnVero(state, onAir, kind));
  const names = waiting ? waiting.split('\n') : [];
  const { open, close } = useOpenMatters(`not-on-vero-${kind}`, names);
  if (open.length === 0) return null;
  return (
    <Notice
      icon={TriangleAlert}
      tally="alert"
      title={title(NAMES.format(names), names.length === 1)}
      text="What you see on Preview goes to Vero when you press TAKE."
      onDismiss={close}
    >
      <Button onClick={() => program.actions.takeProgram()}>TAKE</Button>
    </Notice>
  );
};

/** For a beginner who talks about something that only Preview shows. */
export const NotOnVero = () => {
  const isOnlyRecorded = useIsOnlyRecorded();
  return (
    <>
      <Waiting kind="sources" title={(names, isOne) => `${names} ${isOne ? 'is' : 'are'} not on Vero yet`} />
      <Waiting
        kind="guests"
        title={(names) => `${isOnlyRecorded ? 'Your recording does' : 'Viewers do'} not see or hear ${names} yet`}
      />
    </>
  );
};
