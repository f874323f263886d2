import type { StudioState } from './state';

type Contributor = Pick<StudioState, 'contributorSession'>;

const CONTRIBUTING = ['joining', 'vero', 'recovering', 'disconnecting', 'error'];

/** While the Studio works for another production, its own is not to be managed. */
export const isContributing = ({ contributorSession }: Contributor): boolean =>
  CONTRIBUTING.includes(contributorSession.phase);

/** There every edit is sent at once, and the host decides what is on air. */
export const isInAnothersShow = (state: Contributor): boolean =>
  isContributing(state) && !state.contributorSession.isOwnPhone;
