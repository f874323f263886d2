import type { PageInstead } from '../src/insteadOfStudio';
import { startHost } from './main';
import { isPhone } from './phone';
import { hasStorage, isSupported } from './support';

/** The local service accepts calls only from pages on its usual port. */
const isRefusedByLocalService = (): boolean =>
  document.querySelector('meta[name="varnelo-local-settings"]') !== null && window.location.port !== '4173';

const pageInstead = (): PageInstead | undefined => {
  if (/^\/guest\/*$/.test(window.location.pathname)) return 'guest';
  const { userAgent, maxTouchPoints } = navigator;
  const hasCoarsePointer = window.matchMedia('(pointer: coarse)').matches;
  if (isPhone({ userAgent, maxTouchPoints, hasCoarsePointer, screen: window.screen })) return 'phone';
  if (!isSupported()) return 'otherBrowser';
  if (isRefusedByLocalService()) return 'otherPort';
  return hasStorage() ? undefined : 'noStorage';
};

const instead = pageInstead();
if (instead) {
  const { showInstead } = await import('../src/insteadOfStudio');
  showInstead(instead);
} else {
  // The pages read the host's data as soon as they are loaded.
  await startHost();
  await import('../src/main');
}
