import type { UpdateAnswer, UpdateState } from '../../../../bridge/app/updates';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import { detectStudioRuntime } from '../../../config/studioRuntime';
import { createStore, patch } from '../../../store';
import { compatibilityNotice, evaluateVersionCompatibility, type Verdict } from './compatibility';
import { isUpdateRequired } from './describeUpdate';

/** A page that was just loaded is the newest one, but a tab can stay open for days. */
const LOOKS_AGAIN_AFTER_MS = 60 * 60_000;
/** The version that the operator has hidden with "Don’t show again". */
const HIDDEN_KEY = 'varnelo.update.hiddenVersion';

export type UpdatesState = {
  /** The last state that the host reported. */
  update: UpdateState | undefined;
  /** The update dialog should open. */
  isRequested: boolean;
  /** Why the host refused the last request. */
  refusal: string;
};

export const verdictOf = ({ update }: Pick<UpdatesState, 'update'>): Verdict =>
  evaluateVersionCompatibility({
    frontEnd: detectStudioRuntime() === 'desktop' ? 'desktop' : 'studio-web',
    version: update?.currentVersion ?? '',
    policy: update?.compatibility ?? null,
  });
/** The operator can only update or quit. */
export const isForced = (state: Pick<UpdatesState, 'update'>): boolean =>
  compatibilityNotice(verdictOf(state)) !== undefined;

export const isUpdateWaiting = ({ update }: Pick<UpdatesState, 'update'>): boolean =>
  update !== undefined && ['available', 'downloading', 'downloaded'].includes(update.phase);

/** A browser has no updater. There, the servers' policy is the only sign of a new version. */
const withOffer = (update: UpdateState): UpdateState => {
  const verdict = verdictOf({ update });
  if (detectStudioRuntime() === 'desktop' || verdict.status !== 'update-available') return update;
  return { ...update, phase: 'available', info: { version: verdict.latest, releaseNotes: '', releaseDate: '' } };
};

type Given = { host: VarNeloBridge['updates']; storage: Storage };

/** Follows the host's updater, and passes on the operator's decisions. */
export const createUpdates = ({ host, storage }: Given) => {
  const store = createStore<UpdatesState>({ update: undefined, isRequested: false, refusal: '' });
  let isInstalling = false;

  const mayOffer = ({ mandatory, info }: Pick<UpdateState, 'mandatory' | 'info'>): boolean => {
    try {
      return mandatory || !info?.version || storage.getItem(HIDDEN_KEY) !== info.version;
    } catch {
      return true;
    }
  };
  const request = () => patch(store, { isRequested: true });
  const ask = async (asked: Promise<UpdateAnswer> | undefined): Promise<boolean> => {
    const answer = await asked?.catch((): UpdateAnswer => ({ ok: false, reason: 'Studio did not answer' }));
    patch(store, { refusal: answer && !answer.ok ? answer.reason : '' });
    return answer?.ok === true;
  };

  const install = () => ask(host?.install?.());
  const adopt = (update: UpdateState) => {
    patch(store, { update });
    // A required update installs as soon as it is downloaded, without another question.
    if (update.phase !== 'downloaded' || isInstalling || !isUpdateRequired(update, verdictOf({ update }))) return;
    isInstalling = true;
    void install().then((isDone) => {
      isInstalling = isDone;
    });
  };
  const refresh = async (read = (told: UpdateState) => told) => {
    const told = await host?.state?.().catch(() => undefined);
    const update = told && read(told);
    if (update) adopt(update);
    return update;
  };

  const endings = [
    host?.onState?.(adopt),
    host?.onAvailable?.((offer) => {
      const { update } = store.getState();
      if (update) adopt({ ...update, ...offer, phase: 'available', progress: null, error: null });
      if (mayOffer(offer)) request();
    }),
    host?.onDownloaded?.(request),
    host?.onError?.(request),
  ];
  const look = async (...read: Parameters<typeof refresh>) => {
    const update = await refresh(...read);
    const isOpen = update?.phase === 'available' || update?.phase === 'downloaded';
    if (update && isOpen && !update.dismissedForSession && !update.installDeferred && mayOffer(update)) request();
  };
  void look();
  const clock = detectStudioRuntime() === 'web' ? setInterval(look, LOOKS_AGAIN_AFTER_MS, withOffer) : undefined;

  const close = () => patch(store, { isRequested: false, refusal: '' });
  return {
    store,
    refresh,
    close,
    /** The check for updates at the start is over. */
    isSettled: (): boolean => {
      const { update } = store.getState();
      if (!host?.state) return true;
      return update !== undefined && (update.disabledReason !== '' || !['idle', 'checking'].includes(update.phase));
    },
    actions: {
      /** Updates with the Studio closed if this build can do that, otherwise downloads the update here. */
      downloadUpdate: async () => {
        const handedOver = await host?.handOff?.().catch(() => undefined);
        if (!handedOver?.ok) await ask(host?.download?.());
      },
      installUpdate: install,
      dismissUpdate: (hidesVersion: boolean) => {
        const version = store.getState().update?.info?.version;
        try {
          if (hidesVersion && version) storage.setItem(HIDDEN_KEY, version);
        } catch {
          // Without storage, the next start offers this version again.
        }
        close();
        void host?.dismiss?.().catch(() => {});
      },
      deferUpdate: () => {
        close();
        void host?.deferInstall?.().catch(() => {});
      },
    },
    dispose: () => {
      clearInterval(clock);
      for (const end of endings) end?.();
    },
  };
};
