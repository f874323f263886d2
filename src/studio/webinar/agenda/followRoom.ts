import { type Store, watch, watchFields } from '../../../store';
import { isWebinarOpen } from '../../guests';
import type { StudioState } from '../../runtime';
import type { WebinarSettingsStore } from '../settings';

/** Ends the running segment with its webinar. After a restart, it resumes only if the room has stayed open. */
export const followRoom = (store: Store<StudioState>, settings: WebinarSettingsStore): (() => void) => {
  let isKnown = false;
  const look = () => {
    const state = store.getState();
    // Some answers leave the room out although it is open, so wait for the list of guests.
    if (isKnown || !(state.remoteProduction?.webinar || state.isGuestListRead)) return;
    isKnown = true;
    if (isWebinarOpen(state)) settings.resumeSegment();
    // Clear the stored segment, or it would resume after the next restart, in another webinar.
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
