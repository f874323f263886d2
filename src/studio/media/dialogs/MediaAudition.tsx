import { Play, Square } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { MediaKind } from '../../../../bridge/media/media';
import { IconButton } from '../../../ui';
import { addressOf } from '../reader/readFile';
import { useMonitorOutput } from './useMonitorOutput';

/** Stops the file that plays now: only one plays at a time. */
let stopOther = () => {};

type MediaAuditionProps = { filePath: string; kind: MediaKind; name: string };

/** Plays a file in the list. It is not loaded before. */
export const MediaAudition = ({ filePath, kind, name }: MediaAuditionProps) => {
  const media = useRef<HTMLVideoElement>(null);
  const [isPlaying, setPlaying] = useState(false);
  useMonitorOutput(media, filePath);

  const stop = () => {
    media.current?.pause();
    if (media.current) media.current.currentTime = 0;
    setPlaying(false);
  };
  const play = () => {
    stopOther();
    stopOther = stop;
    setPlaying(true);
    media.current?.play().catch(stop);
  };
  useEffect(() => {
    const element = media.current;
    return () => element?.pause();
  }, []);

  return (
    <span className="media-audition" data-playing={isPlaying || undefined}>
      {/* biome-ignore lint/a11y/useMediaCaption: the operator's own file, which has none. */}
      <video
        ref={media}
        src={addressOf(filePath)}
        preload="none"
        playsInline
        hidden={kind === 'audio' || !isPlaying}
        onEnded={stop}
      />
      <IconButton
        icon={isPlaying ? Square : Play}
        label={`${isPlaying ? 'Stop' : 'Play'} ${name}`}
        onClick={isPlaying ? stop : play}
      />
    </span>
  );
};
