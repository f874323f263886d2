/*
 * Connects the media dialogs to the actions that choose, add, change and replace clips. A file
 * picked from the library or from disk becomes a `NewMedia` through `setUpMedia`, which leads to
 * the dialog for a new clip; that one hands the finished draft to `addMediaSource`. A clip that
 * exists already is edited by its id instead, with its unsaved draft kept in the shared `drafts`
 * map.
 */
import type { MediaKind } from '../../../../bridge/media/media';
import { type MediaDraft, MediaLibraryDialog, MediaSourceDialog, useMedia } from '../../media';
import { isBox, useNotices, useStudio } from '../../runtime';
import { useSourceDialogs } from '../createSourceDialogs';
import type { MediaEditing, NewMedia } from '../openDialog';

/** Lets the operator choose a file, and opens the dialog that sets it up as a clip. */
const useBrowse = () => {
  const { chooseMediaFile } = useMedia().actions;
  const { showNoticeModal } = useNotices().actions;
  const { setUpMedia } = useSourceDialogs().actions;
  // `replaced` is the new clip whose file is exchanged; its settings go on to the next file.
  // Without it, the dialog starts with no settings.
  return async (kind: MediaKind, replaced?: NewMedia) => {
    const chosen = await chooseMediaFile({ kind });
    // The crop and box of the replaced file do not fit another one.
    if (chosen.ok) return setUpMedia({ kind, filePath: chosen.filePath, settings: replaced?.settings });
    // Cancelling also comes back as not ok, but gets no notice, since nothing went wrong.
    if (!chosen.canceled)
      showNoticeModal({ title: 'That file cannot be used', text: chosen.message, isVerbatim: true });
  };
};

/**
 * Picking a file reopens it with its stored settings. The stored crop and box are checked with
 * `isBox` first, and a box with `w` 0 is dropped as well, so the clip is then added without a box.
 */
export const MediaLibrary = ({ kind }: { kind: MediaKind }) => {
  const { listMediaLibrary, forgetMediaFile } = useMedia().actions;
  const { setUpMedia, closeSourceDialog } = useSourceDialogs().actions;
  const browse = useBrowse();
  return (
    <MediaLibraryDialog
      kind={kind}
      listLibrary={listMediaLibrary}
      forgetFile={forgetMediaFile}
      onPick={({ filePath, settings, crop, box }) =>
        setUpMedia({
          kind,
          filePath,
          settings,
          crop: isBox(crop) ? crop : undefined,
          // A sound is stored with a box without a size.
          box: isBox(box) && box.w > 0 ? box : undefined,
        })
      }
      onBrowse={() => browse(kind)}
      onClose={closeSourceDialog}
    />
  );
};

/** The dialog that sets up a new clip. */
export const NewMediaDialog = ({ file }: { file: NewMedia }) => {
  const { addMediaSource } = useMedia().actions;
  const { closeSourceDialog } = useSourceDialogs().actions;
  const browse = useBrowse();
  // The dialog is not given `crop` and `box`. They go straight to `addMediaSource` along with what
  // the operator typed.
  const { kind, filePath, settings, crop, box } = file;
  return (
    <MediaSourceDialog
      kind={kind}
      filePath={filePath}
      settings={settings}
      onSave={() => {}}
      onAdd={({ name, ...draft }: MediaDraft, signal) =>
        addMediaSource({ kind, filePath, name, settings: draft, crop, box }, signal)
      }
      onRelink={() => void browse(kind, file)}
      onClose={closeSourceDialog}
    />
  );
};

/** The dialog that edits a clip of the production. */
export const MediaEditor = ({ id }: MediaEditing) => {
  const { updateMediaSourceSettings, relinkMediaSource } = useMedia().actions;
  // Typing writes to `drafts` under the clip's id, and the dialog gets its draft from there.
  // Relinking can end with another id, so `goOnWithClip` is told both the old and the new one.
  const { drafts, goOnWithClip, actions } = useSourceDialogs();
  const source = useStudio((state) => state.mediaSources.find((clip) => clip.id === id));
  // The clip can be removed while its dialog is open; then there is nothing left to edit.
  if (!source) return null;
  return (
    <MediaSourceDialog
      kind={source.kind}
      filePath={source.filePath ?? ''}
      source={source}
      draft={drafts.get(id) as MediaDraft | undefined}
      onTyped={(typed) => drafts.set(id, typed)}
      onSave={(draft) => updateMediaSourceSettings(id, draft)}
      onAdd={async () => ({ ok: false })}
      onRelink={() => void relinkMediaSource(id, undefined, (nextId) => goOnWithClip(id, nextId))}
      onClose={actions.closeSourceDialog}
    />
  );
};
