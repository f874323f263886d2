import { AudioLines, Volume2, VolumeX, X } from 'lucide-react';
import { IconButton, Row, RowKeys } from '../../../ui';
import { type ChannelMap, useSound } from '../../sound';
import type { Removable } from './removal';

export type AudioInputRowModel = {
  key: string;
  title: string;
  detail: string;
  isMuted: boolean;
  /** Why nothing comes from it. */
  problem: string | undefined;
};

/** Sound that belongs to no picture. */
const INPUT_TYPES = ['audio-interface', 'manual-external', 'system-audio'];

export const listAudioInputRows = (channels: ChannelMap): AudioInputRowModel[] =>
  Object.entries(channels)
    .filter(([, { type = '' }]) => INPUT_TYPES.includes(type))
    .map(([key, { type, label, mono, muted, error }]) => {
      const isComputer = type === 'system-audio';
      return {
        key,
        title: label || (isComputer ? 'Computer sound' : key),
        problem: error,
        detail: isComputer ? 'Audio · this computer' : `Audio input · ${mono ? 'mono' : 'stereo'}`,
        isMuted: muted,
      };
    });

type AudioInputRowsProps = { rows: readonly AudioInputRowModel[]; onDelete: (input: Removable) => void };

export const AudioInputRows = ({ rows, onDelete }: AudioInputRowsProps) => {
  const { updateChannel, deleteAudioChannel } = useSound().actions;
  return (
    <ul className="audio-inputs" aria-label="Audio inputs">
      {rows.map(({ key, title, detail, isMuted, problem }) => (
        <Row
          key={key}
          icon={AudioLines}
          name={title}
          more={problem ? 'Source unavailable' : detail}
          title={problem}
          tally={problem ? 'alert' : undefined}
          isOff={isMuted}
        >
          <RowKeys>
            <IconButton
              icon={isMuted ? VolumeX : Volume2}
              label={`${isMuted ? 'Unmute' : 'Mute'} ${title}`}
              data-tip={isMuted ? 'Muted' : 'In the mix'}
              onClick={() => updateChannel(key, { muted: !isMuted })}
            />
            <IconButton
              icon={X}
              label={`Remove ${title}`}
              data-tip="Remove from the mix"
              onClick={() => onDelete({ name: title, remove: () => deleteAudioChannel(key) })}
            />
          </RowKeys>
        </Row>
      ))}
    </ul>
  );
};
