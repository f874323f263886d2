import type { RoomTarget } from '../../../bridge/guests/roomEvents';
import { isInAnothersShow, type StudioState } from '../runtime';
import { openProductionId } from './state';

/** Studio's own production, while it is open. */
export const ownRoom = (state: StudioState): RoomTarget | undefined => {
  const productionId = openProductionId(state);
  return productionId ? { productionId } : undefined;
};
/** Somebody else's production that Studio has joined. */
export const hostsRoom = (state: StudioState): RoomTarget | undefined => {
  const { contributionId } = state.contributorSession;
  return isInAnothersShow(state) && contributionId ? { contributionId } : undefined;
};
/** The production whose messages the operator reads and writes. */
export const followedRoom = (state: StudioState): RoomTarget | undefined =>
  isInAnothersShow(state) ? hostsRoom(state) : ownRoom(state);

/** Empty when there is none. */
export const idOfRoom = (room: RoomTarget | undefined): string => room?.productionId ?? room?.contributionId ?? '';
