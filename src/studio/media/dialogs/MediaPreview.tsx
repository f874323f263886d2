/*
 * Plays a file in a video element and reports its length, size and position to the parent. A video
 * gets the browser's own controls; for audio the element is hidden, and buttons and a clock take
 * their place. The parent owns the ref to the element, so it can seek while this component plays
 * and stops.
 */
import { Pause, Play, Square } from 'lucide-react';
import { type RefObject, useState } from 'react';
import type { MediaKind } from '../../../../bridge/media/media';
import { IconButton } from '../../../ui';
import { addressOf } from '../reader/readFile';
import { formatMediaClock } from '../transport/playback';
import { useMonitorOutput } from './useMonitorOutput';

export type PreviewedFile = { durationSec: number; width: number; height: number };

type MediaPreviewProps = {
  media: RefObject<HTMLVideoElement | null>;
  filePath: string;
  kind: MediaKind;
  durationSec: number;
  playheadSec: number;
  /** "Stop" returns to this position. */
  startSec: number;
  onLoaded: (file: PreviewedFile) => void;
  onTime: (seconds: number) => void;
  onError: () => void;
};

/**
 * A length is NaN while it is unknown and Infinity for an endless stream. Both become 0, which
 * stands for "unknown" here: the clock then shows "--:--".
 */
const finiteOrZero = (value: number): number => (Number.isFinite(value) && value > 0 ? value : 0);

/** Plays the file for the operator only. The clip in the production is not affected. */
export const MediaPreview = (props: MediaPreviewProps) => {
  const { media, filePath, kind, durationSec, playheadSec, startSec, onLoaded, onTime, onError } = props;
  // Follows the events of the element, not the clicks, so the button is also right when the file
  // ends by itself or play is refused.
  const [isPlaying, setPlaying] = useState(false);
  const isAudio = kind === 'audio';
  useMonitorOutput(media, filePath);

  // Shared by both kinds, as a video element plays audio files too. The key makes a fresh element
  // for another file, so no position or error of the old one is left.
  const element = (
    // biome-ignore lint/a11y/useMediaCaption: the operator's own file, which has none.
    <video
      key={filePath}
      ref={media}
      src={addressOf(filePath)}
      preload="metadata"
      playsInline
      controls={!isAudio}
      hidden={isAudio}
      onLoadedMetadata={({ currentTarget: { duration, videoWidth, videoHeight } }) =>
        onLoaded({ durationSec: finiteOrZero(duration), width: videoWidth, height: videoHeight })
      }
      onTimeUpdate={({ currentTarget }) => onTime(currentTarget.currentTime)}
      onPlay={() => setPlaying(true)}
      onPause={() => setPlaying(false)}
      onError={onError}
    />
  );
  if (!isAudio) return <div className="media-preview">{element}</div>;

  const toggle = () => {
    if (isPlaying) media.current?.pause();
    else media.current?.play().catch(onError);
  };
  const stop = () => {
    // Pauses first and then goes back to the in point, not to 0: with an in point of 12 seconds,
    // the next play starts at 12.
    media.current?.pause();
    if (media.current) media.current.currentTime = startSec;
  };
  return (
    <div className="media-preview media-preview--audio">
      {element}
      <IconButton icon={isPlaying ? Pause : Play} size="l" label={isPlaying ? 'Pause' : 'Play'} onClick={toggle} />
      <IconButton icon={Square} size="l" label="Stop" onClick={stop} />
      <span className="media-preview__clock">
        {formatMediaClock(playheadSec)} / {durationSec > 0 ? formatMediaClock(durationSec) : '--:--'}
      </span>
    </div>
  );
};
