import { type Store, watch } from '../../../store';
import { isWebinarOpen } from '../../guests';
import type { StudioState } from '../../runtime';
import type { WebinarSettingsStore } from '../settings';

/** A segment ends with its webinar. After a restart it runs on when the room has stayed open, and only then. */
export const followRoom = (store: Store<StudioState>, settings: WebinarSettingsStore): (() => void) => {
  let isKnown = false;
  const look = () => {
    const state = store.getState();
    if (isKnown || !state.remoteProduction) return;
    isKnown = true;
    if (isWebinarOpen(state)) settings.resumeSegment();
    // Else it would run on after the next restart, in another webinar.
    else if (settings.store.getState().agendaCurrentId === null) settings.setCurrentSegment(null);
  };
  const stops = [
    watch(store, isWebinarOpen, (isOpen) => {
      if (!isOpen) settings.setCurrentSegment(null);
    }),
    watch(store, ({ remoteProduction }) => remoteProduction, look),
  ];
  look();
  return () => {
    for (const stop of stops) stop();
  };
};
