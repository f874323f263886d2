/*
 * Builds the media area of the studio: its actions add, replace and change clips in the store,
 * while playback is left to the running clips. A file takes the same path whether it is added or
 * replaced: get a path, check the file, change the store, then tell the host's library. A watcher
 * on the store reports later changes of place, crop or settings to that library. The result holds
 * subscriptions, so dispose has to be called when it is no longer used.
 */
import type { Result } from '../../../bridge/declaration';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { MediaKind, MediaLibraryItem } from '../../../bridge/media/media';
import { type Store, watchFields } from '../../store';
import { fullCrop, type MediaPlaybackSettings, type MediaSource, type Orientation } from '../composition';
import type { Feeds } from '../feeds';
import type { Program } from '../program';
import { createArea, type Notices, type StudioState } from '../runtime';
import { type Canvas, changeLayer, findLayer, patchRecord } from '../scenes';
import type { Sound } from '../sound';
import { MEDIA_NAME_MAX_CHARS, type NewClip, newMediaId, withNewClip } from './clips/clipRecords';
import type { TakenOver } from './clips/clipsOnAir';
import { isReplayTime, withNextMode, withSoundOnly } from './clips/clipUses';
import { followFiles } from './clips/followFiles';
import { createFileChange } from './clips/otherFile';
import { createRunningClips } from './clips/runningClips';
import { validateMediaFile } from './files/checkFile';
import { type MediaRefusal, mediaFileName, mediaKindForFile } from './files/mediaFiles';
import type { MediaCommand } from './transport/playback';

type Given = {
  store: Store<StudioState>;
  host: VarNeloBridge['media'];
  program: Pick<Program, 'onAir' | 'change' | 'untilShown'>;
  feeds: Pick<Feeds, 'setTrack' | 'setResting'>;
  mixer: Sound['mixer'];
  changeHistory: Canvas['changeHistory'];
  notices: Notices;
  addLog: (line: string) => void;
  takenOver?: TakenOver;
};

type Done = { ok: true } | { ok: false; canceled?: true; message?: string };
/**
 * Has no message on purpose of its readers: relinkMediaSource shows a notice only if there is one,
 * so a cancel stays silent.
 */
const CANCELED = { ok: false, canceled: true } as const;

/**
 * What the library remembers of a clip. The library keeps the old value of a field that is missing here, so a crop that
 * was reset is sent as a full one.
 */
const setupOf = ({ settings, crop, x, y, w, h }: MediaSource, orientation: Orientation) => ({
  settings,
  crop: crop ?? fullCrop(),
  box: { x, y, w, h, orientation },
});
/**
 * Compared with !==, so a change is seen only if the record gets a new value or object; one that
 * is mutated in place goes unnoticed. The name is not among them, as setupOf does not send it.
 */
const SETUP_FIELDS = ['filePath', 'settings', 'crop', 'x', 'y', 'w', 'h'] as const;

/** The video and audio clips of the production. */
export const createMedia = ({ store, host, program, notices, addLog, ...given }: Given) => {
  const clips = createRunningClips({
    ...given,
    store,
    program,
    notices,
    addLog,
    // watcher is declared below and needs clips itself. The arrow function puts off the access
    // until the call, so createRunningClips must not call it while it is still being set up.
    isUnchanged: (filePath) => watcher.isUnchanged(filePath),
  });
  const watcher = followFiles({ clips, host });
  const files = createFileChange({ ...given, store, program });

  // Nobody waits for the library, and a failure is ignored: the clip is in the production either
  // way. Without a host, nothing happens.
  const remember = (filePath: string, kind: MediaKind, setup: object = {}) =>
    void host?.rememberFile?.({ filePath, kind, ...setup }).catch(() => {});
  // The clips and the scene at the last change, with which the next one is compared. It begins
  // with the present state, so clips that are there already are not reported as changed.
  let remembered: Pick<StudioState, 'mediaSources' | 'activeScene'> = store.getState();
  const stopRemembering = watchFields(store, ['mediaSources'], ({ mediaSources, orientation, activeScene }) => {
    const before = new Map(remembered.mediaSources.map((source) => [source.id, source]));
    const isSameScene = activeScene === remembered.activeScene;
    // Has to come before the return below. Otherwise the first change after a switch of scene
    // would still be compared with the old scene.
    remembered = { mediaSources, activeScene };
    // Another scene may show the same clip elsewhere. Opening it must not put the clip before the newest in the library.
    if (!isSameScene) return;
    // A clip that was not there before is skipped here, because addMediaSource reports it itself.
    // A clip without a file path has nothing under which the library could keep it.
    for (const source of mediaSources) {
      const known = before.get(source.id);
      if (known && source.filePath && SETUP_FIELDS.some((field) => source[field] !== known[field]))
        remember(source.filePath, source.kind, setupOf(source, orientation));
    }
  });

  // Tells the operator and the log, and returns the result that the action passes on. The
  // production has not been changed at this point.
  const refuse = (filePath: string, { reason, message }: MediaRefusal): Done => {
    notices.showNoticeModal({
      title: reason === 'not-media' ? 'Not a media file' : 'Unsupported format',
      text: message,
      isVerbatim: true,
      acceptText: 'Got it',
    });
    // The message may have several lines. The notice shows them all, the log takes only the first.
    addLog(`[media] ${mediaFileName(filePath)} refused: ${message.split('\n')[0]}`);
    return { ok: false, message };
  };

  // Only chooses and checks, without adding anything. A refusal comes back as a message for the
  // caller to show; unlike refuse, it opens no notice.
  const chooseMediaFile = async ({ kind }: { kind?: MediaKind } = {}): Promise<Result<{ filePath: string }>> => {
    if (!host?.chooseFile)
      return { ok: false, message: 'Media sources are only available in VarNelo Studio for desktop.' };
    const chosen = await host.chooseFile({ kind });
    if (!chosen.ok) return chosen;
    const check = await validateMediaFile(chosen.filePath, kind);
    return check.ok ? { ok: true, filePath: chosen.filePath } : { ok: false, message: check.message };
  };
  /** The given path, or the one that the operator chooses. */
  const pathOf = async (given: string | undefined, kind?: MediaKind): Promise<string | Done> => {
    // A path of nothing but spaces counts as none. Callers tell the two results apart by type: a
    // string is a path, an object is the reason to stop. Without a host that can ask, the result
    // is a cancel.
    if (given?.trim()) return given.trim();
    const chosen = host?.chooseFile ? await host.chooseFile({ kind }) : CANCELED;
    return chosen.ok ? chosen.filePath : chosen;
  };

  return {
    transports: clips.transports,
    positionOf: clips.positionOf,
    withPositions: clips.withPositions,
    moment: clips.moment,
    filmsOnVero: clips.filmsOnVero,
    showsOnVero: clips.showsOnVero,
    clearWay: clips.clearWay,
    dispose: () => {
      stopRemembering();
      watcher.dispose();
      clips.dispose();
    },
    actions: {
      chooseMediaFile,
      addMediaSource: async (
        given: { filePath?: string } & Partial<Omit<NewClip, 'filePath' | 'metadata'>> = {},
        signal?: AbortSignal,
      ): Promise<Done> => {
        const filePath = await pathOf(given.filePath, given.kind);
        if (typeof filePath !== 'string') return filePath;
        const check = await validateMediaFile(filePath, given.kind);
        // A drive that hangs may answer long after the operator has given up.
        if (signal?.aborted) return CANCELED;
        if (!check.ok) return refuse(filePath, check);
        // The kind that the file itself suggests goes before the one that was asked for. Video is
        // the last resort, if neither is known.
        const kind = mediaKindForFile(filePath) ?? given.kind ?? 'video';
        // Made outside the update, so that the new clip can be found by it in the store
        // afterwards.
        const id = newMediaId();
        const clip = { ...given, filePath, kind, metadata: check.metadata };
        store.update((state) => withNewClip(state, id, clip, program.onAir.getState().composition));
        // The stored record is read back because it holds the final name, settings and box, which
        // the caller may not have given.
        const added = findLayer(store.getState(), 'mediaSources', id);
        if (added) remember(filePath, kind, setupOf(added, store.getState().orientation));
        const only = kind === 'audio' ? ' (audio only: a mixer channel, no canvas layer)' : '';
        addLog(`[media] ${added?.name} added - ${mediaFileName(filePath)}${only}`);
        return { ok: true };
      },
      /** The clip keeps its place, its settings and its name. It may get a new id. */
      relinkMediaSource: async (
        id: string,
        given?: string,
        onNewId: (id: string) => void = () => {},
      ): Promise<Done> => {
        const source = findLayer(store.getState(), 'mediaSources', id);
        if (!source) return { ok: false, message: 'That media source is no longer in the production.' };
        const filePath = await pathOf(given, source.kind);
        if (typeof filePath !== 'string') {
          // A cancel carries no message and ends quietly; only a real failure to choose a file
          // gets a notice.
          if (!filePath.ok && filePath.message)
            notices.showNoticeModal({ title: 'The file was not replaced', text: filePath.message });
          return filePath;
        }
        const check = await validateMediaFile(filePath, source.kind);
        if (!check.ok) return refuse(filePath, check);
        const file = { filePath, metadata: check.metadata };
        // A clip whose file is gone is relinked, any other is replaced. Only the replacement is
        // given onNewId, so a caller that holds on to the id has to take the new one from there.
        if (source.missing) files.relink(source, file);
        else files.replace(source, file, onNewId);
        // Sent without a setup, so whatever the library already knows about this file stays as it
        // was.
        remember(filePath, source.kind);
        addLog(`[media] ${source.name} relinked to ${mediaFileName(filePath)}`);
        return { ok: true };
      },
      sendMediaCommand: (id: string, command: MediaCommand, isChosen?: boolean) => clips.send(id, command, isChosen),
      updateMediaSourceSettings: (
        id: string,
        { name, ...patch }: Partial<MediaPlaybackSettings> & { name?: string },
      ) => {
        // An empty name, or one of spaces, is ignored and the clip keeps its old one.
        const typed = name?.trim().slice(0, MEDIA_NAME_MAX_CHARS);
        if (typed)
          store.update((state) => changeLayer(state, 'mediaSources', id, (one) => patchRecord(one, { name: typed })));
        // The name was taken out of the patch above, so a mere rename does not reach the running
        // clips.
        if (Object.keys(patch).length > 0) clips.setUp(id, patch);
      },
      toggleMediaSource: (id: string) => {
        // Whether it plays is known to the transports, not to the stored clip. A clip without a
        // transport counts as not playing.
        const isPlaying = clips.transports.getState()[id]?.playing === true;
        store.update((state) =>
          changeLayer(state, 'mediaSources', id, (clip) => withNextMode(clip, isPlaying, isReplayTime(state))),
        );
      },
      setSoundOnly: (id: string, isOn: boolean) =>
        store.update((state) => changeLayer(state, 'mediaSources', id, (film) => withSoundOnly(film, isOn))),
      listMediaLibrary: async (): Promise<{ ok: boolean; items: MediaLibraryItem[] }> => {
        // No host, a host without this call, and a call that fails all end as an empty list with
        // ok false, so the caller needs no catch.
        const listed = await host?.listLibrary?.().catch(() => undefined);
        return listed?.ok ? listed : { ok: false, items: [] };
      },
      forgetMediaFile: async (filePath: string): Promise<{ ok: boolean }> =>
        (await host?.forgetFile?.({ filePath }).catch(() => undefined)) ?? { ok: false },
    },
  };
};
export type Media = ReturnType<typeof createMedia>;
export const useMedia = createArea<Media>('media');
