/** What distant parts of the page ask of each other. The name is the whole contract. */
export type StudioRequests = {
  'varnelo:open-update': undefined;
  'varnelo:open-support': undefined;
  'varnelo:open-exit': undefined;
  'varnelo:open-whats-new': undefined;
  'varnelo:request-logout': undefined;
  'varnelo:open-source-filters': { kind: 'camera' | 'media'; id: string };
  'varnelo:open-camera-picker': undefined;
  'varnelo:invite-guest': undefined;
  'varnelo:edit-media-source': { id: string };
  'varnelo:edit-text-source': { id: string };
  'varnelo:edit-web-overlay': { id: string };
  'varnelo:open-telegram-connect': undefined;
};

type Detail<Name extends keyof StudioRequests> = StudioRequests[Name];

export const requestOfStudio = <Name extends keyof StudioRequests>(
  name: Name,
  ...[detail]: Detail<Name> extends undefined ? [] : [detail: Detail<Name>]
): void => {
  dispatch(name, detail);
};

type Dispatch = (name: string, detail: unknown) => void;
let dispatch: Dispatch = (name, detail) => window.dispatchEvent(new CustomEvent(name, { detail }));

/** For a window beside the main one: what its parts ask is heard there. */
export const sendStudioRequestsTo = (studio: Dispatch): void => {
  dispatch = studio;
};

export const onStudioRequest = <Name extends keyof StudioRequests>(
  name: Name,
  listener: (detail: Detail<Name>) => void,
): (() => void) => {
  const hear = (event: Event) => listener((event as CustomEvent<Detail<Name>>).detail);
  window.addEventListener(name, hear);
  return () => window.removeEventListener(name, hear);
};

export const openTelegramConnect = (): void => {
  if (typeof window !== 'undefined') requestOfStudio('varnelo:open-telegram-connect');
};
