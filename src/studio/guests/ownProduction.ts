import type { ProductionRecord } from '../../../bridge/guests/production';
import { patch, type Store, watchFields } from '../../store';
import { isWebinarOpen } from '../remote';
import { isBroadcasting, isContributing, type Notices, readJson, type StudioState, writeJson } from '../runtime';
import { type AskProduction, RefusedCall, UnknownToService, wordsOf } from './productionCalls';
import { isOpenProduction, isProductionOpen, outlivesBroadcast } from './state';

const FIRST_RETRY_MS = 2000;
const LONGEST_RETRY_MS = 60_000;
/** The id of the production that is open for Studio's own shows. */
const KEY = 'varnelo:production:v1';
/** The id of a scheduled webinar that is open in its place. */
const SCHEDULED_KEY = 'varnelo:production-scheduled:v1';
/** With any other refusal, or none, a production may still be there. */
const GONE = [403, 404, 410];
/** How long Studio asks for a webinar that the service says nothing about. Meanwhile, nobody can be invited. */
const WEBINAR_AWAITED_MS = 60_000;

type Given = {
  store: Store<StudioState>;
  /** Whether guests are available in this version of Studio. */
  isOffered: boolean;
  ask: AskProduction;
  storage: Pick<Storage, 'getItem' | 'setItem'>;
  /** Removes relays that no longer exist at the service. */
  removeRelays: (relayIds: readonly string[]) => void;
  /** Called when a production has ended: its guests cannot come back. */
  dropGuestsOf: (productionId: string) => void;
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

const titleOf = ({ streamTitle }: StudioState): string => streamTitle.trim() || 'VarNelo Studio Production';

/** Nobody has been or can come there, so another production may take its place. */
const isUnused = (state: StudioState): boolean => {
  const { remoteProduction, relays, absentGuests, metGuests, isGuestListRead } = state;
  const isThere = ({ productionId }: { productionId?: string }) => productionId === remoteProduction?.id;
  return (
    isGuestListRead &&
    !isWebinarOpen(state) &&
    !remoteProduction?.webinar?.scheduledFor &&
    ![...relays, ...absentGuests, ...Object.values(metGuests)].some(isThere)
  );
};

/**
 * Keeps Studio's production open, so that guests can be invited at any time and earlier links work. While the service
 * cannot be reached, it tries again with growing pauses.
 */
export const createOwnProduction = ({ store, isOffered, ask, storage, notices, addLog, ...given }: Given) => {
  let opening: Promise<void> | undefined;
  let ending: Promise<void> | undefined;
  let retry: ReturnType<typeof setTimeout> | undefined;
  let endRetry: ReturnType<typeof setTimeout> | undefined;
  let failures = 0;
  let webinarSilentSince: number | undefined;
  let isOver = !isOffered;
  let lastProblem = '';
  let replacedAt = 0;
  let titleAtService = '';

  /** A production of the last show or start, if it is still there. Throws if that remains unclear after two questions. */
  const askForNoted = async (key: string): Promise<ProductionRecord | undefined> => {
    const productionId = readJson(storage, key);
    if (typeof productionId !== 'string' || !productionId) return undefined;
    const { system, isRecordingLocal: isRecording } = store.getState();
    const read = () => ask('listContributions', { productionId, system, isRecording });
    const isGone = (failure: unknown) => failure instanceof RefusedCall && GONE.includes(failure.status ?? 0);
    const answer = await read().catch((failure) => (isGone(failure) ? undefined : read()));
    return answer?.production.status === 'ended' ? undefined : answer?.production;
  };
  /**
   * The scheduled webinar during which the page has died, and whose audience waits for this Studio. If the operator has left
   * it, or another Studio goes on with it, the next show needs the usual production.
   */
  const askForWebinar = async (): Promise<ProductionRecord | undefined> => {
    if (store.getState().system !== 'varbinar') return undefined;
    const webinar = await askForNoted(SCHEDULED_KEY).catch((failure) => {
      // The service may be busy, or say nothing about what it has forgotten.
      webinarSilentSince ??= performance.now();
      if (performance.now() - webinarSilentSince < WEBINAR_AWAITED_MS) throw failure;
      return undefined;
    });
    return webinar && isWebinarOpen({ remoteProduction: webinar }) && webinar.isLeading !== false ? webinar : undefined;
  };
  const askForUsual = async (): Promise<ProductionRecord | undefined> => {
    const usual = await askForNoted(KEY).catch(() => undefined);
    return usual?.webinar?.scheduledFor ? undefined : usual;
  };
  const create = async (): Promise<ProductionRecord> => {
    const { isVero, veroStreamId } = store.getState();
    const title = titleOf(store.getState());
    const { production } = await ask('create', { title, ...(isVero && veroStreamId && { streamId: veroStreamId }) });
    titleAtService = title;
    writeJson(storage, KEY, production.id);
    return production;
  };
  /** Returns the account's open production, or a new one. Some services open a new one whenever they are asked. */
  const askForOpen = async (): Promise<ProductionRecord> => {
    const known = await askForUsual();
    if (known) titleAtService = known.title ?? '';
    const usual = known ?? (await create());
    // Ask for the webinar last: by now the service answers, so being offline is no reason to give it up.
    return (await askForWebinar()) ?? usual;
  };
  const noteScheduled = (production: ProductionRecord | null) =>
    writeJson(storage, SCHEDULED_KEY, production?.webinar?.scheduledFor ? production.id : null);
  const replace = (production: ProductionRecord | null) => {
    const before = store.getState().remoteProduction?.id;
    if (before) removeRelaysOf(before);
    noteScheduled(production);
    patch(store, { remoteProduction: production, remoteInvite: null, audiencePicture: null });
  };
  const removeRelaysOf = (productionId: string) => {
    const { relays, absentGuests } = store.getState();
    const ofProduction = [...relays, ...absentGuests].filter((relay) => relay.productionId === productionId);
    given.removeRelays(ofProduction.map(({ id }) => id));
  };
  const open = async () => {
    const production = await askForOpen();
    if (!isProductionOpen(store.getState())) {
      noteScheduled(production);
      patch(store, { remoteProduction: production });
    }
    addLog(`[remote] opened production ${production.id} for this Studio session`);
    clearTimeout(retry);
    failures = 0;
    webinarSilentSince = undefined;
    lastProblem = '';
  };
  const tryLater = (failure: unknown) => {
    const problem = wordsOf(failure, 'production bridge unavailable');
    if (problem !== lastProblem) addLog(`[remote] could not open the production for this broadcast: ${problem}`);
    lastProblem = problem;
    clearTimeout(retry);
    retry = setTimeout(keepOpen, Math.min(FIRST_RETRY_MS * 2 ** failures, LONGEST_RETRY_MS));
    failures += 1;
  };
  /** Opens the production if necessary. Simultaneous calls share one request. */
  const ensureOpen = (): Promise<void> => {
    if (isProductionOpen(store.getState())) return Promise.resolve();
    opening ??= open()
      .catch((failure) => {
        tryLater(failure);
        throw failure;
      })
      .finally(() => {
        opening = undefined;
      });
    return opening;
  };
  const keepOpen = () => {
    if (!isOver && !isContributing(store.getState())) ensureOpen().catch(() => {});
  };
  const end = async () => {
    const productionId = store.getState().remoteProduction?.id;
    if (!productionId || !isProductionOpen(store.getState())) return;
    const { production, terminatedContributions, enforcement } = await ask('end', { productionId });
    for (const key of [KEY, SCHEDULED_KEY]) if (readJson(storage, key) === productionId) writeJson(storage, key, null);
    removeRelaysOf(productionId);
    given.dropGuestsOf(productionId);
    // A scheduled webinar may have been opened in the meantime.
    if (store.getState().remoteProduction?.id === productionId)
      patch(store, { remoteProduction: production, remoteInvite: null, audiencePicture: null });
    const cleanup = enforcement?.state === 'pending' ? ' with media cleanup pending reconciler retry' : '';
    addLog(
      `[remote] production ${productionId} ended; ${terminatedContributions} contribution session(s) terminated${cleanup}.`,
    );
  };
  /** The production was opened right after the last show, with the title that still stood there. */
  const bringTitle = async () => {
    const before = store.getState();
    if (titleAtService === titleOf(before) || !isUnused(before)) return;
    const production = await create();
    const productionId = before.remoteProduction?.id ?? '';
    if (production.id !== productionId && isOpenProduction(store.getState(), productionId)) replace(production);
  };
  const endRemoteProduction = (): Promise<void> => {
    ending ??= end().finally(() => {
      ending = undefined;
    });
    return ending;
  };
  const endLater = (productionId: string, waitMs: number) => {
    clearTimeout(endRetry);
    endRetry = setTimeout(async () => {
      const state = store.getState();
      // By now, the guests may belong to the next show.
      if (isBroadcasting(state) || outlivesBroadcast(state) || !isOpenProduction(state, productionId)) return;
      await endRemoteProduction().catch(() => endLater(productionId, Math.min(waitMs * 2, LONGEST_RETRY_MS)));
    }, waitMs);
  };
  const stop = watchFields(store, ['remoteProduction', 'contributorSession'], keepOpen);
  keepOpen();

  return {
    /** For new guests or a webinar. The late end of the last show must not disconnect them. */
    ensureOpen: async (): Promise<void> => {
      clearTimeout(endRetry);
      await ensureOpen();
      await bringTitle().catch(() => {});
    },
    /** Changes to another open production. */
    replace,
    /**
     * Changes from a scheduled webinar back to the account's usual production. If the service does not answer, there is
     * none until `keepOpen` succeeds.
     */
    backToUsual: async (): Promise<void> => {
      writeJson(storage, SCHEDULED_KEY, null);
      const production = await askForOpen().catch(() => null);
      if (!production || !isOpenProduction(store.getState(), production.id)) replace(production);
    },
    /**
     * Call this when the list could not be read. Opens a new production only if the service no longer knows this one.
     */
    replaceIfForgotten: async (failure: unknown): Promise<never> => {
      // Open none while Studio is a guest in another show.
      const forgotten = !isContributing(store.getState()) && store.getState().remoteProduction?.id;
      // Wait between attempts, in case the service forgets the new one immediately.
      if (forgotten && failure instanceof UnknownToService && Date.now() - replacedAt > LONGEST_RETRY_MS) {
        const production = await askForOpen();
        if (production.id !== forgotten && isOpenProduction(store.getState(), forgotten)) {
          replacedAt = Date.now();
          replace(production);
          addLog(`[remote] the service has forgotten production ${forgotten}; opened ${production.id}`);
        }
      }
      throw failure;
    },
    /** Disconnects all guests. Studio then opens a new production for the next ones. */
    endRemoteProduction,
    /** Waits for an end that is under way. */
    whenEnded: async (): Promise<void> => {
      await ending?.catch(() => {});
    },
    /** Call this when the operator has ended the broadcast. Keeps trying until the service has been told. */
    endWithBroadcast: async (): Promise<void> => {
      if (outlivesBroadcast(store.getState())) return;
      const productionId = store.getState().remoteProduction?.id ?? '';
      try {
        await endRemoteProduction();
      } catch (failure) {
        const problem = wordsOf(failure, 'The production server did not answer.');
        addLog(`[remote] production termination failed after owner broadcast end: ${problem}`);
        const text = `The broadcast ended, but Studio could not confirm contributor termination. ${problem}`;
        notices.showNoticeModal({ title: 'Production cleanup pending', text });
        endLater(productionId, FIRST_RETRY_MS);
      }
    },
    dispose: () => {
      isOver = true;
      stop();
      clearTimeout(retry);
      clearTimeout(endRetry);
    },
  };
};
export type OwnProduction = ReturnType<typeof createOwnProduction>;
