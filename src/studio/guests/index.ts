import './guests.css';

export { createGuests, type Guests, useGuests } from './createGuests';
export { InviteContributorDialog } from './invite/InviteContributorDialog';
export { BackstageNotice } from './notices/BackstageNotice';
export { CameraOffNotice } from './notices/CameraOffNotice';
export { GuestFace } from './notices/GuestFace';
export { JoinRequest } from './notices/JoinRequest';
export { ShareRequest } from './notices/ShareRequest';
export { hasReceivingGuests } from './onAir/receivers';
export { oneMore } from './oneMore';
export { wordsOf } from './productionCalls';
export { GuestRoom } from './room/GuestRoom';
export { guestsPart, isWebinarOpen } from './state';
