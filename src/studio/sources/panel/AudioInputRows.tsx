/*
 * Lists the audio channels that have no picture, each with keys to mute and delete it.
 * `listAudioInputRows` turns the channel map into plain row models, and `AudioInputRows` picks a
 * component for each. A DAW row wraps the ordinary one, replaces its detail and problem with the
 * DAW's own state, and puts a level slider and a key for choosing the DAW inside it. Deleting goes
 * to the caller as a `Removable`, so nothing is removed here until its `remove` is called.
 */
import { AudioLines, Piano, Volume2, VolumeX, X } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton, Row, RowKeys, Slider } from '../../../ui';
import { type ChannelMap, isOverruled, UNITY_FADER, useDawChannel, useSound } from '../../sound';
import { useSourceDialogs } from '../createSourceDialogs';
import { RowVolume } from './RowVolume';
import type { Removable } from './removal';

export type AudioInputRowModel = {
  key: string;
  title: string;
  detail: string;
  isMuted: boolean;
  /** Another channel is soloed. */
  isOverruled: boolean;
  /** The reason why the input is silent. */
  problem: string | undefined;
  isDaw: boolean;
  gain: number;
};

/** Channels without a picture. */
const INPUT_TYPES = ['audio-interface', 'manual-external', 'system-audio', 'daw-audio'];

/**
 * A channel without a type counts as an empty string, which is not in `INPUT_TYPES`, so it gets no
 * row.
 */
export const listAudioInputRows = (channels: ChannelMap): AudioInputRowModel[] =>
  Object.entries(channels)
    .filter(([, { type = '' }]) => INPUT_TYPES.includes(type))
    .map(([key, channel]) => {
      // An empty label falls back to "Computer sound" for system audio, and to the channel's key
      // for other inputs. An error replaces the mono or stereo detail, while its full text goes
      // into `problem`.
      const { type, label, mono, error, gain } = channel;
      const isComputer = type === 'system-audio';
      const what = isComputer ? 'Audio · this computer' : `Audio input · ${mono ? 'mono' : 'stereo'}`;
      return {
        key,
        title: label || (isComputer ? 'Computer sound' : key),
        problem: error,
        detail: error ? 'Source unavailable' : what,
        isMuted: channel.muted,
        isOverruled: isOverruled(channels, key),
        isDaw: type === 'daw-audio',
        gain,
      };
    });

/**
 * Mute is checked first: a muted channel stays silent even after the solo is cleared, so the hint
 * about the solo would mislead.
 */
const tipFor = ({ isMuted, isOverruled }: AudioInputRowModel): string => {
  if (isMuted) return 'Muted';
  return isOverruled ? 'Silent until the solo is cleared' : 'In the mix';
};

type RowProps = { row: AudioInputRowModel; hasVolume: boolean; onDelete: (input: Removable) => void };

/**
 * `children` come before the mute and delete keys; the DAW row uses this place for its slider.
 */
const InputRow = ({ row, hasVolume, onDelete, children }: RowProps & { children?: ReactNode }) => {
  const { key, title, detail, isMuted, problem } = row;
  const { updateChannel, deleteAudioChannel } = useSound().actions;
  return (
    <Row
      icon={AudioLines}
      name={title}
      more={detail}
      title={problem}
      tally={problem ? 'alert' : undefined}
      isOff={isMuted}
    >
      {children}
      <RowKeys>
        <IconButton
          icon={isMuted ? VolumeX : Volume2}
          label={`${isMuted ? 'Unmute' : 'Mute'} ${title}`}
          data-tip={tipFor(row)}
          data-press-once
          onClick={() => updateChannel(key, { muted: !isMuted })}
        />
        <IconButton
          icon={X}
          label={`Delete ${title}`}
          data-tip="Delete this input"
          onClick={() => onDelete({ name: title, remove: () => deleteAudioChannel(key) })}
        />
      </RowKeys>
      {hasVolume && <RowVolume title={title} channel={key} />}
    </Row>
  );
};

/** Also shows the state of the DAW, and lets the operator choose another one. */
const DawChannelRow = ({ row, onDelete }: RowProps) => {
  // Two ways to set the gain: `slideFader` follows the slider's `onSlide`, and `updateChannel`
  // takes the value from `onChange`.
  const { slideFader, updateChannel } = useSound().actions;
  const { chooseDawFor } = useSourceDialogs().actions;
  // `label` takes the place of the row's detail, and is also its problem when the DAW needs
  // attention. The channel's own error is not shown in this row.
  const { label, attention, suggested } = useDawChannel(row.key);
  return (
    <InputRow
      row={{ ...row, detail: label, problem: attention ? label : undefined }}
      hasVolume={false}
      onDelete={onDelete}
    >
      <Slider
        className="daw-level"
        label={`${row.title} level`}
        value={row.gain}
        restsAt={UNITY_FADER}
        onSlide={(gain) => slideFader(row.key, gain)}
        onChange={(gain) => updateChannel(row.key, { gain })}
      />
      <RowKeys>
        <IconButton icon={Piano} label="Choose the DAW" onClick={() => chooseDawFor(row.key, suggested)} />
      </RowKeys>
    </InputRow>
  );
};

/**
 * `hasVolume` reaches both kinds of row, but a DAW row passes on false, because its slider already
 * sets the same gain.
 */
type AudioInputRowsProps = { rows: readonly AudioInputRowModel[] } & Omit<RowProps, 'row'>;
export const AudioInputRows = ({ rows, ...rest }: AudioInputRowsProps) => (
  <ul className="audio-inputs" aria-label="Audio inputs">
    {rows.map((row) => {
      const InputOrDaw = row.isDaw ? DawChannelRow : InputRow;
      return <InputOrDaw key={row.key} row={row} {...rest} />;
    })}
  </ul>
);
