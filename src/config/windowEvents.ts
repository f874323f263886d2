/** What is asked of those who cannot be reached from here. The name is the whole contract. */
type StudioRequest =
  | 'varnelo:open-exit'
  | 'varnelo:request-logout'
  | 'varnelo:open-own-webinar'
  | 'varnelo:open-rtmp-input'
  | 'varnelo:check-rtmp-input';

export const requestOfStudio = (name: StudioRequest, detail?: object): void => {
  window.dispatchEvent(new CustomEvent(name, { detail }));
};

export const onStudioRequest = (name: StudioRequest, listener: () => void): (() => void) => {
  window.addEventListener(name, listener);
  return () => window.removeEventListener(name, listener);
};
