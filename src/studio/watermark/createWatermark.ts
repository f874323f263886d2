/*
 * Lets the operator edit a draft of the watermark and sends the differences to the service on
 * saving. Choosing, toggling and resetting change only the draft in the store. Saving marks it as
 * busy, runs up to three requests one after another, hands the resulting session on and then
 * rebuilds the draft from the account. If a request fails, the draft stays as it is and a notice
 * appears.
 */
import type { AuthAnswer, SignedIn } from '../../../bridge/account/auth';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { Store } from '../../store';
import { createArea, type Notices, type StudioState } from '../runtime';
import { type WatermarkDraft, watermarkDraftOf } from './state';
import { usesDefaultWatermark, withDefaultWatermark } from './watermark';

type Given = {
  store: Store<StudioState>;
  host: VarNeloBridge['watermark'];
  canEdit: boolean;
  token: () => string;
  updateSessionUser: (session: { token: string; user?: unknown }) => void;
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
};

const UNKNOWN_FAILURE = 'Something went wrong, Please try again';

/**
 * Only an explicit false hides the logo; without a user or a setting it counts as shown.
 */
const showsLogo = ({ user }: StudioState): boolean => user?.subscription.streamingSettings.displayLogo !== false;

/** The operator has gone back to the default logo, but the service still has their own. */
const givesUpOwnLogo = ({ user, watermarkDraft }: StudioState): boolean =>
  usesDefaultWatermark(watermarkDraft) && !usesDefaultWatermark({ base64: '', watermarkURL: user?.watermarkURL ?? '' });

/**
 * Tests the same three differences that `send` acts on, so a new kind of change has to be added in
 * both places.
 */
const isUnsaved = (state: StudioState): boolean => {
  const { displayLogo, base64 } = state.watermarkDraft;
  return displayLogo !== showsLogo(state) || base64 !== '' || givesUpOwnLogo(state);
};

/** The logo on the broadcast. The operator edits a draft, and the service gets it when the operator saves. */
export const createWatermark = ({ store, host, canEdit, token, updateSessionUser, notices, addLog }: Given) => {
  const change = (next: (draft: WatermarkDraft, state: StudioState) => WatermarkDraft) =>
    store.update((state) => ({ ...state, watermarkDraft: next(state.watermarkDraft, state) }));

  const chooseWatermarkImage = async () => {
    if (!canEdit)
      return notices.showNoticeModal({
        title: 'Watermark editing unavailable',
        text: 'This Studio host cannot safely select and upload watermark images.',
      });
    // Without a host or its method the result is undefined, which ends quietly below, just like a
    // canceled choice.
    const chosen = await host?.chooseImage?.();
    if (chosen?.ok) {
      const { previewUrl, fileName, filePath, base64 } = chosen;
      return change((draft) => ({
        ...draft,
        watermarkURL: previewUrl || draft.watermarkURL,
        localFileName: fileName,
        localFilePath: filePath,
        base64,
        dirty: true,
      }));
    }
    if (!chosen || chosen.canceled) return;
    addLog(`[watermark] ${chosen.message || 'image selection failed'}`);
    if (chosen.message) notices.showNoticeModal({ title: 'Watermark', text: chosen.message });
  };

  /** Returns the account after the last step, or `undefined` if no step was needed. */
  const send = async (userId: string, state: StudioState): Promise<SignedIn | undefined> => {
    const { base64, displayLogo } = state.watermarkDraft;
    let latest: SignedIn | undefined;
    // A missing host method gives no answer and counts as a failure, so a change that cannot be
    // sent is not reported as saved. The error also stops the steps after it.
    const step = async (answering: Promise<AuthAnswer<SignedIn>> | undefined) => {
      const answer = await answering;
      if (!answer?.ok) throw new Error(answer?.message || UNKNOWN_FAILURE);
      latest = answer;
    };
    // Built anew for each step, because an answer can bring a new token that the next request must
    // use. The steps therefore cannot run in parallel.
    const request = () => ({ token: latest?.token ?? token(), userId });

    if (base64) await step(host?.upload?.({ ...request(), base64 }));
    if (displayLogo !== showsLogo(state)) await step(host?.display?.({ ...request(), displayLogo }));
    if (givesUpOwnLogo(state)) await step(host?.resetDefault?.(request()));
    return latest;
  };

  const saveWatermarkSettings = async () => {
    const { user, watermarkDraft } = store.getState();
    // A second save during a running one is ignored.
    if (watermarkDraft.saving) return;
    const userId = user?._id || user?.id;
    if (!userId) return addLog('[watermark] user id is missing');
    change((draft) => ({ ...draft, saving: true }));
    // Read after `saving` was set, since that made a new draft object. Taken earlier, it would
    // differ from the current draft even without an edit.
    const sent = store.getState();
    try {
      // If nothing had to be sent, the current token and user stand in for an answer.
      const session = (await send(userId, sent)) ?? { token: token(), user };
      updateSessionUser(session);
      change((draft, state) => {
        // Changes that were made while the service was still answering need another save.
        const dirty = draft !== sent.watermarkDraft && isUnsaved(state);
        return watermarkDraftOf(state.user, { ...draft, saving: false, dirty });
      });
      addLog('[watermark] settings saved');
    } catch (failure) {
      const text = (failure instanceof Error && failure.message) || UNKNOWN_FAILURE;
      addLog(`[watermark] ${text}`);
      notices.showNoticeModal({ title: 'Watermark not saved', text });
      // Frees the draft for another attempt and keeps the edits. Steps that had already succeeded
      // are not undone.
      change((draft) => ({ ...draft, saving: false }));
    }
  };

  return {
    toggleWatermarkDisplay: (displayLogo: boolean) =>
      change((draft, state) => {
        const watermarkDraft = { ...draft, displayLogo };
        // Compared with the account instead of simply set to true: switching the logo off and on
        // again leaves nothing to save, unless an image or a reset is pending.
        return { ...watermarkDraft, dirty: isUnsaved({ ...state, watermarkDraft }) };
      }),
    chooseWatermarkImage,
    // A draft that is already the default is returned unchanged, so it does not become a new
    // object that a running save would take for an edit.
    resetWatermarkToDefault: () =>
      change((draft) => (usesDefaultWatermark(draft) ? draft : withDefaultWatermark(draft))),
    saveWatermarkSettings,
  };
};
export const useWatermark = createArea<{ actions: ReturnType<typeof createWatermark> }>('watermark');
