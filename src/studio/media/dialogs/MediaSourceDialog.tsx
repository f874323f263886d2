/*
 * Edits the settings of a clip, or prepares a new one before it is added. Changes are collected in
 * local state, and the draft derived from them goes to onSave or onAdd only when the operator
 * confirms; onTyped reports each change before that. Preview and trim strip share one video
 * element and one playhead, so a scrub in the strip also moves the picture. The length of the file
 * comes from the clip or, failing that, from the preview, and everything about trimming depends on
 * it.
 */
import '../media.css';
import { useRef, useState } from 'react';
import type { MediaKind } from '../../../../bridge/media/media';
import { Button, SourceDialogShell, TextField } from '../../../ui';
import {
  clamp,
  type MediaPlaybackSettings,
  type MediaSource,
  normalizeMediaPlaybackSettings,
  normalizeMediaTrim,
} from '../../composition';
import { MEDIA_NAME_MAX_CHARS } from '../clips/clipRecords';
import { extensionOf, mediaFileName } from '../files/mediaFiles';
import { formatMediaClock, mediaPlaybackRange } from '../transport/playback';
import { MediaBehaviour } from './MediaBehaviour';
import { MediaPreview, type PreviewedFile } from './MediaPreview';
import { MediaTrim } from './MediaTrim';

export type MediaDraft = MediaPlaybackSettings & { name: string };

const NOT_OPENED = 'This file could not be opened. Its format may not be supported - try MP4 or WebM.';

/**
 * What the clip has stored goes before what the preview measured, and a stored 0 counts as
 * unknown. Parts without a value are left out: a clip in "mp4" with 1920 by 1080, sound and no
 * known length gives "MP4 · 1920×1080 · audio".
 */
const describeFile = (filePath: string, kind: MediaKind, source: MediaSource | undefined, file: PreviewedFile) => {
  const { metadata } = source ?? {};
  const width = metadata?.width || file.width;
  const sound = metadata && (metadata.hasAudio ? 'audio' : 'no audio');
  return [
    (metadata?.container || extensionOf(filePath)).toUpperCase(),
    width > 0 && `${width}×${metadata?.height || file.height}`,
    file.durationSec > 0 && formatMediaClock(file.durationSec),
    kind === 'audio' ? 'audio only' : sound,
  ]
    .filter(Boolean)
    .join(' · ');
};

type MediaSourceDialogProps = {
  kind: MediaKind;
  filePath: string;
  /** The clip to edit. Without it, the dialog adds one. */
  source?: MediaSource;
  /** The settings with which the file was last used. */
  settings?: unknown;
  /** Changes to the clip that were not saved before. */
  draft?: MediaDraft;
  onTyped?: (draft: MediaDraft) => void;
  onSave: (draft: MediaDraft) => void;
  /**
   * The signal is aborted when the dialog is closed, so that a slow file is not added after all.
   */
  onAdd: (draft: MediaDraft, signal: AbortSignal) => Promise<{ ok: boolean; message?: string }>;
  onRelink: () => void;
  onClose: () => void;
};

/** Shows a file, the part of it that plays, and how it behaves on air. */
export const MediaSourceDialog = (props: MediaSourceDialogProps) => {
  const { kind, filePath, source, onTyped, onSave, onAdd, onRelink, onClose } = props;
  const media = useRef<HTMLVideoElement>(null);
  // Unsaved changes come first, then the clip's own settings, then those last used with the file.
  // The last are of unknown shape, which is why the result is normalised.
  const [settings, setSettings] = useState(() =>
    normalizeMediaPlaybackSettings(props.draft ?? source?.settings ?? props.settings),
  );
  // Stays undefined until there is a name from a draft, a clip or the keyboard. Until then the
  // name follows the file.
  const [typedName, setName] = useState(props.draft?.name ?? source?.name);
  // Kept with its path, because a measurement counts only for the file from which it was taken.
  const [previewed, setPreviewed] = useState<PreviewedFile & { filePath: string }>();
  const [playheadSec, setPlayhead] = useState(0);
  const [error, setError] = useState('');
  const [isAdding, setAdding] = useState(false);
  const [shownPath, setShownPath] = useState(filePath);
  // Set during render and not in an effect, so React starts over before the old points are shown
  // with the new file. The condition ends this after one round, as shownPath is then up to date.
  if (shownPath !== filePath) {
    // These belonged to the previous file.
    const { startSec = 0, endSec = 0 } = source?.settings ?? {};
    setShownPath(filePath);
    // Only the in and out points come from the clip, or become 0 for a new one. Speed and the
    // other unsaved choices are kept.
    setSettings((before) => ({ ...before, startSec, endSec }));
    setError('');
    setPlayhead(0);
  }

  // Uses ?? and not ||, so a field that the operator has emptied stays empty instead of filling up
  // with the file name.
  const name = typedName ?? mediaFileName(filePath);
  const known = previewed?.filePath === filePath ? previewed : { durationSec: 0, width: 0, height: 0 };
  const durationSec = source?.metadata?.durationSec || known.durationSec;
  const { startSec } = mediaPlaybackRange(settings, durationSec);
  // The points are normalised again on each render, because the length may become known only after
  // they were set.
  const draft: MediaDraft = {
    ...settings,
    ...normalizeMediaTrim(settings.startSec, settings.endSec, durationSec),
    name,
  };

  // The new state is there only at the next render, so onTyped gets the present draft with the
  // patch laid over it.
  const change = (patch: Partial<MediaPlaybackSettings>) => {
    setError('');
    setSettings((before) => ({ ...before, ...patch }));
    onTyped?.({ ...draft, ...patch });
  };
  // The strip may send points that have crossed or an end of 0; they are normalised before they
  // are kept.
  const trim = (start: number, end: number) => change(normalizeMediaTrim(start, end, durationSec));
  const scrub = (toSec: number) => {
    // While the length is unknown it is 0, and as an upper limit that would send every scrub back
    // to the start. So there is no limit then.
    const at = clamp(toSec, 0, durationSec || Number.POSITIVE_INFINITY);
    // Set directly as well, since there is no element to report the time when the file is missing.
    setPlayhead(at);
    if (media.current) media.current.currentTime = at;
  };
  // One controller for the whole life of the dialog. It is aborted only on closing, so after a
  // failed attempt the operator can try again with the same signal.
  const adding = useRef(new AbortController());
  const close = () => {
    adding.current.abort();
    onClose();
  };
  // An existing clip is saved and the dialog closes at once. A new one has to be checked first, so
  // the dialog stays open and can show why it was refused.
  const finish = async () => {
    if (source) {
      onSave(draft);
      return onClose();
    }
    setAdding(true);
    const { signal } = adding.current;
    const added = await onAdd(draft, signal);
    // The operator has closed the dialog in the meantime, and close has already called onClose. It
    // must not be called a second time.
    if (signal.aborted) return;
    setAdding(false);
    if (added.ok) onClose();
    else setError(added.message || 'That file could not be added.');
  };
  const add = kind === 'audio' ? 'Add audio' : 'Add video';

  return (
    <SourceDialogShell
      title={source ? `Edit ${source.name || 'media source'}` : kind === 'audio' ? 'Add audio' : 'Add a video'}
      description={`${kind === 'audio' ? 'Listen to' : 'Watch'} it, mark the part that plays, and decide how it behaves on air.`}
      isWide
      staysOnOutsidePress
      bodyClassName="media-dialog"
      onClose={close}
      foot={
        <>
          <Button onClick={close}>Cancel</Button>
          <Button kind="main" className="btn--steady" isBusy={isAdding} onClick={finish}>
            {source ? 'Save changes' : isAdding ? 'Adding…' : add}
          </Button>
        </>
      }
    >
      {!source?.missing && (
        <MediaPreview
          media={media}
          filePath={filePath}
          kind={kind}
          durationSec={durationSec}
          playheadSec={playheadSec}
          startSec={startSec}
          onLoaded={(file) => setPreviewed({ ...file, filePath })}
          onTime={setPlayhead}
          onError={() => setError(NOT_OPENED)}
        />
      )}
      <div className="media-dialog__file" data-tally={source?.missing ? 'alert' : undefined}>
        <div className="grow">
          <p className="media-dialog__name" data-tip={filePath}>
            {mediaFileName(filePath)}
          </p>
          <p className="note">{describeFile(filePath, kind, source, { ...known, durationSec })}</p>
          {source?.missing && (
            <p className="note">
              This file is no longer at its saved location. Relink it and the source keeps its position, crop, layer and
              settings. A file of another length plays whole.
            </p>
          )}
        </div>
        <Button onClick={onRelink}>{source?.missing ? 'Relink…' : 'Replace…'}</Button>
      </div>

      <MediaTrim
        filePath={filePath}
        kind={kind}
        settings={settings}
        durationSec={durationSec}
        playheadSec={playheadSec}
        endSec={draft.endSec}
        onTrim={trim}
        onScrub={scrub}
        onLoop={(loop) => change({ loop })}
      />

      <MediaBehaviour kind={kind} settings={settings} onChange={change}>
        <TextField
          label="Name"
          maxLength={MEDIA_NAME_MAX_CHARS}
          value={name}
          onChange={(typed) => {
            setError('');
            setName(typed);
            onTyped?.({ ...draft, name: typed });
          }}
        />
      </MediaBehaviour>
      {error && (
        <p className="media-dialog__error" role="alert">
          {error}
        </p>
      )}
    </SourceDialogShell>
  );
};
