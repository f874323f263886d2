/*
 * Offers the two modes as segments and decides what a press leads to. Going back to the studio is
 * a request to leave, while going to the webinar switches at once or, until the introduction has
 * been seen, opens that first.
 */
import { Segments } from '../../ui';
import { isContributing, type StudioState, useDialogs, useStudio, useStudioStore } from '../runtime';
import { switchBlockerOf } from '../systems';
import { useWebinar } from './createWebinar';

/** In a webinar, the switch always stays: it is the way back. */
const isOffered = (state: StudioState): boolean => state.system === 'varbinar' || !isContributing(state);

/** Switches between Studio's own production and the webinar. */
export const ModeSwitch = () => {
  const store = useStudioStore();
  const system = useStudio((state) => state.system);
  const isShown = useStudio(isOffered);
  const blocker = useStudio(switchBlockerOf);
  const { settings, actions } = useWebinar();
  const { openDialog } = useDialogs().actions;
  // Stays below the hooks, which React needs in the same order at every drawing.
  if (!isShown) return null;

  const change = (next: typeof system) => {
    // Asks the store and not the drawn `system`, which may be out of date by the time of the
    // press.
    if (next === store.getState().system) return;
    if (next === 'studio') actions.requestLeave();
    else if (settings.getState().introSeen) actions.switchSystem('varbinar');
    else openDialog('webinarIntro');
  };
  // Spread into the option that is not in use, so a blocker disables the way over and explains it
  // there.
  const other = { ...(blocker && { hint: blocker, isDisabled: true }) };
  return (
    <Segments
      label="Studio mode"
      className="webinar-switch"
      options={[
        { value: 'studio', label: 'VarNelo', ...(system === 'varbinar' && other) },
        { value: 'varbinar', label: 'Webinar', ...(system === 'studio' && other) },
      ]}
      value={system}
      onChange={change}
      isChosenByPress
    />
  );
};
