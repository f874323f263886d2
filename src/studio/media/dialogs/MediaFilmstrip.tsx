/*
 * Draws a strip of frames from a file, with a playhead and two handles for the in and out points.
 * The frames are read in the background and painted on a canvas one by one; a new file or length
 * stops the reading and starts again. The points themselves belong to the parent: pointer and keys
 * are turned into seconds and reported through onTrim and onScrub, and the strip moves when new
 * props come back.
 */
import '../media.css';
import { type CSSProperties, type KeyboardEvent, type PointerEvent, useEffect, useRef, useState } from 'react';
import { clamp } from '../../composition';
import { stillContextOf } from '../../drawing';
import { addressOf, readFile } from '../reader/readFile';
import { formatMediaClock } from '../transport/playback';

const FILMSTRIP_FRAME_COUNT = 14;
const BACKGROUND = '#05060a';
/** No frame begins at the very end. */
const END_MARGIN_SEC = 0.05;
const KEY_STEP_SEC = 0.5;
/**
 * Used while the canvas has no size on the page, when clientWidth and clientHeight are 0.
 */
const USUAL_SIZE = { width: 900, height: 64 };

/**
 * Takes the middle of each of 14 equal parts: a file of 28 seconds gives 1, 3, 5 and so on up to
 * 27. In a very short file the end margin counts: with 0.5 seconds the last time would be 0.482
 * and becomes 0.45.
 */
export const filmstripTimes = (durationSec: number): number[] =>
  Array.from({ length: FILMSTRIP_FRAME_COUNT }, (_, index) =>
    clamp(((index + 0.5) / FILMSTRIP_FRAME_COUNT) * durationSec, 0, Math.max(0, durationSec - END_MARGIN_SEC)),
  );

type Building = 'under way' | 'done' | 'nothing drawn';

/** Draws the frames as they are read. */
const useFrames = (filePath: string, durationSec: number) => {
  const canvas = useRef<HTMLCanvasElement>(null);
  // Starts as done, so that no note is shown before there is anything to read.
  const [building, setBuilding] = useState<Building>('done');

  useEffect(() => {
    const element = canvas.current;
    const context = stillContextOf(element);
    if (!element || !context || durationSec <= 0) return;
    // At most two canvas pixels for each CSS pixel. On a screen with a ratio of 3, a strip of 900
    // becomes 1800 wide, not 2700.
    const ratio = clamp(devicePixelRatio, 1, 2);
    // Setting the size also clears the canvas, and with it the frames of the previous file. The
    // width is at least one pixel for each frame.
    element.width = Math.max(FILMSTRIP_FRAME_COUNT, Math.round((element.clientWidth || USUAL_SIZE.width) * ratio));
    element.height = Math.max(1, Math.round((element.clientHeight || USUAL_SIZE.height) * ratio));
    context.fillStyle = BACKGROUND;
    context.fillRect(0, 0, element.width, element.height);
    setBuilding('under way');

    // Kept as a fraction and rounded only where a frame is placed, so the error does not add up.
    // With 1800 pixels a slot is 128.57: frames are 128 wide, and the last one begins at 1671, not
    // at 1664.
    const slot = element.width / FILMSTRIP_FRAME_COUNT;
    const size = { width: Math.max(1, Math.floor(slot)), height: element.height };
    const reading = new AbortController();
    let drawn = 0;
    void readFile(
      { kind: 'stills', address: addressOf(filePath), at: filmstripTimes(durationSec), size },
      (news) => {
        if (news.kind !== 'still') return;
        context.drawImage(news.picture, Math.round(news.index * slot), 0);
        // Releases the picture's memory at once. It has to be drawn before, as a closed picture
        // can't be.
        news.picture.close();
        drawn += 1;
      },
      reading.signal,
    ).then(() => {
      // A reading that was stopped must not overwrite the state of the one that replaced it. A
      // file that yields no frame at all gets a note instead of an empty strip.
      if (!reading.signal.aborted) setBuilding(drawn > 0 ? 'done' : 'nothing drawn');
    });
    return () => reading.abort();
  }, [filePath, durationSec]);

  return { canvas, building };
};

/**
 * A component of its own, because a hook can't be called conditionally: without frames it is not
 * mounted, and nothing is read.
 */
const Frames = ({ filePath, durationSec }: { filePath: string; durationSec: number }) => {
  const { canvas, building } = useFrames(filePath, durationSec);
  return (
    <>
      <canvas ref={canvas} className="filmstrip__frames" aria-hidden />
      {building === 'under way' && <span className="filmstrip__note legend">building the filmstrip…</span>}
      {building === 'nothing drawn' && <span className="filmstrip__note legend">no preview frames for this file</span>}
    </>
  );
};

type MediaFilmstripProps = {
  filePath: string;
  durationSec: number;
  startSec: number;
  /** 0 for the end of the file. */
  endSec: number;
  playheadSec: number;
  /** False for an audio file. */
  hasFrames: boolean;
  /**
   * Gets both points, which may have crossed, and the end may still be 0. The parent has to put
   * them in order.
   */
  onTrim: (startSec: number, endSec: number) => void;
  onScrub: (toSec: number) => void;
};

/** The whole file in a strip, with the part that plays between two handles. */
export const MediaFilmstrip = (props: MediaFilmstripProps) => {
  const { filePath, durationSec, startSec, endSec, playheadSec, hasFrames, onTrim, onScrub } = props;
  const strip = useRef<HTMLDivElement>(null);
  const outSec = endSec || durationSec;
  // A position as a percentage of the strip. While the length is unknown it is 0%, which avoids a
  // division by zero.
  const share = (seconds: number) => `${durationSec > 0 ? clamp(seconds / durationSec, 0, 1) * 100 : 0}%`;

  // Turns a pointer position into seconds. On a strip that begins at 100 and is 900 wide, a
  // pointer at 550 is halfway, so 30 seconds in a file of 60. Beyond either edge it stays at the
  // start or the end.
  const secondsAt = ({ clientX }: { clientX: number }): number => {
    const { left, width } = strip.current?.getBoundingClientRect() ?? { left: 0, width: 0 };
    return width > 0 ? clamp((clientX - left) / width, 0, 1) * durationSec : 0;
  };
  /**
   * Both points as they were when the drag began. If one handle is dragged past the other and back, the other one
   * returns to its place.
   */
  const held = useRef({ startSec, endSec });
  // Moves one point and passes the other on as it is. Keys use the present points, a drag uses
  // those in held.
  const trim = (which: 'in' | 'out', toSec: number, other = { startSec, endSec }) =>
    which === 'in' ? onTrim(Math.max(0, toSec), other.endSec) : onTrim(other.startSec, clamp(toSec, 0, durationSec));

  const handle = (which: 'in' | 'out', label: string, atSec: number) => {
    const drag = (event: PointerEvent<HTMLElement>) => {
      // Only a handle that was pressed has the capture. Without this check, a pointer that merely
      // passes over would trim the clip.
      if (!event.currentTarget.hasPointerCapture(event.pointerId)) return;
      const toSec = secondsAt(event);
      trim(which, toSec, held.current);
      // The playhead goes along, so the operator sees the very frame at which the clip will be
      // cut.
      onScrub(toSec);
    };
    const press = (event: KeyboardEvent) => {
      // Any other key gives no step and keeps its usual effect, such as Tab for moving on.
      const step = { ArrowLeft: -KEY_STEP_SEC, ArrowRight: KEY_STEP_SEC }[event.key];
      if (!step) return;
      event.preventDefault();
      trim(which, atSec + step);
    };
    return (
      <div
        role="slider"
        className="filmstrip__handle"
        data-edge={which}
        style={{ left: share(atSec) }}
        tabIndex={0}
        aria-label={label}
        aria-valuemin={0}
        aria-valuemax={durationSec}
        aria-valuenow={atSec}
        aria-valuetext={formatMediaClock(atSec)}
        onKeyDown={press}
        onPointerDown={(event) => {
          // The strip below scrubs on the same event, so without this a mere press on a handle
          // would move the playhead.
          event.stopPropagation();
          held.current = { startSec, endSec };
          // Keeps the moves coming to this handle even when the pointer leaves it. The browser
          // ends the capture on release.
          event.currentTarget.setPointerCapture(event.pointerId);
        }}
        onPointerMove={drag}
      />
    );
  };

  return (
    <div className="filmstrip">
      <div
        ref={strip}
        className="filmstrip__strip"
        style={{ '--in': share(startSec), '--out': share(outSec) } as CSSProperties}
        onPointerDown={(event) => onScrub(secondsAt(event))}
      >
        {hasFrames && <Frames filePath={filePath} durationSec={durationSec} />}
        <span className="filmstrip__playhead" style={{ left: share(playheadSec) }} />
        {handle('in', 'In point', startSec)}
        {handle('out', 'Out point', outSec)}
      </div>
      <div className="filmstrip__times legend">
        <span>{formatMediaClock(startSec)}</span>
        {durationSec > 0 && <span>{formatMediaClock(outSec - startSec)} kept</span>}
        <span>{formatMediaClock(outSec)}</span>
      </div>
    </div>
  );
};
