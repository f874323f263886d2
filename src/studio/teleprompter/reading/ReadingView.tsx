/*
 * Shows the active script as one paragraph per line and lets the operator move it by hand. Text
 * and settings come from the store, while a reading pane, made once the elements exist, measures
 * the lines and moves them outside of React's rendering. A drag turns pixels into a place through
 * the pane and passes it to `hold` until `letGo` ends it; the wheel goes through `glide`. The
 * presenter view gets none of these handlers.
 */
import './reading.css';
import {
  type CSSProperties,
  type PointerEvent,
  useEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  type WheelEvent,
} from 'react';
import { classes } from '../../../ui';
import { loadShippedFonts } from '../../drawing';
import { useStore } from '../../runtime';
import { activeScriptOf, type Teleprompter } from '../createTeleprompter';
import { resolveDirection, splitLines } from '../lines';
import type { Place } from '../place';
import { themeOf } from '../settings';
import { createReadingPane } from './readingPane';

/** A shorter movement is a click with an unsteady hand. */
const DRAG_STARTS_PX = 3;

/**
 * `y` is where the button went down. `from` is the place at which the drag was recognised, and is
 * missing while the press may still be a click.
 */
type Drag = { y: number; from?: Place };

type Props = {
  teleprompter: Teleprompter;
  label: string;
  /** The view for the speaker: larger on a larger screen, and without any control. */
  isPresenter?: boolean;
};

/** The active script. The words to read are at the cue. */
export const ReadingView = ({ teleprompter, label, isPresenter = false }: Props) => {
  const text = useStore(teleprompter.state, (state) => activeScriptOf(state)?.text ?? '');
  const { direction, fontSize, lineHeight, mirror, theme } = useStore(teleprompter.state, ({ settings }) => settings);
  const lines = useMemo(() => splitLines(text, direction), [text, direction]);
  const stage = useRef<HTMLDivElement>(null);
  const flow = useRef<HTMLDivElement>(null);
  const pane = useRef<ReturnType<typeof createReadingPane>>(undefined);
  const drag = useRef<Drag>(undefined);

  // `void` drops the result, because React takes whatever an effect returns as its cleanup.
  useEffect(() => void loadShippedFonts(document.fonts), []);
  // Has to stand before the effect that measures: effects run in their order, so the pane exists
  // when the first measurement is asked for.
  useLayoutEffect(() => {
    if (!stage.current || !flow.current) return;
    pane.current = createReadingPane({ teleprompter, stage: stage.current, flow: flow.current, isPresenter });
    return pane.current.dispose;
  }, [teleprompter, isPresenter]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: they move the lines.
  useLayoutEffect(() => pane.current?.measure(), [lines, fontSize, lineHeight]);

  const moveDrag = ({ buttons, clientY, pointerId, currentTarget }: PointerEvent) => {
    // The button was released outside of the text, before the text had captured the pointer.
    if (!buttons) return endDrag();
    const { current } = drag;
    if (!current || !pane.current) return;
    if (current.from === undefined) {
      if (Math.abs(clientY - current.y) < DRAG_STARTS_PX) return;
      // With the pointer captured, movements still arrive here when it leaves the text.
      currentTarget.setPointerCapture(pointerId);
      current.from = teleprompter.place();
    }
    // Counts from the start of the drag and not from the last event, so that small errors do not
    // add up. Pulling from 300 up to 280 gives the place 20 px further on.
    teleprompter.hold(pane.current.beside(current.from, current.y - clientY));
  };
  const endDrag = () => {
    // Read before the drag is cleared. A mere click must not call `letGo`.
    const isDragged = drag.current?.from !== undefined;
    drag.current = undefined;
    if (isDragged) teleprompter.letGo();
  };
  const hand = {
    onPointerDown: ({ button, clientY }: PointerEvent) => {
      if (button === 0) drag.current = { y: clientY };
    },
    onPointerMove: moveDrag,
    onPointerUp: endDrag,
    onPointerCancel: endDrag,
    onWheel: ({ deltaY }: WheelEvent) => teleprompter.glide((from) => pane.current?.beside(from, deltaY) ?? from),
  };

  const { text: color, background } = themeOf(theme);
  return (
    <div
      ref={stage}
      className={classes('reading', isPresenter && 'reading--presenter', mirror && 'reading--mirrored')}
      role="document"
      aria-label={label}
      dir={resolveDirection(direction, text)}
      style={{ color, background, lineHeight, '--size': fontSize } as CSSProperties}
      {...(!isPresenter && hand)}
    >
      <div ref={flow} className="reading__flow">
        {lines.map((line, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place in the script.
          <p key={index} dir={line.direction}>
            {line.text.trim() ? line.text : '\u00a0'}
          </p>
        ))}
      </div>
      <i className="reading__cue" />
    </div>
  );
};
