/*
 * Runs `shownLayers` on small canvases and compares the keys of the layers from back to front.
 * Each case replaces a few fields of the default studio state. The returned list is sorted by
 * `level` before the comparison, because its own order says nothing about stacking.
 */
import { expect, test } from 'vitest';
import { type Composition, defaultTextStyle } from '../composition';
import { createDefaultStudioState } from '../studioState';
import { shownLayers } from './shownLayers';

const at = { name: 'A source', visible: true, x: 10, y: 20, w: 30, h: 40 };
const on = { enabled: true, visible: true, locked: false };
const camera = { id: 'c', deviceId: '', enabled: true, ...at };
const image = { id: 'i', url: 'a.png', ...at };
const text = { id: 't', content: '', style: defaultTextStyle(), ...at };
/**
 * The asset name serves as the url of the picture, and the picture counts only while `imageLayers`
 * is empty.
 */
const oldPicture = { sources: { customImage: on }, sourceAssetNames: { customImage: 'old.png' } };

test.each<{ name: string; canvas: Partial<Composition>; backToFront: string[] }>([
  {
    name: 'sources as the order says, and overlays above them',
    canvas: { cameraSources: [camera], textSources: [text], layerOrder: ['t', 'c'], sources: { chatBox: on } },
    backToFront: ['text:t', 'camera:c', 'overlay:chatBox'],
  },
  {
    name: 'a camera that is missing, but none that is hidden',
    canvas: {
      cameraSources: [
        { ...camera, enabled: false, unresolved: true },
        { ...camera, id: 'hidden', visible: false },
      ],
    },
    backToFront: ['camera:c'],
  },
  {
    name: 'no sound, and no film that is kept off the stage',
    canvas: {
      mediaSources: [
        { id: 'sound', kind: 'audio', ...at },
        { id: 'film', kind: 'video', stageHidden: true, ...at },
      ],
    },
    backToFront: [],
  },
  { name: 'the one picture of an old workspace', canvas: oldPicture, backToFront: ['image'] },
  {
    name: 'image layers in its place, even when they are off',
    canvas: { ...oldPicture, imageLayers: [image, { ...image, id: 'off', enabled: false }] },
    backToFront: ['image:i'],
  },
])('the canvas shows $name', ({ canvas, backToFront }) => {
  // The empty `sources` clears the built-in sources of the default state, so only what a case
  // names can appear. The case is spread last and may fill `sources` again.
  const layers = shownLayers({ ...createDefaultStudioState(null), sources: {}, ...canvas });
  // Overlay levels start at 1000, which is why `overlay:chatBox` comes last in the first case.
  expect(layers.toSorted((a, b) => a.level - b.level).map(({ key }) => key)).toEqual(backToFront);
});
