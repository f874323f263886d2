import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { Store } from '../../store';
import type { StudioState } from '../runtime';
import { LONGEST_TITLE } from './records/texts';

type Given = {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  token: () => string;
  addLog: (line: string) => void;
};

/** Adds one lost destination to the running broadcast again; the others go on untouched. False when that was refused. */
export const createIsolatedReconnect =
  ({ store, bridge, token, addLog }: Given) =>
  async (destinationId: string): Promise<boolean> => {
    const { isVero, veroStreamId, destinations, veroDestinationIds, streamTitle, quality } = store.getState();
    const destination = destinations.find(({ id }) => id === destinationId);
    if (!isVero || !veroStreamId || !destination?.enabled || !veroDestinationIds.includes(destinationId)) return false;
    // What the broadcast began with, not what is selected by now: a reconnection must not start or end anything else.
    // Only what was lost and has been deselected since is left out, or it would come back against the operator's will.
    const sent = destinations
      .filter(({ id, enabled, status }) => veroDestinationIds.includes(id) && (enabled || status !== 'Offline'))
      .map((one) => ({ ...one, enabled: true }));
    const title = streamTitle.trim().slice(0, LONGEST_TITLE);
    try {
      const answer = await bridge.stream?.updateDestinations?.({
        token: token(),
        userToken: token(),
        streamId: veroStreamId,
        streamTitle: title,
        title,
        quality,
        destinations: sent,
        addedDestinations: sent.filter(({ id }) => id === destinationId),
        removedDestinationIds: [],
        previousDestinationIds: veroDestinationIds.filter((id) => id !== destinationId),
      });
      const isAccepted = answer?.ok === true;
      const name = destination.name || destination.platform || destination.id;
      addLog(
        `[destination] isolated reconnect attempt for "${name}" (healthy destinations untouched): ${isAccepted ? 'accepted' : 'rejected'}`,
      );
      return isAccepted;
    } catch (failure) {
      const reason = (failure instanceof Error && failure.message) || 'unknown error';
      addLog(`[destination] isolated reconnect attempt failed: ${reason}`);
      return false;
    }
  };
