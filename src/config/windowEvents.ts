import type { ProductionRecord } from '../../bridge/guests/production';

/** What is asked of those who cannot be reached from here. The name is the whole contract. */
type StudioRequest =
  | 'varnelo:open-exit'
  | 'varnelo:request-logout'
  | 'varnelo:open-own-webinar'
  // To a window beside the main one, whose Studio loads again.
  | 'varnelo:studio-left'
  | 'varnelo:studio-back';
/** What some of them are about. */
type RequestDetail = { production?: ProductionRecord; inviteCode?: string };

/** Whether anybody has heard it. */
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
