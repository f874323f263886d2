/*
 * Shows the filmstrip of a file with the buttons that set where it starts and ends. It keeps no
 * state: positions come in as props, and changes go out through the callbacks.
 */
import type { MediaKind } from '../../../../bridge/media/media';
import { Button, Checkbox } from '../../../ui';
import type { MediaPlaybackSettings } from '../../composition';
import { mediaPlaybackRange } from '../transport/playback';
import { MediaFilmstrip } from './MediaFilmstrip';

type MediaTrimProps = {
  filePath: string;
  kind: MediaKind;
  settings: MediaPlaybackSettings;
  /** The out point, limited to the length of the file. */
  endSec: number;
  /**
   * At 0 or less, the four buttons are disabled, but the loop checkbox still works.
   */
  durationSec: number;
  playheadSec: number;
  /**
   * Takes both ends at once. A button that sets one end passes the other as stored in `settings`,
   * not as limited: with a stored end of 90 s in a 60 s file, setting the start at 5 s passes 5
   * and 90.
   */
  onTrim: (startSec: number, endSec: number) => void;
  onScrub: (toSec: number) => void;
  onLoop: (loop: boolean) => void;
};

/** The part of the file that plays. */
export const MediaTrim = ({ settings, endSec, onTrim, onScrub, onLoop, ...file }: MediaTrimProps) => {
  const { filePath, kind, durationSec, playheadSec } = file;
  const { startSec } = mediaPlaybackRange(settings, durationSec);
  return (
    <section className="media-dialog__trim" aria-label="Trim">
      <MediaFilmstrip
        filePath={filePath}
        durationSec={durationSec}
        startSec={startSec}
        playheadSec={playheadSec}
        endSec={endSec}
        hasFrames={kind === 'video'}
        onTrim={onTrim}
        onScrub={onScrub}
      />
      <div className="media-dialog__keys">
        <Button disabled={durationSec <= 0} onClick={() => onTrim(playheadSec, settings.endSec)}>
          Set in here
        </Button>
        <Button disabled={durationSec <= 0} onClick={() => onTrim(settings.startSec, playheadSec)}>
          Set out here
        </Button>
        <Button disabled={durationSec <= 0} onClick={() => onScrub(startSec)}>
          Go to in
        </Button>
        <Button disabled={durationSec <= 0} onClick={() => onTrim(0, 0)}>
          Whole file
        </Button>
        <span className="grow" />
        <Checkbox label="Loop between in and out" isChecked={settings.loop} onChange={onLoop} />
      </div>
    </section>
  );
};
