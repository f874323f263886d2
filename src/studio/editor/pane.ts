import { createContext, type RefObject, useContext, useLayoutEffect, useMemo, useState } from 'react';
import { createStore, type Store } from '../../store';
import { type Box, clamp, designFrameFor, frameRectInContainer, type Orientation, type Size } from '../composition';
import { useStudio } from '../runtime';
import type { SelectionKey } from '../scenes';

/** The place of the design frame on the screen. */
export type Pane = {
  orientation: Orientation;
  /** In design units. */
  frame: Size;
  /** In CSS pixels; `left` and `top` count from the corner of the canvas. */
  place: Size & { left: number; top: number };
  /** CSS pixels per design unit. */
  scale: number;
  /** Pixels of the display per CSS pixel. */
  pixelRatio: number;
  /** The current place of the frame's corner in the window. */
  origin: () => { x: number; y: number };
  /** The sizes of the still pictures that have loaded. */
  imageSizes: Store<Partial<Record<SelectionKey, Size>>>;
};

export const PaneContext = createContext<Pane | undefined>(undefined);

export const usePane = (): Pane => {
  const pane = useContext(PaneContext);
  if (!pane) throw new Error('A layer was drawn outside of PreviewCanvas.');
  return pane;
};

/** Pixels of the output per design unit. */
export const useOutputScale = (): number => {
  const { frame } = usePane();
  const resolution = useStudio((state) => state.quality.resolution);
  return Math.max(...resolution.split('x').map(Number)) / Math.max(frame.width, frame.height);
};

export const scaledBox = ({ x, y, w, h }: Box, scale: number): Box => ({
  x: x * scale,
  y: y * scale,
  w: w * scale,
  h: h * scale,
});

/** An upright box is placed on whole pixels of the display: between them, text would be blurred. */
export const placeOnPane = (box: Box, rotation: number, { scale, pixelRatio }: Pane) => {
  const { x, y, w, h } = scaledBox(box, scale);
  const snapped = (length: number) => (rotation === 0 ? Math.round(length * pixelRatio) / pixelRatio : length);
  return { width: w, height: h, transform: `translate(${snapped(x)}px, ${snapped(y)}px) rotate(${rotation}deg)` };
};

type Room = Size & { pixelRatio: number };

/** Follows the size of the canvas. While its panel is hidden, the last size stays. */
const useRoom = (canvas: RefObject<HTMLElement | null>): Room | undefined => {
  const [room, setRoom] = useState<Room>();
  useLayoutEffect(() => {
    const element = canvas.current;
    if (!element) return;
    const measure = () => {
      const { width, height } = element.getBoundingClientRect();
      if (width > 0 && height > 0) setRoom({ width, height, pixelRatio: clamp(window.devicePixelRatio, 1, 3) });
    };
    const observer = new ResizeObserver(measure);
    observer.observe(element);
    // On a display of another density, the canvas keeps its size in CSS pixels, and the observer reports nothing.
    window.addEventListener('resize', measure);
    measure();
    return () => {
      observer.disconnect();
      window.removeEventListener('resize', measure);
    };
  }, [canvas]);
  return room;
};

export const usePaneOf = (canvas: RefObject<HTMLElement | null>, orientation: Orientation): Pane => {
  const [imageSizes] = useState<Pane['imageSizes']>(() => createStore({}));
  const frame = useMemo(() => designFrameFor(orientation), [orientation]);
  const { width, height, pixelRatio } = useRoom(canvas) ?? { ...frame, pixelRatio: 1 };
  return useMemo(() => {
    const fitted = frameRectInContainer(width, height, orientation);
    const place = { ...fitted, left: Math.round(fitted.left), top: Math.round(fitted.top) };
    const origin = () => {
      const corner = canvas.current?.getBoundingClientRect();
      return { x: (corner?.left ?? 0) + place.left, y: (corner?.top ?? 0) + place.top };
    };
    return { orientation, frame, place, scale: place.width / frame.width, pixelRatio, origin, imageSizes };
  }, [canvas, frame, orientation, width, height, pixelRatio, imageSizes]);
};
