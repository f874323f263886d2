/*
 * Draws the control bar of an audio clip on a pane and turns a press on it into a drag of the
 * clip's box. The steps of a drag go out as previews and come back through the layer preview,
 * which moves the bar; the result is saved by the update action. Without `isInteractive`,
 * pressing, double-clicking and previews have no effect, but the buttons still send their media
 * commands.
 */
import { AudioLines, Pause, Play, Square } from 'lucide-react';
import { type CSSProperties, type PointerEvent, useLayoutEffect, useRef } from 'react';
import { Icon, IconButton, TickingText, useTicks } from '../../../ui';
import { clamp, type MediaSource } from '../../composition';
import { formatMediaClock, LoopKey, mediaPlaybackRange, useIsPlaying, useMedia } from '../../media';
import { canEditSource, useCanvas, useLayerPreview } from '../../scenes';
import { useStudioUi, useStudioUiState } from '../../selection';
import { useSourceDialogs } from '../../sources';
import { usePane } from '../pane';
import { useBoxDrag } from '../useBoxDrag';

/**
 * The space that the player needs, in fractions of the frame. Its own size does not depend on the size of the canvas.
 */
const ROOM = { width: 0.16, height: 0.055 };

/**
 * The part of the playable range that lies behind the position, from 0 to 1: in a range from 10 to
 * 30 seconds, position 15 gives 0.25. The lower limit of 0.001 avoids a division by zero when the
 * range is empty.
 */
const shareOf = ({ settings, metadata }: MediaSource, positionSec: number): number => {
  if (!settings) return 0;
  const { startSec, endSec } = mediaPlaybackRange(settings, metadata?.durationSec ?? 0);
  return clamp((positionSec - startSec) / Math.max(0.001, endSec - startSec), 0, 1);
};

/** Shows how much of the clip has played, without rendering again. */
const Played = ({ source }: { source: MediaSource }) => {
  const { positionOf } = useMedia();
  const element = useRef<HTMLElement>(null);
  // Writes the percentage straight into the CSS variable, so a tick changes no React state.
  const write = () => element.current?.style.setProperty('--v', `${shareOf(source, positionOf(source)) * 100}%`);
  useTicks(250, write);
  // Without a dependency list this runs after every render and before the browser paints. The bar
  // thus never shows the initial 0 for a clip that is under way, and a changed range counts at
  // once, without waiting for a tick.
  useLayoutEffect(write);
  return <i ref={element} className="audio-player__played" style={{ '--v': 0 } as CSSProperties} />;
};

type StageAudioPlayerProps = { source: MediaSource; isInteractive: boolean };

/** Stands for an audio file, which has no picture, and plays and stops it. */
export const StageAudioPlayer = ({ source, isInteractive }: StageAudioPlayerProps) => {
  const { id, name } = source;
  const key = `media:${id}` as const;
  const { positionOf, actions } = useMedia();
  const canvas = useCanvas().actions;
  const { editMediaSource } = useSourceDialogs().actions;
  const pane = usePane();
  const { setSelectedElement } = useStudioUi();
  const isSelected = useStudioUiState((state) => state.selectedElement === key) && isInteractive;
  const isPlaying = useIsPlaying(id);
  const startDrag = useBoxDrag(key);
  const preview = useLayerPreview(key);
  const { x, y } = isInteractive ? { ...source, ...preview } : source;

  const press = (event: PointerEvent<HTMLElement>) => {
    // A press on a button must stay a click; otherwise it would also select the clip and start a
    // drag.
    if (!isInteractive || (event.target as Element).closest('button')) return;
    event.stopPropagation();
    setSelectedElement(key);
    // Selection comes first, so a clip that can't be edited can still be selected but not dragged.
    if (!canEditSource(source)) return;
    const { width, height } = pane.frame;
    const box = { x: source.x, y: source.y, w: source.w, h: source.h };
    // This target is only ever moved, so it has no aspect to keep and no least size.
    const target = {
      box,
      locked: false,
      aspect: 0,
      minSize: { width: 0, height: 0 },
      rotatable: false,
      preview: (change: object) => canvas.previewMediaSourceBox(id, change),
      commit: (change: object) => canvas.updateMediaSourceBox(id, change),
    };
    startDrag(event, target, {
      hasGuides: false,
      onCancel: 'keep',
      // The limits leave space for the bar, not for the stored box, whose size passes through
      // unchanged. On a frame of 960 by 540, x ends at 806.4 and y at 510.3.
      follow: (moved) => ({
        ...box,
        x: clamp(box.x + moved.x, 0, width * (1 - ROOM.width)),
        y: clamp(box.y + moved.y, 0, height * (1 - ROOM.height)),
      }),
    });
  };

  // The bar does not shrink with the pane, so its top stays at least 32 CSS pixels above the
  // bottom edge. With a parent 270 pixels high and a scale of 0.5, a y of 510 would give 255 and
  // is held at 238.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form.
    <div
      role="group"
      className="audio-player"
      aria-label={`${name} player`}
      data-selected={isSelected || undefined}
      data-locked={!isInteractive || !canEditSource(source) || undefined}
      style={{ left: x * pane.scale, top: `min(${y * pane.scale}px, 100% - 32px)` }}
      onPointerDown={press}
      onDoubleClick={() => isInteractive && editMediaSource(id)}
    >
      <Icon of={AudioLines} />
      <span className="audio-player__name" data-tip={name}>
        {name}
      </span>
      <IconButton
        icon={isPlaying ? Pause : Play}
        label={isPlaying ? 'Pause' : 'Play'}
        onClick={() => actions.sendMediaCommand(id, { type: isPlaying ? 'pause' : 'play' })}
      />
      <IconButton icon={Square} label="Stop" onClick={() => actions.sendMediaCommand(id, { type: 'stop' })} />
      <LoopKey source={source} />
      <TickingText className="legend" read={() => formatMediaClock(positionOf(source))} />
      <Played source={source} />
    </div>
  );
};
