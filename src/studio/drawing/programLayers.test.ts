/*
 * Checks which layers a composition gives, in which order and with which properties, mostly by
 * comparing the result of `buildProgramLayers` with plain values. The sources declared at the top
 * share one box, and the cases spread them to change only the fields that matter. Nothing is
 * drawn, so no canvas is needed.
 */
import { expect, test } from 'vitest';
import { type Composition, defaultTextStyle, type MediaSource } from '../composition';
import type { SourceFilter } from '../filters';
import { guestLookOf } from '../remote';
import { buildProgramLayers, continuousBackground } from '.';

const at = { x: 10, y: 20, w: 30, h: 40 };
const on = { enabled: true, visible: true, locked: false };
const camera = { id: 'camera', name: 'Camera', deviceId: '', visible: true, ...at };
const image = { id: 'image', name: 'Image', url: 'a.png', ...at };
const text = { id: 'text', name: 'Text', content: 'Hello', style: defaultTextStyle(), visible: true, ...at };
const film: MediaSource = { id: 'film', name: 'Film', kind: 'video', visible: true, ...at };
const stroke = { id: 's', tool: 'draw' as const, color: '#fff', size: 4, points: [] };
const idsOf = (composition: Partial<Composition>) => buildProgramLayers(composition).map(({ id }) => id);

test('layers are sorted by kind, then by the saved order', () => {
  const composition = {
    textSources: [text],
    imageLayers: [image],
    cameraSources: [camera],
    drawingStrokes: [stroke, stroke],
    sources: { chatBox: on, alertBox: on },
  };
  // `alertBox` comes below `chatBox` although `sources` names it second, because `OVERLAY_KEYS`
  // sets their order. Both strokes share one layer.
  expect(idsOf(composition)).toEqual(['camera', 'image', 'text', 'alertBox', 'chatBox', 'strokes']);
  // `gone` matches no layer and leaves no gap in `z`, which is numbered after sorting. `image` is
  // not in the saved order and keeps slot 1 while `text` and `camera` change places around it.
  const ordered = buildProgramLayers({ ...composition, layerOrder: ['text', 'gone', 'camera'] });
  expect(ordered.map(({ id, z }) => `${z} ${id}`).slice(0, 3)).toEqual(['0 text', '1 image', '2 camera']);
});

// A missing `visible` counts as hidden for a camera, but as shown for an image layer.
test.each<{ name: string; composition: Partial<Composition>; ids: string[] }>([
  { name: 'a sound', composition: { mediaSources: [{ ...film, kind: 'audio' }] }, ids: [] },
  {
    name: 'a film that is kept off the stage',
    composition: { mediaSources: [{ ...film, stageHidden: true }] },
    ids: [],
  },
  { name: 'a text of blanks', composition: { textSources: [{ ...text, content: ' \n' }] }, ids: [] },
  {
    name: 'a camera that was never shown',
    composition: { cameraSources: [{ ...camera, visible: undefined }] },
    ids: [],
  },
  { name: 'an image that was never hidden', composition: { imageLayers: [image] }, ids: ['image'] },
])('$name gives the layers $ids', ({ composition, ids }) => {
  expect(idsOf(composition)).toEqual(ids);
});

test('the one picture of an old workspace shows only without image layers', () => {
  const old = {
    sources: { customImage: on },
    sourceAssetNames: { customImage: 'old.png' },
    imageBox: { ...at, rotation: 9 },
  };
  expect(buildProgramLayers(old)).toEqual([
    { id: 'legacy-image', type: 'image', z: 0, box: at, rotation: 0, url: 'old.png' },
  ]);
  // One hidden image layer is enough to suppress the old picture, since the list's length is
  // tested before hidden layers are filtered out.
  expect(idsOf({ ...old, imageLayers: [{ ...image, visible: false }] })).toEqual([]);
});

// A filter's kind does not decide alone: a disabled key, an opacity of 100 or a mask without an
// image leaves the camera opaque.
test.each<Pick<SourceFilter, 'kind' | 'enabled' | 'settings'> & { transparent: boolean }>([
  { kind: 'chromaKey', enabled: true, settings: {}, transparent: true },
  { kind: 'chromaKey', enabled: false, settings: {}, transparent: false },
  { kind: 'colorCorrection', enabled: true, settings: { opacity: 100 }, transparent: false },
  { kind: 'colorCorrection', enabled: true, settings: { opacity: 60 }, transparent: true },
  { kind: 'imageMask', enabled: true, settings: { blendMode: 'alpha' }, transparent: false },
  { kind: 'imageMask', enabled: true, settings: { blendMode: 'alpha', image: 'm.png' }, transparent: true },
])('a camera with $kind $settings is transparent: $transparent', ({ transparent, ...filter }) => {
  const filters = [{ id: 'f', name: 'F', ...filter }];
  expect(buildProgramLayers({ cameraSources: [{ ...camera, filters }] })[0]).toMatchObject({ transparent });
});

test.each([
  { change: {}, background: 'camera' },
  { change: { x: camera.x + 1 }, background: undefined },
  { change: { crop: { x: 0, y: 0, w: 0.5, h: 1 } }, background: undefined },
])('the bottom layer continues through a fade only at the same place: $change', ({ change, background }) => {
  // The incoming composition names the camera in each case, so only its place decides: x at 11
  // instead of 10 already gives no background.
  const incoming = { cameraSources: [{ ...camera, ...change }], continuousBackgroundSourceId: 'camera' };
  expect(continuousBackground({ cameraSources: [camera], textSources: [text] }, incoming)?.id).toBe(background);
});

test('hiding a layer does not change the stacking of the others', () => {
  const screenShares = [
    { id: 'hidden', name: 'Hidden', visible: false, ...at },
    { id: 'slides', name: 'Slides', visible: true, ...at },
  ];
  // `hidden` gives no layer, yet its position still counts when the stack is sorted, and that puts
  // `camera` below `slides`, which the saved order does not name.
  expect(idsOf({ screenShares, cameraSources: [camera], layerOrder: ['camera', 'hidden'] })).toEqual([
    'camera',
    'slides',
  ]);
});

test('a guest who turns their camera off keeps the shape of their last picture', () => {
  const ana = { id: 'ana', relayId: 'ana', name: 'Ana', visible: true, x: 34, y: 34, w: 460, h: 256 };
  const look = guestLookOf({ id: 'ana', contributorVideoMuted: true });
  // The guest behind `look` is given no picture size, so the shape comes from the stored 720 by
  // 1280: at a height of 256, the width is 256 * 720 / 1280 = 144 instead of 460.
  const layers = buildProgramLayers({ remoteSources: [{ ...ana, videoWidth: 720, videoHeight: 1280 }] }, { ana: look });
  expect(layers).toMatchObject([{ type: 'guest-tile', box: { w: 144, h: 256 } }]);
});
