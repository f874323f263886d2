/*
 * Warns with a single notice, however many windows stand still, and words it for one or for
 * several. The names themselves are the matters that `useOpenMatters` tracks, so the title lists
 * only those it gives back as open.
 */
import { TriangleAlert } from 'lucide-react';
import { Notice } from '../../../ui';
import { useCapture } from '../../capture';
import { useOpenMatters, useStore } from '../../runtime';
import { useIsOnlyRecorded } from './useIsOnlyRecorded';

/**
 * Joins three names as “A”, “B” and “C”.
 */
const NAMES = new Intl.ListFormat('en-GB');

/** Windows that viewers see and the operator has minimised, such as a match behind its own commentary. */
export const HiddenWindowNotice = () => {
  const { open, close } = useOpenMatters(
    'hidden-windows',
    useStore(useCapture().hiddenOnVero, (names) => names),
  );
  const isOnlyRecorded = useIsOnlyRecorded();
  // This return stays below the hooks, because React needs the same hooks in each render.
  if (open.length === 0) return null;
  const who = isOnlyRecorded ? 'Your recording shows' : 'Viewers see';
  return (
    <Notice
      icon={TriangleAlert}
      tally="alert"
      title={`${who} a still picture of ${NAMES.format(open.map((name) => `“${name}”`))}`}
      text={
        open.length === 1
          ? 'Its window is minimized or on another workspace. Open it again.'
          : 'Their windows are minimized or on another workspace. Open them again.'
      }
      onDismiss={close}
    />
  );
};
