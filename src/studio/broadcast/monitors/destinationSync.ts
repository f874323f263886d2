import { selectedDestinationIds } from '../../destinations';
import { sentTitle } from '../start/startConfig';
import { type StudioAccess, signedBy } from '../studioAccess';
import { asBegun } from '../veroFields';
import { messageOf } from '../waiting';

type Change = { added?: string[]; removed?: string[] };
type Given = { access: Pick<StudioAccess, 'store' | 'host' | 'session' | 'addLog'>; signal: AbortSignal };

/**
 * Tells the service where the running broadcast goes. One change follows the other, and each makes its list when its
 * turn comes: of two lists that cross on their way, the older would undo the newer.
 */
export const createDestinationSync = ({ access, signal }: Given) => {
  const { store, host, addLog } = access;
  let last: Promise<unknown> = Promise.resolve();

  const send = async ({ added = [], removed = [] }: Change): Promise<boolean> => {
    if (signal.aborted) return false;
    const begun = asBegun(store.getState());
    const { veroStreamId, quality, destinations } = begun;
    const title = sentTitle(begun);
    const sent = destinations.filter(({ enabled }) => enabled);
    try {
      const answer = await host.updateDestinations?.({
        ...signedBy(access),
        streamId: veroStreamId,
        streamTitle: title,
        title,
        quality,
        destinations: sent,
        addedDestinations: sent.filter(({ id }) => added.includes(id)),
        removedDestinationIds: removed,
        previousDestinationIds: [...selectedDestinationIds(sent).filter((id) => !added.includes(id)), ...removed],
      });
      return answer?.ok === true;
    } catch (failure) {
      addLog(`[destination] the service could not be told of a change. ${messageOf(failure)}`);
      return false;
    }
  };

  /** Whether the service has taken the change. */
  return (change: Change): Promise<boolean> => {
    const sent = last.then(() => send(change));
    last = sent;
    return sent;
  };
};
