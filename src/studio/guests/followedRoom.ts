import type { RoomTarget } from '../../../bridge/roomEvents';
import { isContributing, type StudioState } from '../runtime';
import { isProductionOpen } from './state';

/** The production with whose people the operator is: the Studio's own, or the one that it works for at the moment. */
export const followedRoom = (state: StudioState): RoomTarget | undefined => {
  const { contributionId } = state.contributorSession;
  if (isContributing(state)) return contributionId ? { contributionId } : undefined;
  const productionId = state.remoteProduction?.id;
  return productionId && isProductionOpen(state) ? { productionId } : undefined;
};

/** Empty when there is none. */
export const idOfRoom = (room: RoomTarget | undefined): string => room?.productionId ?? room?.contributionId ?? '';
