import type { StudioState } from './state';

type Contributor = Pick<StudioState, 'contributorSession'>;

const CONTRIBUTING = ['joining', 'vero', 'recovering', 'disconnecting', 'error'];

/** This Studio is a guest in another production, so the operator cannot manage its own. */
export const isContributing = ({ contributorSession }: Contributor): boolean =>
  CONTRIBUTING.includes(contributorSession.phase);

/** The guest's canvas is sent at once, and the host decides what is on air. Not so with the operator's own phone. */
export const isInAnothersShow = (state: Contributor): boolean =>
  isContributing(state) && !state.contributorSession.isOwnPhone;
