import { createStore } from '../../store';
import { createArea } from '../runtime';

/** An action that has to wait until the account has a username and a category. */
export type HandleRequest = { actionLabel: string; onReady: () => void; onCancel?: () => void };

/** Holds one request at a time. A new one replaces and cancels the one before. A callback may make a new request. */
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
