/** Switches for a browser that offers nothing, asks nothing and downloads nothing by itself. */
export const quietSwitches = (): string[] => [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--hide-crash-restore-bubble',
  // Without it, a full disk makes the browser show an error dialog for each file that it cannot write.
  '--noerrdialogs',
  // The host decides when to reload a page. An automatic reload by the browser would look like closing the window.
  '--disable-auto-reload',
  // The browser stores no secrets for us. Otherwise it would ask a locked keyring for its own, and open no page until
  // that answers.
  '--password-store=basic',
  // Chromium's sandbox cannot start as root.
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
];

/** Additional switches, for manual experiments and for tests. */
export const switchesOfEnvironment = (): string[] =>
  (process.env.VARNELO_BROWSER_SWITCHES ?? '').split('\n').filter(Boolean);
