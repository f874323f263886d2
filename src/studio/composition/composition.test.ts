/*
 * Checks the order and count of layers, and how compositions are copied and emptied. Small layers
 * that share one place are put into the fixture's empty canvas, so that each test depends on the
 * lists and the order it names.
 */
import { expect, test } from 'vitest';
import {
  backgroundLayerId,
  type Composition,
  cloneComposition,
  emptyComposition,
  isCompositionEmpty,
  orderedLayerIds,
  visualLayerCount,
} from '.';
import { compositionWith } from './composition.fixture';

const at = { x: 0, y: 0, w: 10, h: 10 };
const screen = { id: 'screen', name: 'Screen', ...at };
const camera = { id: 'camera', name: 'Camera', deviceId: '', ...at };
const image = { id: 'image', name: 'Image', url: 'a.png', ...at };
const song: Composition['mediaSources'][number] = { id: 'song', name: 'Song', kind: 'audio', ...at };
const layers = { screenShares: [screen], cameraSources: [camera], imageLayers: [image], mediaSources: [song] };

// Named layers trade places among the positions they already hold. With image and screen named,
// these are the first and third, so camera and song stay where they are. Unknown ids and repeated
// ones take up no position.
test.each([
  { order: [], expected: ['screen', 'camera', 'image', 'song'] },
  { order: ['image'], expected: ['screen', 'camera', 'image', 'song'] },
  { order: ['image', 'gone', 'screen'], expected: ['image', 'camera', 'screen', 'song'] },
  { order: ['song', 'song', 'screen'], expected: ['song', 'camera', 'image', 'screen'] },
])('the saved order $order moves only the layers that it names', ({ order, expected }) => {
  expect(orderedLayerIds(compositionWith({ ...layers, layerOrder: order }))).toEqual(expected);
});

test('an audio file is a layer, but never the background', () => {
  expect(backgroundLayerId({ ...layers, layerOrder: ['song', 'screen'] })).toBe('screen');
  expect(backgroundLayerId({ mediaSources: [song] })).toBeNull();
  expect(visualLayerCount({ mediaSources: [song] })).toBe(1);
});

test('the only picture of an old workspace counts while there are no layers', () => {
  const customImage = { enabled: true, visible: true, locked: false };
  expect(visualLayerCount({ sources: { customImage }, sourceAssetNames: { customImage: 'a.png' } })).toBe(1);
  expect(visualLayerCount({ sources: { customImage }, sourceAssetNames: {} })).toBe(0);
});

// Leaving out these fields imitates an older saved composition; the copy has to fill them in.
test('a copy of an older composition has every list, and later edits do not reach it', () => {
  const {
    webSources: _webs,
    mediaSources: _media,
    textSources: _texts,
    orientation: _,
    ...old
  } = compositionWith({
    screenShares: [{ ...screen }],
    drawingStrokes: [{ id: 's', tool: 'draw', color: '#fff', size: 4, points: [{ x: 0, y: 0 }] }],
  });
  const copy = cloneComposition(old);
  expect(copy).toMatchObject({ orientation: 'landscape', webSources: [], mediaSources: [], textSources: [] });
  // The background is worked out again from the layers. The fixture's own value is null, so
  // copying the field would fail here.
  expect(copy.continuousBackgroundSourceId).toBe('screen');
  // The first edit would show if the list were shared, the second if the points of a stroke were.
  old.screenShares[0] = { ...screen, x: 99 };
  old.drawingStrokes[0]?.points.push({ x: 1, y: 1 });
  expect(copy.screenShares[0]?.x).toBe(0);
  expect(copy.drawingStrokes[0]?.points).toHaveLength(1);
});

test('a new scene starts blank and keeps the locks', () => {
  const chatBox = { enabled: true, visible: true, locked: true };
  const empty = emptyComposition(compositionWith({ ...layers, sources: { chatBox }, layerOrder: ['screen'] }));
  // This also proves that the saved order was cleared, since an order without any layers counts as
  // not empty, as the last line shows.
  expect(isCompositionEmpty(empty)).toBe(true);
  expect(empty.sources.chatBox).toEqual({ enabled: false, visible: false, locked: true });
  expect(isCompositionEmpty(compositionWith({ layerOrder: ['screen'] }))).toBe(false);
});
