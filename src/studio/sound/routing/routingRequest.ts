import { createStore } from '../../../store';

/** What "Routing" is open about: a channel, a guest's bus, "group:" and a group, or nothing in particular. */
export const routingRequest = createStore<{ source: string } | null>(null);

export const openRouting = (source = ''): void => routingRequest.update(() => ({ source }));
export const closeRouting = (): void => routingRequest.update(() => null);
