const TAKEN_OVER = [
  'varnelo',
  'varneloRuntimeEnvironment',
  'varneloLocalServers',
  'varneloLocalMediaPath',
  'varneloPictureAddress',
];

/** A window beside the main one has no bridge of its own: it works with the one of the page that has opened it. */
export const takeOverBridge = (): void => {
  const studio = window.opener as Record<string, unknown> | null;
  // Read each time: a browser's window stays while the Studio's page loads again, and brings a new one.
  for (const name of TAKEN_OVER) Object.defineProperty(window, name, { get: () => studio?.[name], enumerable: true });
};
