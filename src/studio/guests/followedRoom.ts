import type { RoomTarget } from '../../../bridge/guests/roomEvents';
import { isContributing, type StudioState } from '../runtime';
import { isProductionOpen } from './state';

/** The Studio's own production. */
export const ownRoom = (state: StudioState): RoomTarget | undefined => {
  const productionId = state.remoteProduction?.id;
  return productionId && isProductionOpen(state) ? { productionId } : undefined;
};
/** The one that the Studio works for at the moment, as its guest. */
export const hostsRoom = (state: StudioState): RoomTarget | undefined => {
  const { contributionId } = state.contributorSession;
  return isContributing(state) && contributionId ? { contributionId } : undefined;
};
/** With whose people the operator writes. */
export const followedRoom = (state: StudioState): RoomTarget | undefined =>
  isContributing(state) ? hostsRoom(state) : ownRoom(state);

/** Empty when there is none. */
export const idOfRoom = (room: RoomTarget | undefined): string => room?.productionId ?? room?.contributionId ?? '';
