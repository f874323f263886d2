import { onStudioRequest, requestOfStudio } from '../../config/windowEvents';

/** Opens the dialog that invites guests, from anywhere in the page and in the windows beside it. */
export const requestContributorInvite = (): void => requestOfStudio('varnelo:invite-guest');

export const onContributorInviteRequest = (listener: () => void): (() => void) =>
  onStudioRequest('varnelo:invite-guest', listener);
