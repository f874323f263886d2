import { patch } from '../../../store';
import {
  type DestinationStatus,
  destinationMatchesRef,
  extractDestinationRef,
  issueTypeToStatus,
} from '../../destinations';
import { pollActiveVeroDestinations } from '../activeVero';
import type { Attempt } from '../attempts';
import type { BroadcastFailure } from '../recovery/failures';
import type { StudioAccess } from '../studioAccess';
import type { VeroStreamSocketHandlers } from './veroStreamSocket';

export const OWNER_REPLACED = 'webrtc_owner_replaced_by_new_broadcast';

const fieldOf = (payload: unknown, name: string): string => String(Object(payload)[name] ?? '');
const textOf = (payload: unknown): string => (typeof payload === 'string' ? payload : fieldOf(payload, 'message'));

type Given = {
  access: StudioAccess;
  attempt: Attempt;
  onReplaced: () => void;
  onFailure: (failure: BroadcastFailure) => void;
  onDestinations: (ids: string[], status: DestinationStatus) => void;
};

/** What each report of the media server means for the Studio. */
export const createMediaSocketHandlers = ({ access, attempt, ...tell }: Given): VeroStreamSocketHandlers => {
  const { store, machine, addLog } = access;
  let issuesHeard = 0;

  const setStatus = (ids: string[], status: DestinationStatus) => {
    if (ids.length === 0) return;
    const { destinations } = store.getState();
    patch(store, { destinations: destinations.map((one) => (ids.includes(one.id) ? { ...one, status } : one)) });
    tell.onDestinations(ids, status);
  };

  /** What became of the destinations while nobody listened is not reported again. */
  const catchUp = async () => {
    const heardBefore = issuesHeard;
    const { veroIds, hasData } = await pollActiveVeroDestinations(access, [], { attempts: 3 });
    if (attempt.signal.aborted || !hasData) return;
    // The answer may be older than a report that has overtaken it.
    if (issuesHeard !== heardBefore) return catchUp();
    const { veroDestinationIds } = store.getState();
    setStatus(
      veroDestinationIds.filter((id) => veroIds.includes(id)),
      'VERO',
    );
    setStatus(
      veroDestinationIds.filter((id) => !veroIds.includes(id)),
      'Offline',
    );
  };

  const onEnd = (kind: BroadcastFailure['kind'], payload: unknown, message: string) => {
    if (fieldOf(payload, 'reason') === OWNER_REPLACED) tell.onReplaced();
    else tell.onFailure({ kind, stage: 'media-server', message });
  };

  return {
    onConnect: () => {
      patch(store, { chatSocketStatus: 'connected' });
      addLog('[chat] media socket connected');
      if (store.getState().isVero) catchUp();
    },
    onDisconnect: () => {
      patch(store, { chatSocketStatus: store.getState().isVero ? 'connecting' : 'idle' });
      addLog('[chat] media socket disconnected');
    },
    onStreamVero: () => {
      patch(store, { chatSocketStatus: 'connected' });
      machine.dispatch({ type: 'SERVER_VERO', generation: attempt.generation });
      addLog('[chat] media socket reported stream-live');
    },
    onStreamFinished: (payload) => onEnd('server-finished', payload, 'The broadcast was ended while it was live.'),
    onStreamFailed: (payload) =>
      onEnd('server-failed', payload, textOf(payload) || 'Your live stream failed. Please try again.'),
    onStreamIssue: (payload) => {
      issuesHeard += 1;
      const type = fieldOf(payload, 'type').toLowerCase();
      const reference = extractDestinationRef(payload);
      const { destinationName, name, platform, id, externalId } = reference;
      const shownName = destinationName || name || platform || id || externalId || 'a destination';
      const message = fieldOf(payload, 'message');
      addLog(`[stream] destination issue (${type || 'unknown'}) for ${shownName}${message && `: ${message}`}`);
      const status = issueTypeToStatus(type);
      const matching = store.getState().destinations.filter((one) => destinationMatchesRef(one, reference));
      if (status)
        setStatus(
          matching.map((one) => one.id),
          status,
        );
    },
    onSocketError: (kind, error) => {
      patch(store, { chatSocketStatus: 'error' });
      addLog(`[chat] socket ${kind}: ${textOf(error) || 'unknown error'}`);
    },
  };
};
