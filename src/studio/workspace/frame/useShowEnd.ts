import { useBroadcast, within } from '../../broadcast';
import { useGuests } from '../../guests';
import { isBroadcasting, useStudioStore } from '../../runtime';
import { useWebinar } from '../../webinar';

/** After this time, Studio closes even if the service has not answered. */
const GOODBYE_WITHIN_MS = 2000;

/** Ends the broadcast and the webinar before Studio closes or the operator signs out, so that nobody waits for them. */
export const useShowEnd = (): (() => Promise<unknown>) => {
  const store = useStudioStore();
  const { stopSending } = useBroadcast().actions;
  const { whenProductionEnded } = useGuests();
  const { closeForExit } = useWebinar().actions;
  return () => {
    if (isBroadcasting(store.getState())) stopSending();
    return within(GOODBYE_WITHIN_MS, Promise.all([whenProductionEnded(), closeForExit()]));
  };
};
