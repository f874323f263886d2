/*
 * Draws the recording page from its props alone: the facts about the file, the storage estimate,
 * the switch for automatic recording and the foot with status and buttons. Whether a recording
 * runs decides most of the foot: the status text, the "Show file" button and the label of the main
 * button. Reading the disk and starting or stopping are left to the parent.
 */
import { Folder } from 'lucide-react';
import { Button, Checkbox, Facts, Icon, PageSection, Progress, SurfacePage, sizeText } from '../../../ui';
import type { OutputQuality } from '../../scenes';
import { type DiskSpace, freeSpaceText, hourlyEstimate, qualityText, usedPercent } from './figures';

type RecordingPageProps = {
  /**
   * The quality text, the hourly estimate and the free space text are all worked out from this, so
   * pass the quality that recordings really use, with its bitrate already clamped.
   */
  quality: OutputQuality;
  folder: string;
  /**
   * Undefined until the disk has been read, or if the host could not tell.
   */
  space: DiskSpace | undefined;
  recordLocally: boolean;
  /**
   * Also true while the recording is starting. It takes precedence over `isSaving`: if a new
   * recording runs while an older file is being finished, the status shows the bytes written.
   */
  isRecording: boolean;
  /** The recording is starting, and cannot be stopped yet. */
  isStarting: boolean;
  /** The file of the last recording is not finished yet. */
  isSaving: boolean;
  /**
   * Counts only while recording. Otherwise the free space text is given 0, whatever number was
   * left from the last file.
   */
  recordingBytes: number;
  /** Shows the last recording in the file manager. */
  onShowFile: (() => void) | undefined;
  onChangeFolder: () => void;
  onRecordLocally: (isOn: boolean) => void;
  /**
   * One button both starts and stops, so the parent must pass the action that fits `isRecording`.
   */
  onToggle: () => void;
};

/**
 * Shown only while no recording runs.
 */
const SAVING = 'Saving the recording. This can take a few minutes. Keep the disk connected.';

/** The page that shows what is recorded, where it is saved and how much space it needs. */
export const RecordingPage = ({ quality, folder, space, isRecording, ...props }: RecordingPageProps) => {
  // Quality, audio bitrate and folder come from the props. The container, codec and mode are fixed
  // texts, so a change of format in the recorders has to be made here as well.
  const facts = {
    'Recording mode': 'Vero output',
    Container: 'MP4 · plays even after a crash',
    'Video codec': 'H.264',
    Quality: qualityText(quality),
    'Audio tracks': `Master mix · ${quality.audioBitrate} kbps`,
    'Save location': (
      <>
        <Icon of={Folder} />
        <span className="grow save-folder">{folder || 'Not selected'}</span>
        <Button size="s" onClick={props.onChangeFolder}>
          Change
        </Button>
      </>
    ),
  };
  return (
    <>
      <SurfacePage>
        <Facts facts={facts} />
        <div>
          <PageSection title="Estimated storage">
            <p className="page-figure">{hourlyEstimate(quality)}</p>
            <p className="note">{freeSpaceText(space, quality, isRecording ? props.recordingBytes : 0)}</p>
            <Progress label="Disk space in use" percent={usedPercent(space)} />
          </PageSection>
          <section className="page-section">
            <Checkbox label="Record with Go Vero" isChecked={props.recordLocally} onChange={props.onRecordLocally} />
            <p className="note">Start automatically when Vero begins.</p>
          </section>
        </div>
      </SurfacePage>
      <footer className="dialog__foot">
        <span className="note grow" role="status">
          {isRecording && `${sizeText(props.recordingBytes)} written`}
          {!isRecording && props.isSaving && SAVING}
        </span>
        {!isRecording && props.onShowFile && <Button onClick={props.onShowFile}>Show file</Button>}
        <Button
          kind={isRecording ? 'default' : 'main'}
          data-press-once
          isBusy={props.isStarting}
          onClick={props.onToggle}
        >
          {isRecording ? 'Stop and save recording' : 'Start recording'}
        </Button>
      </footer>
    </>
  );
};
