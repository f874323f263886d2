const TAKEN_OVER = [
  'varnelo',
  'varneloRuntimeEnvironment',
  'varneloLocalServers',
  'varneloLocalMediaPath',
  'varneloPictureAddress',
];

/** Windows beside the main one have no bridge of their own. They use that of the page that opened them. */
export const takeOverBridge = (): void => {
  const studio = window.opener as Record<string, unknown> | null;
  // Read each time: in a browser, the window stays open while the Studio's page reloads and gets a new bridge.
  for (const name of TAKEN_OVER) Object.defineProperty(window, name, { get: () => studio?.[name], enumerable: true });
};
