import { awaitSound, HEARD_AGAIN, type HeldSound } from '../../broadcast';
import { isBroadcasting, type Store, type StudioState, watch } from '../../runtime';
import { hasReceivingGuests } from './receivers';

type Given = HeldSound & { store: Store<StudioState> };

/**
 * After a reload, a browser keeps the page silent until the operator clicks it. Guests and the audience of a webinar
 * would see the show without sound, so this asks for the click. During a broadcast, the broadcast itself asks.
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
