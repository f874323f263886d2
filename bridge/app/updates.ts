/*
 * Declares how a page and its host exchange the state of program updates. `state` asks for a full
 * `UpdateState` and `onState` delivers the same type as an event, so one handler can serve both.
 * The calls that move an update along answer with `UpdateAnswer`, while `reportSessionState` sends
 * flags that `sessionState` has first reduced to plain booleans.
 */
import { call, event, type Namespace, shapedAcknowledged } from '../declaration';

type SessionState = { isVero: boolean; isStartingVero: boolean; isRecording: boolean };
/**
 * Fills in every flag, so a partial or missing report still gives three booleans: `{ isRecording:
 * true }` becomes false, false, true, and no argument gives false three times. A flag that is left
 * out therefore goes out as false, not as unchanged.
 */
const sessionState = (state?: Partial<SessionState>): SessionState => ({
  isVero: Boolean(state?.isVero),
  isStartingVero: Boolean(state?.isStartingVero),
  isRecording: Boolean(state?.isRecording),
});

export type UpdateInfo = { version: string; releaseNotes: string; releaseDate: string };
/** In bytes. */
export type UpdateProgress = { percent: number; transferred: number; total: number; bytesPerSecond: number };
export type UpdatePhase = 'idle' | 'checking' | 'none' | 'available' | 'downloading' | 'downloaded' | 'error';

/** The servers' list of versions that work together. The page evaluates it. */
export type Compatibility = { userServerVersion: unknown; mediaServerVersion: unknown; frontEnds: unknown };

export type UpdateOffer = {
  info: UpdateInfo | null;
  currentVersion: string;
  channel: string;
  /** The operator can only install it or quit. */
  mandatory: boolean;
  policyMessage: string | null;
  noticeUrl: string | null;
  compatibility: Compatibility | null;
};
/**
 * Extends the offer, so a full state fits wherever an `UpdateOffer` is expected; `info` can be
 * `null` in both.
 */
export type UpdateState = UpdateOffer & {
  phase: UpdatePhase;
  simulation: boolean;
  checked: boolean;
  initialized: boolean;
  dismissedForSession: boolean;
  installDeferred: boolean;
  popupShown: boolean;
  downloadStarted: boolean;
  progress: UpdateProgress | null;
  error: string | null;
  /** Why updates are off in this launch. */
  disabledReason: string;
};
/**
 * Check `ok` first, because only a refusal has a `reason`.
 */
export type UpdateAnswer = { ok: true } | { ok: false; reason: string };
export type UpdateFailure = { kind: 'verification' | 'download'; message: string };

export const updates = {
  domain: 'update',
  members: {
    state: call<undefined, UpdateState>(),
    download: call<undefined, UpdateAnswer>(),
    handOff: call<undefined, UpdateAnswer>(),
    install: call<undefined, UpdateAnswer>(),
    dismiss: call<undefined, UpdateAnswer>(),
    deferInstall: call<undefined, UpdateAnswer>(),
    reportSessionState: shapedAcknowledged(sessionState, 'update:session-state'),
    /** `deferred`: the offer waited for a show to end. */
    onAvailable: event<UpdateOffer & { deferred?: true }>(),
    onDownloaded: event<{ info: UpdateInfo | null }>(),
    onState: event<UpdateState>(),
    onError: event<UpdateFailure>(),
  },
} as const satisfies Namespace;
