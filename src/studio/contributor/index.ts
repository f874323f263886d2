import './contributor.css';

export { ContributorRail } from './ContributorRail';
export { type Contributor, createContributor, useContributor } from './createContributor';
export { InvitationRequest } from './InvitationRequest';
export { JoinButton } from './JoinButton';
export { JoinProduction } from './JoinProduction';
export { OwnPhoneStrip } from './OwnPhoneStrip';
export { joinsPhoneFromHere, setJoinsPhoneFromHere } from './phoneChoice';
