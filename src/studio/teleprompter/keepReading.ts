import { type Store, watch } from '../../store';
import { isWebinarOpen } from '../guests';
import type { StudioState } from '../runtime';
import type { Teleprompter } from './createTeleprompter';

const KEY = 'varnelo-reading';

type Given = {
  store: Store<StudioState>;
  teleprompter: Pick<Teleprompter, 'motion' | 'moment' | 'goOn'>;
  /** Of the window: it outlives a page, and nothing else. */
  storage: Pick<Storage, 'getItem' | 'setItem' | 'removeItem'>;
};

/** The host of a webinar whose page has died reads on where they were. Of a broadcast the next page is told everything. */
export const keepReading = ({ store, teleprompter, storage }: Given): (() => void) => {
  const forget = () => storage.removeItem(KEY);
  const left = storage.getItem(KEY);
  forget();
  if (left) teleprompter.goOn(JSON.parse(left));

  const keep = () => {
    if (isWebinarOpen(store.getState())) storage.setItem(KEY, JSON.stringify(teleprompter.moment()));
    else forget();
  };
  const stops = [watch(store, isWebinarOpen, keep), teleprompter.motion.subscribe(keep), forget];
  return () => {
    for (const stop of stops) stop();
  };
};
