/*
 * Holds the update state of one launch and answers whether a step may be taken, without doing any
 * of the work. The methods that ask only read the state. Those that note something change it
 * without checking whether the step was permitted, apart from progress reports, so the caller must
 * ask first. A smooth run passes through "idle", "checking", "available", "downloading" and
 * "downloaded". Whether the Studio is busy is not stored here and has to be passed in with each
 * question.
 */
import type { UpdateAnswer, UpdateFailure, UpdateState } from '../../bridge/app/updates';
import { fieldsOf, textOf } from '../../bridge/reading';

type PolicyState = Pick<
  UpdateState,
  | 'phase'
  | 'simulation'
  | 'checked'
  | 'initialized'
  | 'info'
  | 'dismissedForSession'
  | 'installDeferred'
  | 'popupShown'
  | 'downloadStarted'
  | 'progress'
  | 'error'
>;

const BUSY = 'a live session or recording is active';
const NOTHING_MOVED = { transferred: 0, total: 0, bytesPerSecond: 0 };

const refused = (reason: string): UpdateAnswer => ({ ok: false, reason });
/**
 * Turns missing, unreadable and negative values into 0: "12" gives 12, while "abc", `undefined`
 * and -3 give 0.
 */
const amount = (value: unknown): number => Math.max(0, Number(value) || 0);

/**
 * Decides what may happen: one check in each launch. Downloads, installations and restarts need the operator's consent,
 * and never happen on air or during a recording. This only decides. `updateController.ts` does the work.
 */
export const createUpdatePolicy = ({ simulation }: { simulation: boolean }) => {
  let state: PolicyState = {
    phase: 'idle',
    simulation,
    checked: false,
    initialized: false,
    info: null,
    dismissedForSession: false,
    installDeferred: false,
    popupShown: false,
    downloadStarted: false,
    progress: null,
    error: null,
  };
  const change = (fields: Partial<PolicyState>) => {
    state = { ...state, ...fields };
  };

  return {
    // A deep copy, so a receiver that changes `info` or `progress` does not alter the policy's own
    // state.
    snapshot: (): PolicyState => structuredClone(state),
    markInitialized: () => change({ initialized: true }),
    /** A check is also allowed on air: it interrupts nothing, and there is only one in each launch. */
    canCheck: (): UpdateAnswer => {
      if (state.checked) return refused('already checked this session');
      return state.initialized ? { ok: true } : refused('application has not finished initializing');
    },
    // `checked` is set at the start and not at the result, so a check that fails or never ends
    // also counts as the one of this launch.
    noteCheckStarted: () => change({ checked: true, phase: 'checking' }),
    noteCheckResult: (found?: unknown) => {
      const { version, releaseNotes, releaseDate } = fieldsOf(found);
      // A call without a release lands here too, which is how `onNothing` reports its result.
      if (!version) return change({ phase: 'none', info: null });
      const info = {
        version: String(version),
        releaseNotes: textOf(releaseNotes),
        releaseDate: releaseDate ? String(releaseDate) : '',
      };
      return change({ phase: 'available', info });
    },
    noteCheckFailed: (message: string) => change({ phase: 'error', error: message || 'update check failed' }),

    shouldShowPopup: (isBusy: boolean): UpdateAnswer => {
      if (state.phase !== 'available') return refused(`no update available (phase=${state.phase})`);
      if (state.dismissedForSession) return refused('user chose Later for this session');
      if (state.popupShown) return refused('already shown this session');
      // Being busy is tested last, so this refusal means that nothing else stands in the way and
      // the offer can follow once the session ends.
      return isBusy ? refused(`deferred: ${BUSY}`) : { ok: true };
    },
    notePopupShown: () => change({ popupShown: true }),
    dismissForSession: () => change({ dismissedForSession: true }),

    canStartDownload: (isBusy: boolean): UpdateAnswer => {
      if (state.downloadStarted) return refused('a download is already in progress or complete');
      // "error" is included for a second attempt. After a failed download `info` is still there,
      // so the download may start again. After a check that failed before finding a release it is
      // null, and the request is refused.
      const isOffered = (state.phase === 'available' || state.phase === 'error') && state.info !== null;
      if (!isOffered) return refused(`nothing to download (phase=${state.phase})`);
      return isBusy ? refused(BUSY) : { ok: true };
    },
    noteDownloadStarted: () =>
      change({ downloadStarted: true, phase: 'downloading', progress: { percent: 0, ...NOTHING_MOVED }, error: null }),
    noteDownloadProgress: (given: unknown) => {
      // A late report after the end of a download would otherwise replace the final 100 percent
      // with a lower value.
      if (state.phase !== 'downloading') return;
      const { percent, transferred, total, bytesPerSecond } = fieldsOf(given);
      change({
        progress: {
          percent: Math.min(100, amount(percent)),
          transferred: amount(transferred),
          total: amount(total),
          bytesPerSecond: amount(bytesPerSecond),
        },
      });
    },
    // `downloadStarted` stays true, so the finished update cannot be downloaded again.
    noteDownloadComplete: () => change({ phase: 'downloaded', progress: { percent: 100, ...NOTHING_MOVED } }),
    /** The operator can try again. Nothing is retried automatically. */
    noteDownloadFailed: (given: string, kind: UpdateFailure['kind']): UpdateFailure => {
      const message = given || 'update download failed';
      // Resetting `downloadStarted` is what permits another attempt. `info` is left alone, because
      // `canStartDownload` requires it.
      change({ phase: 'error', downloadStarted: false, error: message });
      return { kind, message };
    },

    canInstall: (isBusy: boolean): UpdateAnswer => {
      if (state.phase !== 'downloaded') return refused(`no downloaded update (phase=${state.phase})`);
      return isBusy ? refused(BUSY) : { ok: true };
    },
    deferInstall: () => change({ installDeferred: true }),
    // A finished download alone is not enough for an installation at an ordinary exit. The
    // operator must have deferred it, and nothing may be live or recording.
    canInstallOnQuit: (isBusy: boolean): boolean => state.phase === 'downloaded' && state.installDeferred && !isBusy,
  };
};
