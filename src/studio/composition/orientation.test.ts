import fc from 'fast-check';
import { expect, test } from 'vitest';
import {
  applyQualityPatch,
  type Box,
  type Composition,
  cloneComposition,
  defaultTextStyle,
  designFrameFor,
  emptyAspectLayouts,
  offFrameEdge,
  turnComposition,
} from '.';
import { compositionWith } from './composition.fixture';

const blank = compositionWith();
const crop = { x: 0.1, y: 0, w: 0.5, h: 1 };

const canvasWith = (box: Box, fontSize = 64): Composition => {
  const layer = (id: string) => ({ id, name: id, rotation: 15, crop, ...box });
  return {
    ...blank,
    imageLayers: [{ ...layer('image'), url: 'a.png' }],
    screenShares: [layer('screen')],
    cameraSources: [{ ...layer('camera'), deviceId: 'd' }],
    remoteSources: [layer('remote')],
    webSources: [{ ...layer('web'), url: 'https://a.example', width: 1920, height: 1080 }],
    mediaSources: [{ ...layer('media'), kind: 'video' }],
    textSources: [{ ...layer('text'), content: 'Welcome', style: { ...defaultTextStyle(), fontSize } }],
  };
};

/** Boxes inside the landscape frame, in hundredths, as operators and defaults make them. */
const boxInFrame = fc.tuple(fc.nat(95900), fc.nat(53900), fc.nat(95900), fc.nat(53900)).map(([x, y, w, h]): Box => {
  const width = 100 + Math.min(w, 95900 - x);
  const height = 100 + Math.min(h, 53900 - y);
  return { x: x / 100, y: y / 100, w: width / 100, h: height / 100 };
});

test('landscape, portrait and back gives the same canvas', () => {
  fc.assert(
    fc.property(boxInFrame, fc.integer({ min: 8, max: 400 }), (box, fontSize) => {
      const before = canvasWith(box, fontSize);
      const portrait = turnComposition(before, emptyAspectLayouts(), 'portrait');
      const back = turnComposition(portrait.composition, portrait.aspectLayouts, 'landscape');
      expect(back.composition).toEqual(before);
      const again = turnComposition(back.composition, back.aspectLayouts, 'portrait');
      expect(again.composition).toEqual(portrait.composition);
    }),
  );
});

test('every layer is inside the frame after an orientation change, texts as well', () => {
  fc.assert(
    fc.property(boxInFrame, (box) => {
      const { composition } = turnComposition(canvasWith(box), emptyAspectLayouts(), 'portrait');
      const { width, height } = designFrameFor('portrait');
      const { imageLayers, textSources, webSources, mediaSources } = composition;
      for (const { x, y, w, h } of [...imageLayers, ...textSources, ...webSources, ...mediaSources])
        expect(x >= 0 && y >= 0 && x + w <= width + 1e-6 && y + h <= height + 1e-6).toBe(true);
    }),
  );
});

test('the first orientation change keeps the place and the fraction of the width', () => {
  const { composition } = turnComposition(
    canvasWith({ x: 240, y: 135, w: 480, h: 270 }),
    emptyAspectLayouts(),
    'portrait',
  );
  expect(composition.cameraSources[0]).toMatchObject({ x: 135, y: 404.0625, w: 270, h: 151.875, rotation: 15, crop });
  // The letters shrink with the box, so that the lines break where they did.
  expect(composition.textSources[0]?.style.fontSize).toBe(36);
  expect(composition.overlayBoxes.screenShare).toEqual({ x: 0, y: 0, w: 540, h: 960 });
});

test('an orientation change in one scene keeps the places of the layers of another scene', () => {
  const other = canvasWith({ x: 10, y: 20, w: 100, h: 50 });
  const turned = turnComposition(other, emptyAspectLayouts(), 'portrait');
  const inOtherScene = turnComposition({ ...blank, orientation: 'portrait' }, turned.aspectLayouts, 'landscape');
  const back = turnComposition(turned.composition, inOtherScene.aspectLayouts, 'landscape');
  expect(back.composition.imageLayers).toEqual(other.imageLayers);
});

test('an audio file gets no place on the canvas', () => {
  const sound = { id: 'song', name: 'Song', kind: 'audio' } as Composition['mediaSources'][number];
  const canvas = { ...blank, mediaSources: [sound] };
  expect(turnComposition(canvas, emptyAspectLayouts(), 'portrait').composition.mediaSources).toEqual([sound]);
});

const stateWith = (isVero: boolean) => ({
  ...canvasWith({ x: 0, y: 0, w: 96, h: 54 }),
  quality: { orientation: 'landscape' as 'landscape' | 'portrait', fps: 30 },
  aspectLayouts: emptyAspectLayouts(),
  isVero,
  isStartingVero: false,
});

test.each([
  { name: 'while live', isVero: true, isOutputBusy: false },
  { name: 'while a recording runs', isVero: false, isOutputBusy: true },
])('the orientation stays $name, and the rest of the quality changes', ({ isVero, isOutputBusy }) => {
  const state = stateWith(isVero);
  const next = applyQualityPatch(state, { orientation: 'portrait', fps: 60 }, isOutputBusy);
  expect(next).toEqual({ ...state, quality: { orientation: 'landscape', fps: 60 } });
});

test('a new orientation turns the canvas, and an earlier TAKE keeps its own frame', () => {
  const state = stateWith(false);
  const onAir = cloneComposition(state);
  const next = applyQualityPatch(state, { orientation: 'portrait' }, false);
  expect(next.quality).toEqual({ orientation: 'portrait', fps: 30 });
  expect(cloneComposition(next).orientation).toBe('portrait');
  expect(onAir.orientation).toBe('landscape');
});

test('a rotated picture at the edge of the frame comes back there, although its upright box reaches beyond the frame', () => {
  const picture = { id: 'image', name: 'Image', url: 'a.png', x: -100, y: 170, w: 400, h: 200, rotation: 90 };
  const portrait = turnComposition({ ...blank, imageLayers: [picture] }, emptyAspectLayouts(), 'portrait');
  const back = turnComposition(portrait.composition, portrait.aspectLayouts, 'landscape');
  expect(back.composition.imageLayers).toMatchObject([picture]);
});

test.each([
  ['left', { x: -220, y: 100, w: 200, h: 100 }],
  ['right', { x: 1000, y: 100, w: 200, h: 100 }],
  ['top', { x: 100, y: -130, w: 400, h: 120 }],
  ['bottom', { x: 100, y: 545, w: 400, h: 120 }],
])('a layer parked beyond the %s edge stays there in both orientations', (edge, box) => {
  const portrait = turnComposition(canvasWith(box), emptyAspectLayouts(), 'portrait');
  const [picture] = portrait.composition.imageLayers;
  expect(picture && offFrameEdge(picture, designFrameFor('portrait'))).toBe(edge);
  const back = turnComposition(portrait.composition, portrait.aspectLayouts, 'landscape');
  expect(back.composition.imageLayers).toMatchObject([box]);
});

test('an overlay that was never moved gets its default place in the other orientation', () => {
  const { composition } = turnComposition(blank, emptyAspectLayouts(), 'portrait');
  expect(composition.overlayBoxes.chatBox).toEqual({ x: 16, y: 110, w: 320, h: 141 });
});
