import { awaitSound, HEARD_AGAIN, type HeldSound } from '../../broadcast';
import { isBroadcasting, type Store, type StudioState, watch } from '../../runtime';
import { hasReceivingGuests } from './receivers';

type Given = HeldSound & { store: Store<StudioState> };

/**
 * Guests, and the audience of a webinar, see the show of a page that was loaded again without any press, and would hear
 * nothing of it. A broadcast asks for the press itself.
 */
export const letGuestsHear = ({ store, ...sound }: Given): (() => void) => {
  let isOver = false;
  let isAsking = false;
  const isWanted = () => !isOver && hasReceivingGuests(store.getState()) && !isBroadcasting(store.getState());
  const follow = async () => {
    if (isAsking || !isWanted()) return;
    isAsking = true;
    await awaitSound(sound, { notice: HEARD_AGAIN, isWanted });
    isAsking = false;
  };
  const stop = watch(store, isWanted, follow);
  void follow();
  return () => {
    isOver = true;
    stop();
  };
};
