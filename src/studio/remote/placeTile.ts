import { type Box, designFrameFor, type Orientation } from '../composition';
import { overlapArea } from './remoteLayers';

/** A new tile gets this fraction of the frame's width and height. */
const TILE_FRACTION = 0.48;

const hashOf = (text: string): number => {
  let hash = 0x811c9dc5;
  for (let at = 0; at < text.length; at += 1) hash = Math.imul(hash ^ text.charCodeAt(at), 0x01000193);
  return hash >>> 0;
};
const createDraws = (seed: string) => {
  let state = hashOf(seed) || 1;
  return (): number => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    return (state >>> 0) / 2 ** 32;
  };
};
const shuffled = <Item>(items: readonly Item[], draw: () => number): Item[] => {
  const mixed = [...items];
  for (let last = mixed.length - 1; last > 0; last -= 1) {
    const other = Math.floor(draw() * (last + 1));
    [mixed[last], mixed[other]] = [mixed[other], mixed[last]] as [Item, Item];
  }
  return mixed;
};

/**
 * Where a tile can begin along one side of the frame. Two tiles stand side by side: if they overlapped, one would cover
 * the name of the other. The place between them is for more guests.
 */
const startsAlong = (length: number, side: number): number[] => [length / 2 - side, (length - side) / 2, length / 2];

/**
 * Finds the place that hides other tiles the least. The `seed` makes it the same in every Studio with the same canvas.
 * Everybody gets a tile of the same shape, whatever the shape of their picture, which may change.
 */
export const placeRemoteTile = (orientation: Orientation, occupied: readonly Box[], seed: string): Box => {
  const frame = designFrameFor(orientation);
  const w = Math.round(frame.width * TILE_FRACTION);
  const h = Math.round(frame.height * TILE_FRACTION);
  const places = startsAlong(frame.height, h).flatMap((y) =>
    startsAlong(frame.width, w).map((x) => ({ x: Math.round(x), y: Math.round(y), w, h })),
  );
  const covered = (box: Box, others = occupied) => others.reduce((sum, other) => sum + overlapArea(box, other), 0);
  /** Counts only those who would lose more than a quarter of their tile. */
  const hidden = (box: Box) =>
    covered(
      box,
      occupied.filter((other) => overlapArea(box, other) > (other.w * other.h) / 4),
    );
  // The corners come first, then the edges: a guest in the middle leaves no room for three others.
  const [first, last] = [places[0], places.at(-1)];
  const edgesAt = ({ x, y }: Box) => Number(x === first?.x || x === last?.x) + Number(y === first?.y || y === last?.y);
  const compare = (a: Box, b: Box) => hidden(a) - hidden(b) || edgesAt(b) - edgesAt(a) || covered(a) - covered(b);
  return shuffled(places, createDraws(seed)).reduce((best, box) => (compare(box, best) < 0 ? box : best));
};
