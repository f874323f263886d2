/** A browser that offers nothing, asks nothing and fetches nothing by itself. */
export const quietSwitches = (): string[] => [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-sync',
  '--disable-quic',
  '--hide-crash-restore-bubble',
  // On a full disk it opens a box for each file that it cannot write.
  '--noerrdialogs',
  // The host decides when a page is loaded again. The browser's own attempt would look like closing the window.
  '--disable-auto-reload',
  // The browser keeps no secrets for us. It would ask a locked keyring for its own, and open no page until it answers.
  '--password-store=basic',
  // Chromium's own protection cannot start as root.
  ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
];

/** For trying something by hand, and for tests. */
export const switchesOfEnvironment = (): string[] =>
  (process.env.VARNELO_BROWSER_SWITCHES ?? '').split('\n').filter(Boolean);
