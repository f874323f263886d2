import { createStore } from '../../../store';

/** The subject of the open "Routing" dialog: a channel, a guest's bus, or "group:" and a group. */
export const createRoutingRequest = () => {
  const request = createStore<{ source: string } | null>(null);
  return {
    request,
    actions: {
      openRouting: (source: string): void => request.update(() => ({ source })),
      closeRouting: (): void => request.update(() => null),
    },
  };
};
