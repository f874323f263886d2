import { type Box, cropToAspect, fitBoxToPicture, type Size, type StageItem, type StageMode } from '../../composition';

/** `isCovered`: the picture fills the tile from edge to edge. */
export type Tile = Box & { isCovered?: boolean };
export type Tiles = ReadonlyMap<string, Tile>;

const TILE_SHAPE = 16 / 9;
const MARGIN = 0.012;
const STRIP = 0.2;
/** In a portrait frame, the strip has several rows, because one row would hold a single face. */
const MOST_IN_UPRIGHT_STRIP = 8;
const CORNER = { width: 0.24, inset: 0.02, most: 4 };
/** A screen whose shape differs less than this from the frame fills it, because thin bars look like a mistake. */
const NEARLY = 0.08;

const isScreen = ({ kind }: StageItem): boolean => kind === 'screen' || kind === 'guest-screen';
const rounded = ({ x, y, w, h }: Box): Box => ({
  x: Math.round(x),
  y: Math.round(y),
  w: Math.round(w),
  h: Math.round(h),
});
const covered = (box: Box): Tile => ({ ...rounded(box), isCovered: true });
const fitted = (room: Box, shape: number): Tile =>
  rounded(fitBoxToPicture(room, { width: shape * 1000, height: 1000 }));

/** A guest's screen is drawn with a blurred copy of itself around it, so it gets all the space. */
const fittedItem = (room: Box, { kind, shape }: StageItem): Tile =>
  kind === 'guest-screen' ? rounded(room) : fitted(room, shape);

const halves = ({ x, y, w, h }: Box, gap: number): [Box, Box] => {
  if (h > w) {
    const half = (h - gap) / 2;
    return [
      { x, y, w, h: half },
      { x, y: y + half + gap, w, h: half },
    ];
  }
  const half = (w - gap) / 2;
  return [
    { x, y, w: half, h },
    { x: x + half + gap, y, w: half, h },
  ];
};

const tileWidth = ({ w, h }: Box, columns: number, rows: number, gap: number): number =>
  Math.max(1, Math.min((w - gap * (columns - 1)) / columns, ((h - gap * (rows - 1)) / rows) * TILE_SHAPE));

/** The number of tiles in each row that makes them largest. Rows with one more tile come last. */
const rowsFor = (room: Box, count: number, gap: number): number[] => {
  const isUpright = room.h > room.w;
  let best = { rows: 1, width: 0 };
  for (let columns = 1; columns <= count; columns += 1) {
    const rows = Math.ceil(count / columns);
    const width = tileWidth(room, columns, rows, gap);
    const isAsWide = Math.abs(width - best.width) <= 0.5;
    const suitsBetter = isUpright ? rows > best.rows : rows < best.rows;
    if (width > best.width + 0.5 || (isAsWide && suitsBetter)) best = { rows, width };
  }
  const least = Math.floor(count / best.rows);
  const withOneMore = count % best.rows;
  return Array.from({ length: best.rows }, (_, row) => least + (row >= best.rows - withOneMore ? 1 : 0));
};

/** Rows of tiles in the middle of the space, each row centered on its own. */
const inRows = (room: Box, rows: readonly number[], gap: number): Tile[] => {
  const w = tileWidth(room, Math.max(...rows), rows.length, gap);
  const h = w / TILE_SHAPE;
  const top = room.y + (room.h - (rows.length * h + gap * (rows.length - 1))) / 2;
  return rows.flatMap((count, row) => {
    const left = room.x + (room.w - (count * w + gap * (count - 1))) / 2;
    return Array.from({ length: count }, (_, column) =>
      covered({ x: left + column * (w + gap), y: top + row * (h + gap), w, h }),
    );
  });
};

const grid = (room: Box, count: number, gap: number): Tile[] => inRows(room, rowsFor(room, count, gap), gap);

const strip = (room: Box, count: number, gap: number, isUpright: boolean): Tile[] => {
  if (isUpright) return grid(room, Math.min(count, MOST_IN_UPRIGHT_STRIP), gap);
  const fits = Math.max(1, Math.floor((room.w + gap) / (room.h * TILE_SHAPE + gap)));
  return inRows(room, [Math.min(count, fits)], gap);
};

type Placed = [id: string, tile: Tile][];
const paired = (items: readonly StageItem[], tiles: readonly Tile[]): Placed =>
  items.flatMap(({ id }, index) => {
    const tile = tiles[index];
    return tile ? [[id, tile]] : [];
  });

/** One or two large tiles, with small ones for the others below. People who do not fit there are not seen. */
const aboveStrip = (room: Box, large: readonly StageItem[], small: readonly StageItem[], gap: number): Placed => {
  const isUpright = room.h > room.w;
  const height = small.length > 0 ? Math.round(room.h * STRIP) : 0;
  const above = { ...room, h: height > 0 ? room.h - height - gap : room.h };
  const rooms = large.length > 1 ? halves(above, gap) : [above];
  const tiles = large.map((item, index) => fittedItem(rooms[index] ?? above, item));
  if (height === 0) return paired(large, tiles);
  const below = { ...room, y: room.y + room.h - height, h: height };
  return [...paired(large, tiles), ...paired(small, strip(below, small.length, gap, isUpright))];
};

const screenTile = (frame: Box, item: StageItem): Tile => {
  const isNearlyFull = item.kind === 'screen' && Math.abs(item.shape / (frame.w / frame.h) - 1) <= NEARLY;
  return isNearlyFull ? covered(frame) : fittedItem(frame, item);
};

/** Small tiles on the screen, from its bottom right corner to the left. */
const inCorner = (screen: Tile, count: number, gap: number): Tile[] => {
  const inset = Math.max(gap, Math.round(screen.w * CORNER.inset));
  const w = Math.round(screen.w * CORNER.width);
  const h = Math.round(w / TILE_SHAPE);
  const fits = Math.floor((screen.w - inset + gap) / (w + gap));
  return Array.from({ length: Math.min(count, CORNER.most, Math.max(1, fits)) }, (_, index) =>
    covered({ x: screen.x + screen.w - inset - w - index * (w + gap), y: screen.y + screen.h - inset - h, w, h }),
  );
};

/** Further screens lie on top of the first, each a little further right and down, but never beyond its edges. */
const uponScreen = (screen: Tile, shape: number, index: number): Tile => {
  const offset = Math.round(screen.w * 0.04) * index;
  const room = {
    x: screen.x + screen.w / 4 + offset,
    y: screen.y + screen.h / 4 + offset,
    w: screen.w / 2,
    h: screen.h / 2,
  };
  const tile = fitted(room, shape);
  const held = (position: number, size: number, from: number, length: number) =>
    Math.max(from, Math.min(position, from + length - size));
  return { ...tile, x: held(tile.x, tile.w, screen.x, screen.w), y: held(tile.y, tile.h, screen.y, screen.h) };
};

const place = (mode: StageMode, frame: Box, items: readonly StageItem[]): Placed => {
  const margin = Math.round(frame.w * MARGIN);
  const gap = Math.round(margin * 0.6);
  const inner = { x: margin, y: margin, w: frame.w - 2 * margin, h: frame.h - 2 * margin };
  const [first, second] = items;
  if (!first) return [];
  if (!second) {
    if (isScreen(first)) return [[first.id, screenTile(frame, first)]];
    // The host's picture is always cropped to its tile.
    return [[first.id, first.kind === 'host' ? covered(frame) : fitted(frame, first.shape)]];
  }
  const screen = items.find(isScreen);
  const people = items.filter((item) => item !== screen);
  if (screen && mode === 'screen-corner') {
    const tile = screenTile(frame, screen);
    return [[screen.id, tile], ...paired(people, inCorner(tile, people.length, gap))];
  }
  if (screen) return aboveStrip(inner, [screen], people, gap);
  const isSideBySide = mode === 'side-by-side';
  if (items.length === 2 && (isSideBySide || mode === 'gallery')) return paired(items, halves(inner, gap).map(covered));
  if (mode === 'gallery') return paired(items, grid(inner, items.length, gap));
  const largeCount = isSideBySide ? 2 : 1;
  return aboveStrip(inner, items.slice(0, largeCount), items.slice(largeCount), gap);
};

/** Shows a guest's whole picture in the middle of the tile if it has another shape. */
const whole = (item: StageItem | undefined, tile: Tile): Tile =>
  item && !isScreen(item) && tile.isCovered && cropToAspect(item.shape, tile.w / tile.h)
    ? fitted(tile, item.shape)
    : tile;

/** Returns the tile of each item. The first items get the large tiles. Items that do not fit are left out. */
export const layoutStage = (mode: StageMode, { width, height }: Size, items: readonly StageItem[]): Tiles => {
  const frame = { x: 0, y: 0, w: width, h: height };
  const [main, ...further] = items.filter(isScreen);
  const placed = place(
    mode,
    frame,
    items.filter((item) => !further.includes(item)),
  );
  const isAlone = placed.length === 1;
  const tiles = new Map(
    placed.map(([id, tile]) => [
      id,
      isAlone
        ? tile
        : whole(
            items.find((item) => item.id === id),
            tile,
          ),
    ]),
  );
  const screen = main && tiles.get(main.id);
  if (screen) for (const [index, item] of further.entries()) tiles.set(item.id, uponScreen(screen, item.shape, index));
  return tiles;
};
