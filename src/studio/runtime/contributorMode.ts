import type { StudioState } from './state';

const CONTRIBUTING = ['joining', 'vero', 'recovering', 'disconnecting', 'error'];

/** While the Studio works for another production, its own is not to be managed. */
export const isContributing = ({ contributorSession }: Pick<StudioState, 'contributorSession'>): boolean =>
  CONTRIBUTING.includes(contributorSession.phase);
