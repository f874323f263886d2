/*
 * Checks where guests are inserted among the layers, and which picture counts as the plate of a
 * text. One canvas holds all the layers, and each case names a few of them from back to front. The
 * same order then goes through `plateOf` and `orderWithGuests`, since the second relies on the
 * first.
 */
import { expect, test } from 'vitest';
import type { Composition } from '.';
import { defaultTextStyle, orderWithGuests, plateOf } from '.';
import { compositionWith } from './composition.fixture';

const place = (id: string, [x, y, w, h]: readonly [number, number, number, number]) => ({ id, name: id, x, y, w, h });
/**
 * `third` holds the centres of both texts, (340, 425) and (340, 475), and covers 60,000 of the
 * 518,400 square units, so it can be a plate. `frame` covers more than half and is a background;
 * `corner` holds neither centre.
 */
const at = {
  frame: [0, 0, 960, 540],
  third: [40, 400, 600, 100],
  corner: [860, 10, 90, 60],
} as const;
const picture = (id: string, where: keyof typeof at) => ({ ...place(id, at[where]), url: 'a.png', visible: true });
const text = (id: string, y = 400) => ({
  ...place(id, [60, y, 560, 50]),
  content: id,
  style: defaultTextStyle(),
  visible: true,
});
const camera = (id: string, visible = true) => ({ ...place(id, at.frame), deviceId: '', visible });
/**
 * It has no area and is audio, so it must not count as the layer at the very front.
 */
const song: Composition['mediaSources'][number] = { ...place('song', [0, 0, 0, 0]), kind: 'audio', visible: true };

const canvas = compositionWith({
  cameraSources: [camera('camera'), camera('wrong', false)],
  imageLayers: [picture('room', 'frame'), picture('bar', 'third'), picture('logo', 'corner')],
  textSources: [text('name'), text('role', 450)],
  mediaSources: [song],
});

/** From back to front. `plate` is what the name is written on. */
test.each<{ order: string; plate?: string; withGuest: string }>([
  { order: 'camera bar name', plate: 'bar', withGuest: 'camera ANA bar name' },
  { order: 'camera bar name role', plate: 'bar', withGuest: 'camera ANA bar name role' },
  { order: 'room name', withGuest: 'room ANA name' },
  { order: 'camera logo name', withGuest: 'camera logo ANA name' },
  { order: 'camera bar logo name', plate: 'bar', withGuest: 'camera ANA bar logo name' },
  { order: 'bar camera name', withGuest: 'bar camera ANA name' },
  { order: 'name camera bar', withGuest: 'name camera bar ANA' },
  { order: 'camera bar name logo', plate: 'bar', withGuest: 'camera bar name logo ANA' },
  // What undo has hidden stays at the front, and a sound is not seen.
  { order: 'camera bar wrong name song', plate: 'bar', withGuest: 'camera ANA bar wrong name song' },
])('$order: a guest comes as in $withGuest', ({ order, plate, withGuest }) => {
  const layerOrder = order.split(' ');
  // Layers that the order does not name are taken out of the lists, so a case describes its whole
  // canvas.
  const isThere = ({ id }: { id: string }) => layerOrder.includes(id);
  const shown = {
    ...canvas,
    layerOrder,
    cameraSources: canvas.cameraSources.filter(isThere),
    imageLayers: canvas.imageLayers.filter(isThere),
    textSources: canvas.textSources.filter(isThere),
    mediaSources: canvas.mediaSources.filter(isThere),
  };
  // Cases without a `plate` expect `undefined` here, so they also prove that no picture is taken
  // for one.
  expect(plateOf(shown, 'name')?.id).toBe(plate);
  expect(orderWithGuests(shown, ['ANA']).join(' ')).toBe(withGuest);
});
