/*
 * Translates the events of one media socket into store changes, log lines and calls to the owner
 * of the broadcast attempt. Connection events touch only the chat status, the log and the
 * destination reports, while the two end events go through `onEnd`, which tells a replaced
 * broadcast from a failed one. The handlers belong to the attempt they were created with.
 */
import { patch } from '../../../store';
import type { Attempt } from '../attempts';
import { type DestinationReports, fieldOf } from '../health/destinationReports';
import type { BroadcastFailure } from '../recovery/failures';
import type { StudioAccess } from '../studioAccess';
import { hearRemoteCamera } from './remoteCameras';
import type { VeroStreamSocketHandlers } from './veroStreamSocket';

export const OWNER_REPLACED = 'webrtc_owner_replaced_by_new_broadcast';

/**
 * An empty result is expected: both callers put their own text in its place with `||`.
 */
const reasonIn = (payload: unknown): string => (typeof payload === 'string' ? payload : fieldOf(payload, 'message'));

type Given = {
  access: StudioAccess;
  attempt: Attempt;
  reports: DestinationReports;
  hearAudience: (payload: unknown) => void;
  onReplaced: () => void;
  onFailure: (failure: BroadcastFailure) => void;
};

/** Handles the events of the media server. */
export const createMediaSocketHandlers = ({ access, attempt, reports, ...tell }: Given): VeroStreamSocketHandlers => {
  const { store, machine, addLog } = access;

  const onEnd = (kind: BroadcastFailure['kind'], payload: unknown, message: string) => {
    // Finished and failed events both pass this test first, since a replaced broadcast must not
    // reach `onFailure`, whatever event announced it.
    if (fieldOf(payload, 'reason') === OWNER_REPLACED) tell.onReplaced();
    else tell.onFailure({ kind, stage: 'media-server', message });
  };

  return {
    onConnect: () => {
      patch(store, { chatSocketStatus: 'connected' });
      addLog('[chat] media socket connected');
      // Before the show is live, a connection asks for no reports; one that comes back during the
      // show does.
      if (store.getState().isVero) reports.ask();
    },
    onDisconnect: () => {
      // A lost socket is not reported as a failure here. During a show the status says that it is
      // connecting again.
      patch(store, { chatSocketStatus: store.getState().isVero ? 'connecting' : 'idle' });
      addLog('[chat] media socket disconnected');
    },
    onStreamVero: () => {
      patch(store, { chatSocketStatus: 'connected' });
      // Carries the generation of this attempt, not the machine's current one, so a late event
      // stays tied to its own session.
      machine.dispatch({ type: 'SERVER_VERO', generation: attempt.generation });
      addLog('[chat] media socket reported stream-live');
    },
    onStreamFinished: (payload) => onEnd('server-finished', payload, 'The broadcast was ended while it was live.'),
    onStreamFailed: (payload) =>
      onEnd('server-failed', payload, reasonIn(payload) || 'Your live stream failed. Please try again.'),
    onStreamIssue: reports.hear,
    onChatData: tell.hearAudience,
    onRemoteCamera: (event, payload) => hearRemoteCamera(access, event, payload),
    onSocketError: (kind, error) => {
      patch(store, { chatSocketStatus: 'error' });
      addLog(`[chat] socket ${kind}: ${reasonIn(error) || 'unknown error'}`);
    },
  };
};
