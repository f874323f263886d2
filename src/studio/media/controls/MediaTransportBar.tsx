/*
 * Draws the controls for one clip and turns each press into a media command. Whether it plays
 * comes from the shared transports store, while its position is polled, because a running clip
 * moves on without a store update. Play, Pause and Stop go to one clip or to several, depending on
 * "All"; Restart, Loop and seeking stay with the clip shown. A clip whose file is missing gets a
 * relink button in place of the slider and clock.
 */
import '../media.css';
import { Link, Pause, Play, RotateCcw, Square } from 'lucide-react';
import { useState } from 'react';
import { useStore } from '../../../store';
import { Button, Checkbox, IconButton, Slider, TickingText, useTicks } from '../../../ui';
import type { MediaSource } from '../../composition';
import { useMedia } from '../createMedia';
import { formatMediaClock, mediaCommandTargets } from '../transport/playback';
import { LoopKey } from './LoopKey';

const MOVES_EVERY_MS = 250;

/**
 * A clip without an entry has had no command yet and counts as not playing.
 */
export const useIsPlaying = (id: string): boolean =>
  useStore(useMedia().transports, (transports) => transports[id]?.playing ?? false);

/**
 * Zero stands for an unknown length: the slider is then disabled and the clock shows dashes for
 * the total.
 */
const durationOf = ({ metadata }: MediaSource): number => metadata?.durationSec ?? 0;

/** The handle follows the clip, except while it is dragged. The clip jumps when the handle is released. */
const Position = ({ source }: { source: MediaSource }) => {
  const { positionOf, actions } = useMedia();
  // This is a copy of the position, refreshed by the tick below. The bar gives this component the
  // clip's id as its key, so another clip starts with its own position instead of the last one's.
  const [positionSec, setPosition] = useState(() => positionOf(source));
  useTicks(MOVES_EVERY_MS, () => setPosition(positionOf(source)));
  const durationSec = durationOf(source);
  // Keeps the slider's maximum above its minimum when the length is unknown. The value is capped
  // to it as well: a position of 12.3 s in a 12 s clip shows as 12.
  const lengthSec = Math.max(0.1, durationSec);
  return (
    <Slider
      label="Playback position"
      className="transport__position"
      value={Math.min(positionSec, lengthSec)}
      min={0}
      max={lengthSec}
      step={0.05}
      isDisabled={durationSec <= 0}
      format={formatMediaClock}
      onChange={(toSec) => actions.sendMediaCommand(source.id, { type: 'seek', positionSec: toSec })}
    />
  );
};

type MediaTransportBarProps = {
  source: MediaSource;
  clips: readonly MediaSource[];
  /** The clip is on Vero but not on Preview, so its settings cannot be changed. */
  isOnlyOnVero?: boolean;
  /** Play and Stop control every clip. */
  allClips: boolean;
  /**
   * The choice is held by the parent, so it outlasts a change of clip.
   */
  onAllClipsChange: (allClips: boolean) => void;
};

/** Restarts, plays, stops and seeks one clip. */
export const MediaTransportBar = ({
  source,
  clips,
  isOnlyOnVero,
  allClips,
  onAllClipsChange,
}: MediaTransportBarProps) => {
  const { positionOf, showsOnVero, actions } = useMedia();
  const { id, name, metadata, missing } = source;
  const isPlaying = useIsPlaying(id);
  const targets = mediaCommandTargets(clips, id, allClips);
  // The third argument is true just for the clip in this bar. With "All" on, the other targets get
  // the same command but are not treated as the chosen clip, so a hidden one is not made visible
  // by it.
  const send = (type: 'play' | 'pause' | 'stop') => {
    // With "All", the replays that are over must not come back on Vero together.
    for (const target of targets) actions.sendMediaCommand(target, { type }, target === id);
  };
  // Preview may be what a hall sees, and its film must then not reach the viewers.
  const whatComes = source.isSoundOnly ? ' and let viewers hear it at once' : ' and show it on Vero at once';
  // Added to the hints of Restart and Play, as these can bring a hidden clip on Vero without a
  // TAKE. Pause and Stop never get it.
  const andShow = showsOnVero(id) ? whatComes : '';
  const clipsWord = targets.length === 1 ? 'clip' : 'clips';
  const durationSec = durationOf(source);

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form.
    <div className="transport" role="group" aria-label={`${name} playback`}>
      {isOnlyOnVero && (
        <span className="legend" data-tip="This clip is on Vero. Preview has none.">
          Vero
        </span>
      )}
      <span className="transport__name cut" dir="auto" data-tip={metadata?.fileName || name}>
        {name}
      </span>
      <IconButton
        icon={RotateCcw}
        label="Restart"
        data-tip={`Restart${andShow}`}
        onClick={() => actions.sendMediaCommand(id, { type: 'restart' })}
      />
      <IconButton
        icon={isPlaying ? Pause : Play}
        label={isPlaying ? 'Pause' : 'Play'}
        className="transport__play"
        data-tip={isPlaying ? 'Pause' : `Play${andShow}`}
        onClick={() => send(isPlaying ? 'pause' : 'play')}
      />
      <IconButton
        icon={Square}
        label="Stop"
        data-tip={allClips ? `Stop all ${targets.length} clips` : 'Stop'}
        onClick={() => send('stop')}
      />
      <span
        data-tip={
          allClips
            ? `All clips: Play and Stop control all ${targets.length} ${clipsWord} together. Restart, Loop and the scrubber stay with this clip.`
            : 'All clips: make Play and Stop control every clip at once instead of only this one.'
        }
      >
        <Checkbox
          label="All"
          name="Control every clip with Play and Stop"
          isChecked={allClips}
          onChange={onAllClipsChange}
        />
      </span>
      {!isOnlyOnVero && <LoopKey source={source} />}
      {missing ? (
        <Button size="s" icon={Link} onClick={() => void actions.relinkMediaSource(id)}>
          Relink file
        </Button>
      ) : (
        <>
          <Position key={id} source={source} />
          <TickingText
            className="transport__time"
            read={() =>
              `${formatMediaClock(positionOf(source))} / ${durationSec > 0 ? formatMediaClock(durationSec) : '--:--'}`
            }
          />
        </>
      )}
    </div>
  );
};
