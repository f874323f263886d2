/*
 * Declares the calls, messages and events of the `web-overlay` domain. The three library calls
 * belong to it as well, but name channels under `web-library:`, so a channel's prefix does not
 * always match its domain.
 */
import { event, message, openCall } from './declaration';

export const webOverlay = {
  domain: 'web-overlay',
  members: {
    open: openCall(),
    setUrl: openCall(),
    resize: openCall(),
    reload: openCall(),
    setRefresh: openCall(),
    setInteractive: openCall(),
    close: openCall(),
    stats: openCall(),
    openExternal: openCall(),
    sendInput: message<unknown>('web-overlay:input'),
    acknowledge: message<unknown>('web-overlay:ack'),
    listLibrary: openCall('web-library:list'),
    rememberPage: openCall('web-library:remember'),
    forgetPage: openCall('web-library:forget'),
    onFrame: event<unknown>(),
    onError: event<unknown>(),
  },
};
