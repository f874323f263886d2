import './log.css';
import { memo, type PointerEvent, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { Button } from '../controls/Button';
import { EmptyState } from '../panels/EmptyState';
import { type LogLine, logLineLevel } from './logLines';

/** This close to the end counts as the end. */
const NEAR_PX = 8;
export const isNearLogTail = (box: Pick<Element, 'scrollHeight' | 'scrollTop' | 'clientHeight'>): boolean =>
  box.scrollHeight - box.scrollTop - box.clientHeight <= NEAR_PX;

/** The first visible line, and its distance from the top edge. */
type Place = { line: Element; offset: number };
const offsetIn = (box: Element, { line }: Pick<Place, 'line'>) =>
  line.getBoundingClientRect().top - box.getBoundingClientRect().top;

const placeIn = (box: Element): Place | undefined => {
  const edge = box.getBoundingClientRect().top;
  const isBelow = (element: Element) => element.getBoundingClientRect().bottom > edge;
  const group = [...box.querySelectorAll('.log-group')].find(isBelow);
  const line = group && [...group.children].find(isBelow);
  return line && { line, offset: offsetIn(box, { line }) };
};

const LINES_IN_GROUP = 50;
const LINE_PX = 20;

type Group = { number: number; lines: LogLine[] };

/** Groups lines by their numbers, so that a group keeps its lines when others are added or removed. */
const grouped = (lines: readonly LogLine[]): Group[] => {
  const groups: Group[] = [];
  for (const line of lines) {
    const number = Math.floor(line.number / LINES_IN_GROUP);
    const last = groups.at(-1);
    if (last?.number === number) last.lines.push(line);
    else groups.push({ number, lines: [line] });
  }
  return groups;
};

/** The browser skips groups that are out of sight (`log.css`). Checking every single line would be too slow. */
const LogGroup = memo(
  ({ lines }: { lines: readonly LogLine[] }) => (
    <div className="log-group" style={{ containIntrinsicHeight: `auto ${lines.length * LINE_PX}px` }}>
      {lines.map(({ number, text }) => (
        <p key={number} className="log-line" data-level={logLineLevel(text)}>
          {text}
        </p>
      ))}
    </div>
  ),
  (before, now) =>
    before.lines.length === now.lines.length && before.lines.every((line, index) => line === now.lines[index]),
);

type EventLogConsoleProps = {
  /** Oldest first. */
  lines: readonly LogLine[];
  emptyText?: string;
};

/** Follows the newest line while the operator is at the end. It stops while they scroll back or select text. */
export const EventLogConsole = ({ lines, emptyText = 'No events yet.' }: EventLogConsoleProps) => {
  const box = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  const isPressed = useRef(false);
  const scrolledTo = useRef(0);
  const place = useRef<Place>(undefined);
  const [isFollowing, setFollowing] = useState(true);
  const [held, setHeld] = useState<readonly LogLine[]>();
  const shown = held ?? lines;
  const isEmpty = shown.length === 0;
  const follows = isFollowing && !held;

  const settle = useEffectEvent(() => {
    const { current } = box;
    if (!current || held) return;
    if (isFollowing) current.scrollTop = current.scrollHeight;
    else if (!place.current?.line.isConnected) place.current = placeIn(current);
    else current.scrollTop += Math.round(offsetIn(current, place.current) - place.current.offset);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these moves the text.
  useLayoutEffect(() => settle(), [shown, follows]);

  // Lines get their real height only when they become visible, and the console may be resized.
  useEffect(() => {
    if (isEmpty) return;
    const sizes = new ResizeObserver(() => {
      settle();
      if (box.current && isNearLogTail(box.current)) setFollowing(true);
    });
    for (const { current } of [box, content]) if (current) sizes.observe(current);
    return () => sizes.disconnect();
  }, [isEmpty]);

  useEffect(() => {
    const goOnUnlessSelected = () => {
      const selection = document.getSelection();
      const isInside = [selection?.anchorNode, selection?.focusNode].some(
        (node) => node && box.current?.contains(node),
      );
      if (!isPressed.current && (!isInside || selection?.isCollapsed)) setHeld(undefined);
    };
    const letGo = () => {
      isPressed.current = false;
      goOnUnlessSelected();
    };
    const ends = ['pointerup', 'pointercancel', 'blur'];
    document.addEventListener('selectionchange', goOnUnlessSelected);
    for (const end of ends) window.addEventListener(end, letGo);
    return () => {
      document.removeEventListener('selectionchange', goOnUnlessSelected);
      for (const end of ends) window.removeEventListener(end, letGo);
    };
  }, []);

  const holdUnderPress = ({ button, target }: PointerEvent) => {
    if (button !== 0 || !(target instanceof Element && target.closest('.log-line'))) return;
    isPressed.current = true;
    setHeld((before) => before ?? lines);
  };
  const noteScroll = () => {
    if (!box.current) return;
    const { scrollTop } = box.current;
    // Only scrolling up ends the following: lines that grow also move the end away.
    if (isNearLogTail(box.current)) setFollowing(true);
    else if (scrollTop < scrolledTo.current) setFollowing(false);
    scrolledTo.current = scrollTop;
    place.current = placeIn(box.current);
  };
  const goToLatest = () => {
    document.getSelection()?.removeAllRanges();
    isPressed.current = false;
    setHeld(undefined);
    setFollowing(true);
  };

  if (isEmpty)
    return (
      <div className="log-console" role="log" aria-label="Event log">
        <EmptyState text={emptyText} />
      </div>
    );
  return (
    <div className="log-console">
      <div
        ref={box}
        className="log-console__lines scroll"
        role="log"
        aria-label="Event log"
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it.
        tabIndex={0}
        onPointerDown={holdUnderPress}
        onScroll={noteScroll}
      >
        <div ref={content}>
          {grouped(shown).map((group) => (
            <LogGroup key={group.number} lines={group.lines} />
          ))}
        </div>
      </div>
      {!follows && (
        <Button className="log-console__latest" onClick={goToLatest}>
          {held ? 'Paused - Go to latest' : 'Go to latest'}
        </Button>
      )}
    </div>
  );
};
