import './guests.css';

export { isWebinarOpen } from '../remote';
export { createGuests, type Guests, useGuests } from './createGuests';
export { InviteContributorDialog } from './invite/InviteContributorDialog';
export { linkWarning } from './inviteLinks';
export type { InviteNeeds } from './invites';
export { asksForNickname } from './invites';
export { mergeMessages } from './mergeMessages';
export { BackstageNotice } from './notices/BackstageNotice';
export { CameraOffNotice } from './notices/CameraOffNotice';
export { GuestFace } from './notices/GuestFace';
export { JoinRequest } from './notices/JoinRequest';
export { ShareRequest } from './notices/ShareRequest';
export { letGuestsHear } from './onAir/heldSound';
export { keepConnected } from './onAir/keepConnected';
export { hasReceivingGuests } from './onAir/receivers';
export { oneMore } from './oneMore';
export { type AskProduction, createProductionCalls, RefusedCall, wordsOf } from './productionCalls';
export { GuestRoom } from './room/GuestRoom';
export { useAction } from './room/useAction';
export {
  guestsPart,
  hearingProblem,
  isRoomReached,
  leadsProduction,
  openProductionId,
  outlivesBroadcast,
} from './state';
