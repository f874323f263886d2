/*
 * Carries a start from the operator's press to a confirmed broadcast, and turns a failure on the
 * way into an outcome that the caller can show. The returned function first claims the state
 * machine, then chooses the production to send and checks that it has a destination. After that,
 * `run` opens a session through the host, starts the publisher and waits for the confirmation.
 * These steps share the attempt, which carries the stream ID, the publisher and the abort signal,
 * while its generation marks the events sent to the machine.
 */
import type { OwnerIngestRefusal } from '../../../../bridge/broadcast/stream';
import { messageOf } from '../../../../bridge/reading';
import { patch } from '../../../store';
import { hasUsableTarget } from '../../destinations';
import type { StudioNotice, StudioState } from '../../runtime';
import { isSilence, SilentServer } from '../../webrtc';
import { awaitVero } from '../activeVero';
import type { Attempt, Attempts } from '../attempts';
import type { PublisherRequest } from '../publisher/ownerPublisher';
import type { ProgramPublisher } from '../publisher/programPublisher';
import type { StudioAccess } from '../studioAccess';
import { asBegun, asRestarted, confirmedVeroState, startingVeroState, USER_STOPPED } from '../veroFields';
import { probeWebCodecsH264 } from './encoderProbe';
import { buildOwnerIngestRequest, describeEncoder, encoderFormat, veroQuality } from './startConfig';
import { type IngestCapabilities, missingTransportReason } from './transport';

/**
 * Has two uses: the code in a refusal that `refusalOf` looks for, and the value stored as
 * `veroEndReason` after such a refusal.
 */
export const VERO_OPEN_ON_ANOTHER_DEVICE = 'VERO_OPEN_ON_ANOTHER_DEVICE';
const FAILED = 'Vero Stream Failed';

/** `restart` is the operator's press after a failure. `recovery-restart` comes from Studio itself. */
type StartReason = 'go-live' | 'restart' | 'recovery-restart';
/** The production that goes out. */
const BEGUN: Record<StartReason, (state: StudioState) => StudioState> = {
  'go-live': (state) => state,
  restart: asRestarted,
  'recovery-restart': asBegun,
};
/** `unanswered` means that the service or its media server gave no answer at all. */
type FailureKind = 'failed' | 'unanswered' | 'open-elsewhere';
/** The caller shows the notice, if there is one. */
export type StartOutcome =
  | { kind: 'vero' }
  | {
      kind: FailureKind;
      message: string;
      notice?: StudioNotice;
      /** For `unanswered`: what came in place of a proper answer. */
      words?: string;
    };

/** A failed start with its own notice and log line. */
class StartFailure extends Error {
  readonly notice: StudioNotice;
  readonly logLine: string;
  readonly kind: FailureKind;

  constructor(notice: StudioNotice, logLine: string, kind: FailureKind = 'failed') {
    super(notice.text);
    this.notice = notice;
    this.logLine = logLine;
    this.kind = kind;
  }
}

/**
 * Gives an ordinary error the same shape as a `StartFailure`, so that the catch block can read
 * notice, log line and kind from either. A `SilentServer` keeps its difference as `unanswered`.
 */
const unexpected = (failure: unknown, message: string) =>
  new StartFailure(
    { title: FAILED, text: `Your live could not start.\n\n${message}` },
    `[webrtc] owner ingest failed: ${message}`,
    failure instanceof SilentServer ? 'unanswered' : 'failed',
  );

/**
 * Sorts a refused session into three errors. The code for another device gives a `StartFailure`
 * with its own notice, a status that counts as silence gives a `SilentServer`, and the rest
 * becomes a plain `Error` that `unexpected` wraps later. A missing answer takes the plain wording
 * too, since each field is read with a fallback.
 */
const refusalOf = (answer: OwnerIngestRefusal | undefined): Error => {
  if (answer?.code !== VERO_OPEN_ON_ANOTHER_DEVICE) {
    const message = answer?.message || 'Your live could not start. Please try again.';
    return isSilence(answer?.status) ? new SilentServer(message, answer?.isPlainText && message) : new Error(message);
  }
  // A title or message of nothing but spaces falls back to the fixed wording, so the notice is not
  // blank.
  const title = answer.title?.trim() || 'Vero open on another device';
  const text =
    answer.message.trim() ||
    'You already have a live open on another device. End it there first, and then you can go live from here.';
  return new StartFailure({ title, text }, `[webrtc] Go Vero refused: ${answer.code} - ${text}`, 'open-elsewhere');
};

type Given = {
  access: StudioAccess;
  attempts: Attempts;
  capabilities: IngestCapabilities;
  askForDestination: () => void;
  /** A start was accepted, and there is a destination. */
  onBegin: (generation: number, reason: StartReason) => void;
  /** The service has created a session, and reports on it from now on. */
  onSession: (attempt: Attempt) => void;
  startPublisher: (session: Pick<PublisherRequest, 'ingest' | 'quality'>) => ProgramPublisher;
  onVero: (attempt: Attempt) => void;
};

/** Starts a broadcast: from the press of GO VERO until the service confirms that the program is on air. */
export const createGoVero = ({ access, attempts, capabilities, askForDestination, startPublisher, ...tell }: Given) => {
  const { store, machine, host, notices, addLog } = access;
  /** The title of the notice about the last failed start. During a recording, it would stand until it is closed. */
  let failureTold = '';

  // Asks the host for an ingest session and returns what the publisher needs from it. The stream
  // ID does not come back with the result: it is written to the attempt as soon as the answer
  // arrives.
  const openSession = async (attempt: Attempt, pressed: StudioState, reason: StartReason) => {
    const quality = veroQuality(pressed.quality);
    // Not awaited: the result goes to the log and has no influence on the start, so a slow probe
    // cannot delay going live.
    void probeWebCodecsH264(encoderFormat(quality)).then((support) => addLog(describeEncoder(quality, support)));
    const request = buildOwnerIngestRequest(pressed, access.session().token, reason === 'recovery-restart');
    if (request.title) addLog(`[stream] title set by user: ${request.title}`);
    // Checked before the host is asked, so a client that cannot publish leaves no session behind
    // on the service.
    const missing = missingTransportReason(capabilities);
    if (missing) throw new StartFailure({ title: FAILED, text: missing }, `[stream] REFUSED: ${missing}`);

    addLog('[webrtc] creating media-server owner ingest session (WHIP input -> RTMP fanout).');
    // This step hangs on the request itself and not on the wait below, so it runs even when the
    // attempt was aborted in the meantime. A session that is created too late is then handed to
    // `abandon`; otherwise nobody would hold its ID. If the host lacks the method, `asked` is
    // undefined and the start ends as a refusal without an answer.
    const asked = host.createWebrtcOwnerIngest?.(request).then((answer) => {
      // Read when the answer arrives, not when the request is sent, because the operator may have
      // stopped in between. An end by the operator's wish is not passed on as a failure.
      const hasFailed = store.getState().veroEndReason !== USER_STOPPED;
      if (answer.ok && attempt.signal.aborted) attempts.abandon(answer.streamId, hasFailed);
      else if (answer.ok) attempt.streamId = answer.streamId;
      return answer;
    });
    const answer = await attempt.during(asked);
    if (!answer?.ok) throw refusalOf(answer);
    return { ingest: answer.ingest, quality };
  };

  // The steps depend on their order. The session supplies the stream ID and the ingest for the
  // publisher, the publisher must be connected before the media server can confirm anything, and
  // the broadcast counts as live after that confirmation. A throw at any step skips the rest and
  // lands in the caller's catch block.
  const run = async (attempt: Attempt, pressed: StudioState, reason: StartReason) => {
    const { generation } = attempt;
    await attempts.clearTheWay(attempt);
    const session = await attempt.during(openSession(attempt, pressed, reason));
    machine.dispatch({ type: 'SESSION_CREATED', generation });
    // `openSession` has set the ID on the attempt by now. From here the rest of Studio can read it
    // in the store.
    patch(store, { veroStreamId: attempt.streamId });
    machine.dispatch({ type: 'PIPELINE_STARTED', generation });
    tell.onSession(attempt);

    // Stored on the attempt before the wait, so that code which ends the attempt can reach a
    // publisher that is still connecting.
    attempt.publisher = startPublisher(session);
    await attempt.during(attempt.publisher.started);
    // Both events follow from the one `started` promise. They are sent in this sequence and not
    // measured separately.
    machine.dispatch({ type: 'FIRST_FRAME', generation });
    machine.dispatch({ type: 'FFMPEG_ACTIVE', generation });
    addLog(`[webrtc] WHIP publisher connected; waiting for media server stream-live for ${attempt.streamId}.`);

    // A connected publisher does not prove that the program is on air. A falsy answer from
    // `awaitVero` means that no confirmation came in time, and it becomes a failure with its own
    // notice.
    if (!(await attempt.during(awaitVero(access, attempt))))
      throw new StartFailure(
        { title: FAILED, text: 'Your live did not start in time. Please try again.' },
        '[webrtc] live gate not confirmed (no stream-live within timeout). WebRTC publisher stopped.',
      );
    // Computed from the state inside the update, because other fields may have changed during the
    // long waits above.
    store.update((state) => ({ ...state, ...confirmedVeroState(state) }));
    addLog('[webrtc] live confirmed (WHIP input accepted by media server; RTMP fanout running); live timer started.');
    tell.onVero(attempt);
  };

  return async (reason: StartReason): Promise<StartOutcome> => {
    // The machine decides first whether a start may begin. A second press during a start therefore
    // returns here, before the store, the notices or the attempts are touched.
    const request = machine.requestStart();
    if (!request.ok) {
      const message = `a broadcast is already ${request.code === 'STREAM_ALREADY_ACTIVE' ? 'active' : 'starting'}`;
      addLog(`[stream] Go Vero ignored - ${message}.`);
      return { kind: 'failed', message };
    }
    const { generation } = request;
    const state = store.getState();
    const begun = BEGUN[reason](state);
    // A restart goes out with the production that `asRestarted` gives, unless that has no usable
    // destination. If it has none but the operator has since enabled one in the current state, the
    // current state is used instead.
    const pressed = reason === 'restart' && !hasUsableTarget(begun) ? state : begun;
    if (!hasUsableTarget(pressed)) {
      // The machine has already accepted the start, so it must be told that nothing follows.
      machine.dispatch({ type: 'VALIDATION_FAILED', reason: 'no destinations' });
      addLog(
        '[stream] GO VERO is disabled: enable at least one platform destination, Custom RTMP destination, or media relay before starting the broadcast.',
      );
      // A recovery has no press behind it, so it does not open a question for the operator.
      if (reason !== 'recovery-restart') askForDestination();
      return { kind: 'failed', message: 'no destinations' };
    }
    // Comes after the destination check: a press that leads nowhere leaves the notice about the
    // last failure standing.
    notices.closeNoticeModal(failureTold);
    tell.onBegin(generation, reason);
    const attempt = attempts.begin(generation);
    machine.dispatch({ type: 'VALIDATED' });
    // Receives both the current state and the chosen production, since the two differ when a
    // restart or recovery brings back earlier settings.
    patch(store, startingVeroState(state, pressed, reason === 'go-live'));

    try {
      // The `await` is needed. Without it a rejection of `run` would pass by the catch block, and
      // the outcome would be `vero` at once.
      await run(attempt, pressed, reason);
      return { kind: 'vero' };
    } catch (failure) {
      // The code that ended the attempt has already given the reason.
      if (attempt.signal.aborted) return { kind: 'failed', message: messageOf(attempt.signal.reason) };
      const message = messageOf(failure, 'Something went wrong.');
      // Both branches yield the same three fields. An error that is no `StartFailure` gets the
      // general notice, built from `message`.
      const { kind, notice, logLine } = failure instanceof StartFailure ? failure : unexpected(failure, message);
      attempts.end({ type: 'FAILED', generation, reason: message });
      // The show runs there, and has not failed. One that broke off here stays lost: in the room it goes on.
      if (kind === 'open-elsewhere' && !store.getState().veroEndReason)
        patch(store, { veroEndReason: VERO_OPEN_ON_ANOTHER_DEVICE });
      addLog(logLine);
      // Kept for the next start, which closes the notice by this title.
      failureTold = notice.title;
      // `words` is added for a `SilentServer` alone; spreading `false` adds no field.
      return { kind, message, notice, ...(failure instanceof SilentServer && { words: failure.words }) };
    }
  };
};
