/** What waits for the account to have a nickname and a category. */
export type HandleRequest = { actionLabel: string; onReady: () => void; onCancel?: () => void };

/** At most one waits. Whoever asks next takes its place; a callback may ask again at once. */
const createHandleRequests = () => {
  const listeners = new Set<() => void>();
  let pending: HandleRequest | undefined;
  const replace = (next: HandleRequest | undefined): HandleRequest | undefined => {
    const before = pending;
    pending = next;
    for (const listener of [...listeners]) listener();
    return before;
  };
  return {
    getState: () => pending,
    subscribe: (listener: () => void) => {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
    request: (request: HandleRequest) => replace(request)?.onCancel?.(),
    ready: () => replace(undefined)?.onReady(),
    cancel: () => replace(undefined)?.onCancel?.(),
  };
};
export const handleRequestStore = createHandleRequests();
