import type { DestinationSyncResult } from '../../../../bridge/broadcast/stream';
import { messageOf } from '../../../../bridge/reading';
import { selectedDestinationIds } from '../../destinations';
import { sentTitle } from '../start/startConfig';
import { type StudioAccess, signedBy } from '../studioAccess';
import { asBegun } from '../veroFields';

type Change = { added?: string[]; removed?: string[] };
type Given = { access: Pick<StudioAccess, 'store' | 'host' | 'session' | 'addLog'>; signal: AbortSignal };

/**
 * Tells the service where the running broadcast goes. One change follows the other, and each makes its list when its
 * turn comes: of two lists that cross on their way, the older would undo the newer.
 */
export const createDestinationSync = ({ access, signal }: Given) => {
  const { store, host, addLog } = access;
  let last: Promise<unknown> = Promise.resolve();
  /** The service sends to them or tries to, but nobody has heard yet that they receive. */
  const expected = new Set<string>();

  /** Fails when the service cannot be told. */
  const send = async ({ added = [], removed = [] }: Change): Promise<DestinationSyncResult | undefined> => {
    signal.throwIfAborted();
    const begun = asBegun(store.getState());
    const { veroStreamId, quality, destinations } = begun;
    const title = sentTitle(begun);
    const sent = destinations
      .filter(({ id, enabled }) => (enabled || expected.has(id) || added.includes(id)) && !removed.includes(id))
      .map((destination) => ({ ...destination, enabled: true }));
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
    /** Whatever is sent meanwhile by others waits until the work is done. */
    inTurn,
    /** Whether the service has taken the change. What it is, if anything, is asked when its turn comes. */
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
