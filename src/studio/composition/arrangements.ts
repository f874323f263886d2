import { type Box, intersectBoxes, type Orientation } from './frame';
import { type Passage, remapLayerBox } from './remap';

type Standing = { id: string; box: Box; isText: boolean; kept: 'size' | 'fraction' };

/** A small picture in front, such as a logo, hides nothing, and a text hides only another text. */
const hides = (front: Standing, behind: Standing, boxOf: (layer: Standing) => Box): boolean => {
  const back = boxOf(behind);
  const covered = intersectBoxes(boxOf(front), back);
  return covered !== undefined && (!front.isText || behind.isText) && covered.w * covered.h > (back.w * back.h) / 4;
};

const standsOn = ({ box: front }: Standing, { box: behind }: Standing): boolean => {
  const x = front.x + front.w / 2;
  const y = front.y + front.h / 2;
  return x > behind.x && x < behind.x + behind.w && y > behind.y && y < behind.y + behind.h;
};

const boxAround = (boxes: readonly Box[]): Box => {
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  const w = Math.max(...boxes.map((box) => box.x + box.w)) - x;
  const h = Math.max(...boxes.map((box) => box.y + box.h)) - y;
  return { x, y, w, h };
};

/**
 * Layers that stand apart may hide each other in the other orientation if each is carried over by itself. These keep
 * their arrangement, together with what stands on them: they are carried over as if they were one picture. The layers
 * are given from back to front.
 */
export const passagesOf = (
  layers: readonly Standing[],
  from: Orientation,
  to: Orientation,
): ReadonlyMap<string, Passage> => {
  const turned = new Map(layers.map((layer) => [layer, remapLayerBox(layer.box, from, to, layer.kept)]));
  const wouldHide = (front: Standing, behind: Standing) =>
    !hides(front, behind, ({ box }) => box) && hides(front, behind, (layer) => turned.get(layer) ?? layer.box);

  let groups: { layers: Standing[]; isCrowded: boolean }[] = [];
  for (const front of layers) {
    const met = groups.filter((group) =>
      group.layers.some((layer) => standsOn(front, layer) || wouldHide(front, layer)),
    );
    const joined = {
      layers: [...met.flatMap((group) => group.layers), front],
      isCrowded: met.some((group) => group.isCrowded || group.layers.some((layer) => wouldHide(front, layer))),
    };
    groups = [...groups.filter((group) => !met.includes(group)), joined];
  }
  const crowds = groups.filter(({ isCrowded }) => isCrowded).map((group) => group.layers);
  return new Map(
    crowds.flatMap((crowd) => {
      const together = boxAround(crowd.map(({ box }) => box));
      const kept = crowd.every((layer) => layer.kept === 'size') ? 'size' : 'fraction';
      const passage = { [from]: together, [to]: remapLayerBox(together, from, to, kept) } as Passage;
      return crowd.map(({ id }): [string, Passage] => [id, passage]);
    }),
  );
};
