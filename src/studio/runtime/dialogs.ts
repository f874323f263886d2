import { createStore } from '../../store';
import { createArea } from './areas';

/** Dialogs that can be opened from anywhere. `Dialogs.tsx` has a row for each name. */
export type DialogName =
  'exit' | 'invite' | 'join' | 'windows' | 'webinarIntro' | 'scheduleWebinar' | 'plannedWebinars';

export const createDialogs = () => {
  const open = createStore<readonly DialogName[]>([]);
  return {
    /** In the order in which they were opened. */
    open,
    actions: {
      openDialog: (name: DialogName) => open.update((names) => (names.includes(name) ? names : [...names, name])),
      closeDialog: (name: DialogName) => open.update((names) => names.filter((other) => other !== name)),
    },
  };
};
export type DialogActions = ReturnType<typeof createDialogs>['actions'];
export const useDialogs = createArea<ReturnType<typeof createDialogs>>('dialogs');
