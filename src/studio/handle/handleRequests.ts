import { createStore } from '../../store';
import { createArea } from '../runtime';

/** What waits for the account to have a nickname and a category. */
export type HandleRequest = { actionLabel: string; onReady: () => void; onCancel?: () => void };

/** At most one waits. Whoever asks next takes its place; a callback may ask again at once. */
export const createHandleRequests = () => {
  const store = createStore<HandleRequest | undefined>(undefined);
  const replace = (next: HandleRequest | undefined): HandleRequest | undefined => {
    const before = store.getState();
    store.update(() => next);
    return before;
  };
  return {
    store,
    actions: {
      requestHandle: (request: HandleRequest) => replace(request)?.onCancel?.(),
      handleChosen: () => replace(undefined)?.onReady(),
      cancelHandleRequest: () => replace(undefined)?.onCancel?.(),
    },
  };
};
export const useHandleRequests = createArea<ReturnType<typeof createHandleRequests>>('handleRequests');
