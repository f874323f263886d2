import type { ProductionRecord } from '../../bridge/guests/production';

/** Events for code that the sender may not import, such as from `App` to the Studio. */
type StudioRequest =
  | 'varnelo:open-exit'
  | 'varnelo:request-logout'
  | 'varnelo:open-own-webinar'
  // These two go to the further windows while the main window reloads.
  | 'varnelo:studio-left'
  | 'varnelo:studio-back';
/** Some of these events have details. */
type RequestDetail = { production?: ProductionRecord; inviteCode?: string };

/** Returns true if there was a listener. */
export const requestOfStudio = (name: StudioRequest, detail?: RequestDetail): boolean =>
  !window.dispatchEvent(new CustomEvent(name, { detail, cancelable: true }));

export const onStudioRequest = (name: StudioRequest, listener: (detail: RequestDetail) => void): (() => void) => {
  const hear = (event: Event) => {
    event.preventDefault();
    listener((event as CustomEvent<RequestDetail | null>).detail ?? {});
  };
  window.addEventListener(name, hear);
  return () => window.removeEventListener(name, hear);
};
