import type { StudioState } from '../runtime';
import { isAttendee, isOnStage } from './attendees';
import type { GuestRelay } from './relay';

export const isWebinarOpen = ({ remoteProduction }: Pick<StudioState, 'remoteProduction'>): boolean =>
  remoteProduction?.status !== 'ended' &&
  remoteProduction?.webinar?.enabled === true &&
  remoteProduction.webinar.state === 'open';

/**
 * What a guest has in the production on the canvas. `by group`: a guest of Studio's own show. `waits`: only the host and
 * others who wait hear them. `elsewhere`: they are in the webinar of another Studio, and this one leaves them alone.
 */
type GuestPart = 'by group' | 'picture and voice' | 'voice' | 'waits' | 'elsewhere';

export const partOf = (relay: GuestRelay, situation: Pick<StudioState, 'system' | 'remoteProduction'>): GuestPart => {
  if (situation.system !== 'varbinar') return relay.webinarRole && isWebinarOpen(situation) ? 'elsewhere' : 'by group';
  if (isOnStage(relay)) return 'picture and voice';
  return isAttendee(relay) ? 'voice' : 'waits';
};
