import { type Store, watch, watchFields } from '../../../store';
import { isWebinarOpen } from '../../guests';
import type { StudioState } from '../../runtime';
import type { WebinarSettingsStore } from '../settings';

/** A segment ends with its webinar. After a restart it runs on when the room has stayed open, and only then. */
export const followRoom = (store: Store<StudioState>, settings: WebinarSettingsStore): (() => void) => {
  let isKnown = false;
  const look = () => {
    const state = store.getState();
    // An answer may come without the room, which is open all the same.
    if (isKnown || !(state.remoteProduction?.webinar || state.isGuestListRead)) return;
    isKnown = true;
    if (isWebinarOpen(state)) settings.resumeSegment();
    // Else it would run on after the next restart, in another webinar.
    else if (settings.store.getState().agendaCurrentId === null) settings.setCurrentSegment(null);
  };
  const stops = [
    watch(store, isWebinarOpen, (isOpen) => {
      if (!isOpen) settings.setCurrentSegment(null);
    }),
    watchFields(store, ['remoteProduction', 'isGuestListRead'], look),
  ];
  look();
  return () => {
    for (const stop of stops) stop();
  };
};
