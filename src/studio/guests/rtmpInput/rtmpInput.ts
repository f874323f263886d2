import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import type { RtmpInput } from '../../../../bridge/media/media';
import { type Store, watch } from '../../../store';
import type { Composition } from '../../composition';
import { type EncoderRecord, findRtmpInput, RTMP_INPUT_ID } from '../../remote';
import { isContributing, type Notices, type StudioState } from '../../runtime';
import { canvasesOf } from '../../scenes';
import type { GuestList } from '../guestList';
import type { Places } from '../onAir/places';
import { UnknownToService, wordsOf } from '../productionCalls';
import { createCopiedKey } from './copiedKey';

const NOT_FOUND = 404;
const CHECK_EVERY_MS = 3000;
const CHECK_RECEIVED_EVERY_MS = 8000;
const LONGEST_TITLE = 100;
const NEW_KEY = {
  title: 'The RTMP input has a new stream key',
  text: 'Copy it into your encoder. You find it under “Add source”, “RTMP input”.',
  isInCorner: true,
};

type Given = {
  store: Store<StudioState>;
  bridge: Pick<VarNeloBridge, 'media' | 'stream'>;
  userId: string;
  storage: Storage;
  token: () => string;
  list: Pick<GuestList, 'putInput' | 'remove' | 'patchRelay'>;
  places: Pick<Places, 'drop' | 'hideEverywhere' | 'enter'>;
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

/** An answer without the server's address leaves the known one. */
const credentialsOf = ({ streamId, ingestServerUrl, streamKey, keyVersion }: RtmpInput): Partial<RtmpInput> => ({
  streamId,
  streamKey,
  keyVersion,
  ...(ingestServerUrl && { ingestServerUrl }),
});
/**
 * The status and the preview in an answer. It leaves out the fields for the canvas and the sound, which only the
 * operator changes. An answer without a preview address leaves the known one.
 */
const newsIn = ({ previewUrl, playbackUrl, whepPreviewUrl, authorization, iceServers, ...more }: RtmpInput) => ({
  ...((previewUrl || whepPreviewUrl) && { previewUrl, playbackUrl, whepPreviewUrl, authorization, iceServers }),
  inputReady: more.inputReady,
  inputStatus: more.inputStatus,
  status: more.status,
});

type Calls = Required<NonNullable<VarNeloBridge['media']>>;
type Asked = Promise<Awaited<ReturnType<Calls['createObsRtmpRelay']>>> | undefined;

const relayOf = async (answer: Asked, otherwise: string): Promise<RtmpInput> => {
  const given = await answer;
  if (given?.ok) return given.relay;
  const words = given?.message || otherwise;
  throw given?.status === NOT_FOUND ? new UnknownToService(words) : new Error(words);
};
/** For calls that create a key. A status check may leave the key out. */
const relayWithKeyOf = async (answer: Asked, otherwise: string): Promise<RtmpInput> => {
  const relay = await relayOf(answer, otherwise);
  if (relay.streamId && relay.streamKey) return relay;
  throw new Error(otherwise);
};

const showsInput = ({ remoteSources }: Composition): boolean =>
  remoteSources.some(({ relayId }) => relayId === RTMP_INPUT_ID);
const isInScenes = (state: StudioState): boolean => canvasesOf(state).some(showsInput);

/** Studio's one input for an outside encoder: its server, its key and its status. */
export const createRtmpInput = ({ store, bridge, token, list, places, notices, addLog, userId, storage }: Given) => {
  const { media } = bridge;
  const copiedKey = createCopiedKey(storage);
  let opening: Promise<void> | undefined;
  let renewing: Promise<void> | undefined;
  /** The answer to a request for a new key was lost, so the next status check must bring the valid key. */
  let isKeyUncertain = false;
  /** The status is checked every few seconds, so the same failure is logged only once. */
  let lastTrouble = '';
  const find = () => findRtmpInput(store.getState().relays);

  const create = async () => {
    const { streamTitle, quality } = store.getState();
    const request = {
      token: token(),
      name: find()?.name ?? 'OBS RTMP 1',
      streamTitle: streamTitle.trim().slice(0, LONGEST_TITLE),
      isLandscape: quality.orientation !== 'portrait',
    };
    const input = await relayWithKeyOf(
      media?.createObsRtmpRelay?.(request),
      'Could not get the RTMP details. Please try again.',
    );
    isKeyUncertain = false;
    if (copiedKey.replaceWith(input.streamKey)) notices.showNoticeModal(NEW_KEY);
    const before = find();
    list.putInput({
      enabled: true,
      stage: 'preview',
      activated: isInScenes(store.getState()),
      ...input,
      // If the service has forgotten the input, it returns a new one, which the same layers show.
      ...(before && { ...before, ...credentialsOf(input), ...newsIn(input), subscribeError: '' }),
      id: RTMP_INPUT_ID,
    });
    addLog(
      `[relay] created OBS RTMP credentials on media server for stream ${input.streamId}. Waiting for third-party input.`,
    );
  };

  const noteTrouble = (failure: unknown): false => {
    const trouble = wordsOf(failure, 'unknown error');
    if (trouble !== lastTrouble) addLog(`[relay] OBS RTMP status check failed: ${trouble}`);
    lastTrouble = trouble;
    return false;
  };

  /** Returns false after a failure, and `undefined` if there is no input. */
  const check = async (): Promise<boolean | undefined> => {
    const asked = find();
    if (!asked?.streamId || !asked.streamKey) return undefined;
    const takesKey = isKeyUncertain;
    try {
      const answer = await relayOf(
        media?.getThirdPartyRtmpStatus?.({ token: token(), streamId: asked.streamId }),
        'unknown error',
      );
      // The key may have been replaced in the meantime.
      if (find()?.streamKey !== asked.streamKey) return true;
      const isNewKey = takesKey && isKeyUncertain && answer.streamKey !== '';
      if (isNewKey) {
        isKeyUncertain = false;
        copiedKey.replaceWith(answer.streamKey);
      }
      lastTrouble = '';
      list.patchRelay(asked.id, { ...newsIn(answer), ...(isNewKey && credentialsOf(answer)) });
      return true;
    } catch (failure) {
      if (failure instanceof UnknownToService && find()?.streamKey === asked.streamKey)
        list.patchRelay(asked.id, { streamKey: '', inputReady: false, inputStatus: 'offline', status: 'offline' });
      return noteTrouble(failure);
    }
  };

  const openOnce = () => {
    opening ??= create().finally(() => {
      opening = undefined;
    });
    return opening;
  };

  /** Makes sure that there is an input with a key. Returns false after a failure, which a notice reports. */
  const open = async (): Promise<boolean> => {
    await takenOver;
    if (isContributing(store.getState())) {
      const text = 'The RTMP input is not available while you are a guest in another Studio.';
      notices.showNoticeModal({ title: 'Owner controls unavailable', text });
      return false;
    }
    if (find()?.streamKey) return true;
    try {
      await openOnce();
      return true;
    } catch (failure) {
      const text = wordsOf(failure, 'Could not create the RTMP details. Please try again.');
      notices.showNoticeModal({ title: 'RTMP Input Setup Failed', text });
      addLog(`[relay] OBS RTMP credential creation failed: ${text}`);
      return false;
    }
  };

  const renew = async () => {
    const asked = find();
    if (!asked?.streamId) return;
    try {
      const input = await relayWithKeyOf(
        media?.regenerateObsRtmpRelayKey?.({ token: token(), streamId: asked.streamId }),
        'Could not create a new Stream Key. Please try again.',
      );
      isKeyUncertain = false;
      copiedKey.replaceWith(input.streamKey);
      const before = find();
      if (!before) return;
      const waiting = { inputReady: false, inputStatus: 'waiting', status: 'waiting', activated: false };
      list.putInput({ ...before, ...newsIn(input), ...credentialsOf(input), ...waiting });
      places.drop([before.id]);
      addLog(`[relay] regenerated OBS RTMP stream key for ${before.name}; previous key is invalid.`);
    } catch (failure) {
      isKeyUncertain = true;
      const text = wordsOf(failure, 'Unable to regenerate the RTMP stream key.');
      notices.showNoticeModal({ title: 'Stream Key Refresh Failed', text });
      addLog(`[relay] OBS RTMP key regeneration failed: ${text}`);
      await check();
    }
  };

  /**
   * Checks the input while a dialog shows its server and key, until the returned function is called. `onUnavailable` is
   * called if there is no input; a notice has told the operator why.
   */
  const watchInput = (onUnavailable: () => void): (() => void) => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    let hasEnded = false;
    const look = async () => {
      const isThere = await open();
      if (!isThere && !hasEnded) onUnavailable();
      const input = find();
      if (input && !input.isWatched && !hasEnded) list.patchRelay(input.id, { isWatched: true });
      if (isThere) await check();
      const pauseMs = find()?.inputReady ? CHECK_RECEIVED_EVERY_MS : CHECK_EVERY_MS;
      if (!hasEnded && isThere) timer = setTimeout(look, pauseMs);
    };
    void look();
    return () => {
      hasEnded = true;
      clearTimeout(timer);
      const input = find();
      if (input) list.patchRelay(input.id, { isWatched: false });
    };
  };

  /** Takes the input off the air at once, then ends it at the service, which also disconnects the encoder. */
  const remove = async (input: EncoderRecord) => {
    const { id, streamId = '' } = input;
    places.hideEverywhere(id);
    const answer = await bridge.stream?.endOwnedStream?.({ token: token(), streamId });
    if (!answer) throw new Error('This version of Studio cannot remove the RTMP input.');
    if (!answer.ok && answer.status !== NOT_FOUND)
      throw new Error(answer.message || 'Could not confirm that the RTMP input was removed. Please try again.');
    copiedKey.forget();
    list.remove([id]);
    places.drop([id]);
    addLog('[relay] OBS / RTMP input removed from Studio.');
  };

  /**
   * Gives the record to the host process, for the next page if this one dies. Leaves out the state of this connection.
   */
  const remember = (input: EncoderRecord | undefined) => {
    const lasting: Partial<EncoderRecord> = { isWatched: false, subscribeStatus: 'idle', subscribeError: '' };
    const streamId = input?.streamId ?? '';
    media?.rememberRtmpInput?.(input ? { userId, streamId, relay: { ...input, ...lasting } } : null);
  };
  let hasEnded = false;
  let reopening: ReturnType<typeof setTimeout> | undefined;
  /** Opens the input for an encoder that has a place in a scene since an earlier start. */
  const reopen = async () => {
    if (hasEnded || find() || !isInScenes(store.getState())) return;
    const isOpen = !isContributing(store.getState()) && (await openOnce().then(() => true, noteTrouble));
    if (!isOpen && !hasEnded) reopening = setTimeout(reopen, CHECK_EVERY_MS);
  };
  let stopRemembering = () => {};
  const takeOver = async () => {
    const kept = await media?.keptRtmpInput?.().catch(() => null);
    if (hasEnded) return;
    if (kept) list.putInput(kept.relay as EncoderRecord);
    stopRemembering = watch(store, ({ relays }) => findRtmpInput(relays), remember);
    void reopen();
  };
  const takenOver = takeOver();

  return {
    remove,
    /** Part of refreshing everything that depends on the account. */
    refreshWithAccount: async (): Promise<void> => {
      await takenOver;
      const isUpdated = await check();
      const updated = isUpdated === true ? 1 : 0;
      const unavailable = isUpdated === false ? 1 : 0;
      addLog(`[refresh] OBS inputs checked (${updated} updated, ${unavailable} unavailable); Stream Keys preserved`);
    },
    actions: {
      watchRtmpInput: watchInput,
      refreshObsRtmpStatus: check,
      regenerateObsRtmpKey: (): Promise<void> => {
        renewing ??= renew().finally(() => {
          renewing = undefined;
        });
        return renewing;
      },
      /** Adds the input to the open canvas only. */
      addObsRtmpRelayToPreview: (): boolean => {
        const input = find();
        if (!input?.inputReady) {
          addLog(`[relay] OBS input ${input?.name ?? ''} is not ready to add to Preview.`);
          return false;
        }
        list.putInput({ ...input, activated: true, enabled: true, stage: 'preview' });
        places.enter(input.id, store.getState().activeScene);
        addLog(`[relay] ${input.name} added to Preview.`);
        return true;
      },
    },
    dispose: () => {
      hasEnded = true;
      clearTimeout(reopening);
      stopRemembering();
    },
  };
};
