import { type Box, denormalizeBox, frameBox, intersectBoxes, normalizeBox, type Orientation } from './frame';
import { holdsMiddleOf } from './plates';
import { type Passage, remapLayerBox } from './remap';

type Standing = {
  id: string;
  box: Box;
  kind: 'person' | 'text' | 'picture';
  kept: 'size' | 'fraction';
  /** Its place if it returns to where it last stood in the other orientation. */
  recalled?: Box;
  /** Its place there if it is as large as the frame allows. */
  largest?: Box;
};

/** How layers are carried into the other orientation that cannot go there each by itself. */
type Arrangement = {
  /** The places of people who fill the frame together. */
  tiles: ReadonlyMap<string, Box>;
  passages: ReadonlyMap<string, Passage>;
};

const passage = (from: Orientation, old: Box, to: Orientation, next: Box) => ({ [from]: old, [to]: next }) as Passage;

/** Whether most of what is seen of a layer lies on the other. */
const liesOn = ({ box: front }: Standing, { box: behind }: Standing, frame: Box): boolean => {
  const seen = intersectBoxes(front, frame);
  const covered = seen && intersectBoxes(seen, behind);
  return Boolean(covered && covered.w * covered.h > 0.75 * seen.w * seen.h);
};

const isLowOn = ({ box: front }: Standing, { box: behind }: Standing): boolean =>
  front.y + front.h / 2 > behind.y + behind.h / 2;

/**
 * The person whom this text or picture names. A text on a bar goes with the bar. A bar across several people names none
 * of them, and a picture further up is a logo.
 */
const namedBy = (layer: Standing, layers: readonly Standing[], frame: Box): Standing | undefined => {
  const isBar = ({ kind, kept }: Standing) => kind === 'picture' && kept === 'size';
  const base = layers.find((one) => isBar(one) && holdsMiddleOf(one.box, layer.box)) ?? layer;
  if (layer.kind === 'person' || layer.recalled || base.recalled) return undefined;
  return layers.findLast(
    (one) => one.kind === 'person' && liesOn(base, one, frame) && (base.kept === 'size' || isLowOn(base, one)),
  );
};

const isAnyPair = (layers: readonly Standing[], holds: (behind: Standing, front: Standing) => boolean): boolean =>
  layers.some((behind, at) => layers.slice(at + 1).some((front) => holds(behind, front)));

/** Whether these leave no part of the frame free, and each has a part of its own. */
const shareFrame = (people: readonly Standing[], orientation: Orientation): boolean => {
  const areaOf = (box: Box | undefined) => {
    const { w, h } = normalizeBox(box ?? { x: 0, y: 0, w: 0, h: 0 }, orientation);
    return w * h;
  };
  const covered = people.reduce((sum, { box }) => sum + areaOf(box), 0);
  const isShared = Math.abs(covered - 1) < 0.01 && people.length > 1;
  return isShared && !isAnyPair(people, (one, other) => areaOf(intersectBoxes(one.box, other.box)) > 0.01);
};

/** A small picture in front, such as a logo, hides nothing, and a text hides only another text. */
const hides = (front: Standing, behind: Standing, boxOf: (layer: Standing) => Box): boolean => {
  const back = boxOf(behind);
  const covered = intersectBoxes(boxOf(front), back);
  const isSolid = front.kind !== 'text' || behind.kind === 'text';
  return isSolid && covered !== undefined && covered.w * covered.h > (back.w * back.h) / 4;
};

const boxAround = (boxes: readonly Box[]): Box => {
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  const w = Math.max(...boxes.map((box) => box.x + box.w)) - x;
  const h = Math.max(...boxes.map((box) => box.y + box.h)) - y;
  return { x, y, w, h };
};

/**
 * People who share the whole frame share it again in the other orientation: who stood side by side stands one above the
 * other, and the other way round. Their names move along, also with people who return to an earlier place.
 *
 * Layers that stand apart may hide each other there if each is carried over by itself. These keep their arrangement,
 * together with what stands on them: they are carried over as if they were one picture.
 *
 * The layers are given from back to front.
 */
export const arrangementOf = (layers: readonly Standing[], from: Orientation, to: Orientation): Arrangement => {
  const people = layers.filter(({ kind }) => kind === 'person');
  const isShared = shareFrame(people, from) && !people.some(({ recalled }) => recalled);
  const turn = (box: Box) => {
    const { x, y, w, h } = normalizeBox(box, from);
    return denormalizeBox({ x: y, y: x, w: h, h: w }, to);
  };
  const tiles = new Map(isShared ? people.map(({ id, box }) => [id, turn(box)]) : []);
  const names = new Map(
    layers.flatMap((layer): [string, Passage][] => {
      const person = namedBy(layer, layers, frameBox(from));
      const place = person && (tiles.get(person.id) ?? person.recalled);
      return place ? [[layer.id, passage(from, person.box, to, place)]] : [];
    }),
  );
  if (isShared) return { tiles, passages: names };

  const others = layers.filter(({ id, recalled }) => !recalled && !names.has(id));
  const turned = new Map(
    others.map((layer) => [layer, layer.largest ?? remapLayerBox(layer.box, from, to, layer.kept)]),
  );
  const wouldHide = (behind: Standing, front: Standing) =>
    !hides(front, behind, ({ box }) => box) && hides(front, behind, (layer) => turned.get(layer) ?? layer.box);
  let groups: Standing[][] = [];
  for (const front of others) {
    const isJoined = (group: Standing[]) =>
      group.some((layer) => holdsMiddleOf(layer.box, front.box) || wouldHide(layer, front));
    groups = [...groups.filter((group) => !isJoined(group)), [...groups.filter(isJoined).flat(), front]];
  }
  const passages = groups.flatMap((group): [string, Passage][] => {
    if (!isAnyPair(group, wouldHide)) return [];
    const together = boxAround(group.map(({ box }) => box));
    const kept = group.every((layer) => layer.kept === 'size') ? 'size' : 'fraction';
    const next = remapLayerBox(together, from, to, kept);
    return group.map(({ id }) => [id, passage(from, together, to, next)]);
  });
  return { tiles, passages: new Map([...names, ...passages]) };
};
