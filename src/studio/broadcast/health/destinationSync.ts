import type { DestinationSyncResult } from '../../../../bridge/broadcast/stream';
import { messageOf } from '../../../../bridge/reading';
import { selectedDestinationIds } from '../../destinations';
import { isLandscape, sentTitle } from '../start/startConfig';
import { type StudioAccess, signedBy } from '../studioAccess';
import { asBegun } from '../veroFields';

type Change = { added?: string[]; removed?: string[] };
type Given = { access: Pick<StudioAccess, 'store' | 'host' | 'session' | 'addLog'>; signal: AbortSignal };

/**
 * Tells the service where the running broadcast goes. Changes are sent one after the other, and each makes its list of
 * destinations when its turn comes. Otherwise an older list could arrive last and undo the newer one.
 */
export const createDestinationSync = ({ access, signal }: Given) => {
  const { store, host, addLog } = access;
  let last: Promise<unknown> = Promise.resolve();
  /** Destinations that the service should reach by now, but has not confirmed yet. */
  const expected = new Set<string>();

  /** Throws if the service cannot be reached. */
  const send = async ({ added = [], removed = [] }: Change): Promise<DestinationSyncResult | undefined> => {
    signal.throwIfAborted();
    const begun = asBegun(store.getState());
    const { veroStreamId, quality, destinations } = begun;
    const sent = destinations
      .filter(({ id, enabled }) => (enabled || expected.has(id) || added.includes(id)) && !removed.includes(id))
      .map((destination) => ({ ...destination, enabled: true }));
    const answer = await host.updateDestinations?.({
      ...signedBy(access),
      streamId: veroStreamId,
      title: sentTitle(begun),
      quality,
      isLandscape: isLandscape(quality),
      destinations: sent,
      addedDestinations: sent.filter(({ id }) => added.includes(id)),
      removedDestinationIds: removed,
      previousDestinationIds: [...selectedDestinationIds(sent).filter((id) => !added.includes(id)), ...removed],
    });
    if (answer?.ok) for (const id of removed) expected.delete(id);
    return answer;
  };

  const inTurn = <Value>(work: () => Promise<Value>): Promise<Value> => {
    const done = last.then(work);
    last = done.catch(() => {});
    return done;
  };

  return {
    expected,
    send,
    /** Other changes wait until this work is done. */
    inTurn,
    /** Whether the service has accepted the change. `currentChange` is called when its turn comes. */
    change: (currentChange: () => Change | undefined): Promise<boolean> =>
      inTurn(async () => {
        const change = currentChange();
        return change && send(change);
      }).then(
        (answer) => answer?.ok === true,
        (failure) => {
          if (!signal.aborted) addLog(`[destination] the service could not be told of a change. ${messageOf(failure)}`);
          return false;
        },
      ),
  };
};
export type DestinationSync = ReturnType<typeof createDestinationSync>;
