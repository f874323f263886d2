import '../media.css';
import { useRef, useState } from 'react';
import type { MediaKind } from '../../../../bridge/media';
import { Button, Checkbox, Select, Setting, SourceDialogShell, Switch, TextField } from '../../../ui';
import {
  clamp,
  clampMediaRate,
  type MediaPlaybackSettings,
  type MediaSource,
  normalizeMediaPlaybackSettings,
  normalizeMediaTrim,
} from '../../composition';
import { extensionOf, mediaFileName } from '../files/mediaFiles';
import { formatMediaClock, mediaPlaybackRange } from '../transport/playback';
import { MediaFilmstrip } from './MediaFilmstrip';
import { MediaPreview, type PreviewedFile } from './MediaPreview';

export type MediaDraft = MediaPlaybackSettings & { name: string };

const RATES = ['0.25', '0.5', '0.75', '1', '1.25', '1.5', '2', '4'];
const AUTO_PLAY = [
  { value: 'restart', label: 'Restart from the in point and play' },
  { value: 'resume', label: 'Play from current position' },
  { value: 'off', label: 'Do nothing' },
] as const;
const ON_INACTIVE = [
  { value: 'pause', label: 'Pause' },
  { value: 'stop', label: 'Stop and reset' },
  { value: 'keep', label: 'Keep playing' },
] as const;
const onEndOf = (kind: MediaKind) =>
  [
    { value: 'hold', label: kind === 'audio' ? 'Stop at the out point' : 'Hold last frame' },
    { value: 'rewind', label: 'Return to the in point' },
    { value: 'hide', label: kind === 'audio' ? 'Mute the source' : 'Hide source' },
    { value: 'loop', label: 'Loop' },
  ] as const;

/** One that was set otherwise, as by an older project, is offered too. */
const ratesWith = (rate: number) =>
  [...new Set([...RATES, String(rate)])]
    .sort((a, b) => Number(a) - Number(b))
    .map((value) => ({ value, label: `${value}×` }));

const NOTE =
  'Auto Play runs only when the scene actually reaches Program - preparing a scene in Preview never starts playback, so this cannot already be part-way through when it goes on air. It gets its own mixer channel, with the same gain, mute and metering as every other channel, and only Program reaches Master.';
const KIND_NOTES = {
  audio: ' An Audio Source has nothing to draw, so it has no place on the canvas and no slot in the layer order.',
  video: ' Position, size, crop and layer are set on the canvas, like any other source.',
};
const NOT_OPENED = 'This file could not be opened. Its format may not be supported - try MP4 or WebM.';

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
  /** The clip that is edited; without it one is added. */
  source?: MediaSource;
  /** With which the file was used last. */
  settings?: unknown;
  onSave: (draft: MediaDraft) => void;
  onAdd: (draft: MediaDraft) => Promise<{ ok: boolean; message?: string }>;
  onRelink: () => void;
  onClose: () => void;
};

/** The file, the part of it that plays, and how it behaves on air. */
export const MediaSourceDialog = (props: MediaSourceDialogProps) => {
  const { kind, filePath, source, onSave, onAdd, onRelink, onClose } = props;
  const media = useRef<HTMLVideoElement>(null);
  // The draft belongs to the clip: another file only bounds what it says.
  const [settings, setSettings] = useState(() => normalizeMediaPlaybackSettings(source?.settings ?? props.settings));
  const [typedName, setName] = useState(source?.name);
  const [previewed, setPreviewed] = useState<PreviewedFile & { filePath: string }>();
  const [playheadSec, setPlayhead] = useState(0);
  const [error, setError] = useState('');
  const [isAdding, setAdding] = useState(false);

  const name = typedName ?? mediaFileName(filePath);
  const known = previewed?.filePath === filePath ? previewed : { durationSec: 0, width: 0, height: 0 };
  const durationSec = source?.metadata?.durationSec || known.durationSec;
  const { startSec } = mediaPlaybackRange(settings, durationSec);
  const draft: MediaDraft = {
    ...settings,
    ...normalizeMediaTrim(settings.startSec, settings.endSec, durationSec),
    name,
  };

  const change = (patch: Partial<MediaPlaybackSettings>) => {
    setError('');
    setSettings((before) => ({ ...before, ...patch }));
  };
  const trim = (start: number, end: number) => change(normalizeMediaTrim(start, end, durationSec));
  const scrub = (toSec: number) => {
    const at = clamp(toSec, 0, durationSec || Number.POSITIVE_INFINITY);
    setPlayhead(at);
    if (media.current) media.current.currentTime = at;
  };
  const finish = async () => {
    if (source) {
      onSave(draft);
      return onClose();
    }
    setAdding(true);
    const added = await onAdd(draft);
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
      onClose={onClose}
      foot={
        <>
          <Button kind="quiet" onClick={onClose}>
            Cancel
          </Button>
          <Button kind="main" isBusy={isAdding} onClick={finish}>
            {source ? 'Save changes' : isAdding ? 'Adding…' : add}
          </Button>
        </>
      }
    >
      {!source?.missing && (
        <MediaPreview
          {...{ media, filePath, kind, durationSec, playheadSec, startSec }}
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
              every setting below.
            </p>
          )}
        </div>
        <Button onClick={onRelink}>{source?.missing ? 'Relink…' : 'Replace…'}</Button>
      </div>

      <section className="media-dialog__trim" aria-label="Trim">
        <MediaFilmstrip
          {...{ filePath, durationSec, startSec, playheadSec }}
          endSec={draft.endSec}
          hasFrames={kind === 'video'}
          onTrim={trim}
          onScrub={scrub}
        />
        <div className="media-dialog__keys">
          <Button disabled={durationSec <= 0} onClick={() => trim(playheadSec, settings.endSec)}>
            Set in here
          </Button>
          <Button disabled={durationSec <= 0} onClick={() => trim(settings.startSec, playheadSec)}>
            Set out here
          </Button>
          <Button disabled={durationSec <= 0} onClick={() => scrub(startSec)}>
            Go to in
          </Button>
          <Button disabled={durationSec <= 0} onClick={() => trim(0, 0)}>
            Whole file
          </Button>
          <span className="grow" />
          <Checkbox label="Loop between in and out" isChecked={settings.loop} onChange={(loop) => change({ loop })} />
        </div>
      </section>

      <div className="media-dialog__settings">
        <TextField
          label="Name"
          maxLength={80}
          value={name}
          onChange={(typed) => {
            setError('');
            setName(typed);
          }}
        />
        <Select
          label="Playback speed"
          options={ratesWith(settings.rate)}
          value={String(settings.rate)}
          onChange={(rate) => change({ rate: clampMediaRate(Number(rate)) })}
        />
        <Select
          label="Auto Play on scene activation"
          options={AUTO_PLAY}
          value={settings.autoPlay}
          onChange={(autoPlay) => change({ autoPlay })}
        />
        <Select
          label="When the scene becomes inactive"
          options={ON_INACTIVE}
          value={settings.onInactive}
          onChange={(onInactive) => change({ onInactive })}
        />
        <Select
          label="At the end of the media"
          options={onEndOf(kind)}
          value={settings.onEnd}
          onChange={(onEnd) => change({ onEnd })}
        />
        <Setting name="Audio" note="Mute while the source is hidden">
          <Switch
            label="Mute while the source is hidden"
            isOn={settings.muteWhenHidden}
            onChange={(muteWhenHidden) => change({ muteWhenHidden })}
          />
        </Setting>
      </div>
      <p className="note">
        {NOTE}
        {KIND_NOTES[kind]}
      </p>
      {error && (
        <p className="media-dialog__error" role="alert">
          {error}
        </p>
      )}
    </SourceDialogShell>
  );
};
