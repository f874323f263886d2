import { startHost } from './main';
import { isSupported } from './support';

// The pages read what the host tells them as soon as they are loaded.
if (isSupported()) {
  await startHost();
  await import('../src/main');
} else await import('../src/otherBrowser');
