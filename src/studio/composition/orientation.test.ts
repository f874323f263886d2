/*
 * Checks what happens to a canvas when its frame turns between 960 by 540 and 540 by 960. A turn
 * takes a composition and the remembered layouts, and returns both; the returned layouts go into
 * the next turn, which is how layers find their way back to places they had before. Tests that
 * start from empty layouts check the places computed for a first turn instead. The later tests go
 * through the quality patch, which turns the canvas or refuses to. Many expected numbers are exact
 * fractions of the two frames, so they change if the frame sizes do.
 */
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
  type Orientation,
  offFrameEdge,
  textBoxOfHeight,
  turnComposition,
} from '.';
import { compositionWith } from './composition.fixture';

const blank = compositionWith();
const crop = { x: 0.1, y: 0, w: 0.5, h: 1 };

/**
 * Puts one layer of each of the seven kinds on the canvas, all with the same box, crop and
 * rotation of 15 degrees. A test can then look at whichever kind it needs and know where it
 * started.
 */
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
  // The size is cut to the room that is left, and is at least 1 unit. With x = 95900 the width is
  // 100 + 0 hundredths, so the box spans 959 to 960 and still ends on the frame's edge.
  const width = 100 + Math.min(w, 95900 - x);
  const height = 100 + Math.min(h, 53900 - y);
  return { x: x / 100, y: y / 100, w: width / 100, h: height / 100 };
});

// The third turn matters as much as the second: coming back to landscape must not lose or alter
// the portrait places, so portrait has to look the same on the second visit as on the first.
test('landscape, portrait and back gives the same canvas', () => {
  fc.assert(
    fc.property(boxInFrame, fc.integer({ min: 8, max: 400 }), (box, fontSize) => {
      const before = canvasWith(box, fontSize);
      const portrait = turnComposition(before, emptyAspectLayouts(), 'portrait');
      // The layouts from the previous turn are passed on here. With empty ones the places would
      // have to be computed anew, and small or shifted boxes could not be expected to return
      // exactly.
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
      // This looks at the upright box and leaves the rotation of 15 degrees out of account. The
      // slack of 1e-6 allows for rounding in computed places.
      for (const { x, y, w, h } of [...imageLayers, ...textSources, ...webSources, ...mediaSources])
        expect(x >= 0 && y >= 0 && x + w <= width + 1e-6 && y + h <= height + 1e-6).toBe(true);
    }),
  );
});

// The box is centred and takes half of the width. In portrait the camera is 540 / 2 = 270 wide and
// 270 * 9 / 16 = 151.875 high, and its middle stays at half the height: 480 - 151.875 / 2 =
// 404.0625. The text keeps its size of 480 by 270 and its font size, because it still fits, and is
// centred again at x = (540 - 480) / 2 = 30.
test('the first orientation change keeps the place and the fraction of the width, and what viewers read its size', () => {
  const { composition } = turnComposition(
    { ...canvasWith({ x: 240, y: 135, w: 480, h: 270 }), imageLayers: [] },
    emptyAspectLayouts(),
    'portrait',
  );
  expect(composition.cameraSources[0]).toMatchObject({ x: 135, y: 404.0625, w: 270, h: 151.875, rotation: 15, crop });
  expect(composition.textSources[0]).toMatchObject({ x: 30, y: 345, w: 480, h: 270, style: { fontSize: 64 } });
  expect(composition.overlayBoxes.screenShare).toEqual({ x: 0, y: 0, w: 540, h: 960 });
});

const wide = { x: 0, y: 0, w: 960, h: 540 };
const upright = { x: 0, y: 0, w: 540, h: 960 };
/**
 * The part of a 16:9 picture that fills a 9:16 box at full height: (9 / 16) / (16 / 9) =
 * 0.31640625 of its width, taken from the middle.
 */
const middle = { x: (1 - 0.31640625) / 2, y: 0, w: 0.31640625, h: 1 };
const whole = { x: 0, y: 0, w: 1, h: 1 };
const camera = { id: 'camera', name: 'Camera', deviceId: 'd', visible: true };
const picture = { id: 'picture', name: 'Picture', url: 'a.png' };
const title = { id: 'title', name: 'Title', content: 'Tonight', style: { ...defaultTextStyle(), fontSize: 28 } };
/**
 * A box that covers little of the frame, for a layer that stands in front of a full one.
 */
const small = { x: 100, y: 100, w: 200, h: 40 };

// Each row gives a name, the orientation to start from, the layers, and the fields expected after
// one turn. A layer that fills the frame fills the other one too, with a new crop around the same
// middle: the right half of a camera has its middle at 0.75 and half the height, hence a width of
// 0.31640625 / 2. A picture fills the frame again if something visible stands in front of it;
// otherwise it is shown whole, 540 wide and 303.75 high, centred at y = (960 - 303.75) / 2 =
// 328.125.
test.each<[string, 'landscape' | 'portrait', Partial<Composition>, object]>([
  ['a camera', 'landscape', { cameraSources: [{ ...camera, ...wide }] }, { ...upright, crop: middle }],
  ['a camera', 'portrait', { cameraSources: [{ ...camera, ...upright, crop: middle }] }, { ...wide, crop: whole }],
  [
    'a camera whose right half is shown',
    'landscape',
    { cameraSources: [{ ...camera, ...wide, crop: { x: 0.5, y: 0.2, w: 0.5, h: 0.5 } }] },
    { ...upright, crop: { x: 0.75 - 0.158203125 / 2, y: 0.2, w: 0.158203125, h: 0.5 } },
  ],
  [
    'a guest with an upright phone',
    'portrait',
    { remoteSources: [{ ...upright, id: 'ana', name: 'Ana', videoWidth: 720, videoHeight: 1280 }] },
    { ...wide, crop: { x: 0, w: 1, h: 0.31640625 } },
  ],
  [
    'a picture behind a title',
    'landscape',
    { imageLayers: [{ ...picture, ...wide }], textSources: [{ ...title, ...small }] },
    { ...upright, crop: middle },
  ],
  [
    'a picture behind a hidden title',
    'landscape',
    { imageLayers: [{ ...picture, ...wide }], textSources: [{ ...title, ...small, visible: false }] },
    { x: 0, y: 328.125, w: 540, h: 303.75, crop: whole },
  ],
  [
    'a hidden picture in front of everything',
    'landscape',
    {
      imageLayers: [{ ...picture, ...wide, visible: false }],
      screenShares: [{ ...small, id: 'screen', name: 'Slides' }],
    },
    { x: 0, y: 328.125, w: 540, h: 303.75, crop: whole },
  ],
  [
    'an upright guest at full height',
    'landscape',
    { remoteSources: [{ x: 328.125, y: 0, w: 303.75, h: 540, id: 'ana', name: 'Ana' }] },
    { ...upright, crop: whole },
  ],
  [
    'an upright picture beside a share, which it would hide if it',
    'landscape',
    {
      imageLayers: [{ ...picture, x: 328.125, y: 0, w: 303.75, h: 540 }],
      screenShares: [{ x: 0, y: 100, w: 300, h: 200, id: 'screen', name: 'Slides' }],
    },
    { w: 170.859375, h: 303.75 },
  ],
  [
    'a picture cut to the frame',
    'portrait',
    { imageLayers: [{ ...picture, ...upright, crop: middle }] },
    { ...wide, crop: whole },
  ],
])('%s that fills the %s frame: afterwards', (_what, from, layers, expected) => {
  const to = from === 'landscape' ? 'portrait' : 'landscape';
  const canvas = { ...blank, orientation: from, ...layers };
  const { composition, aspectLayouts } = turnComposition(canvas, emptyAspectLayouts(), to);
  const { cameraSources, remoteSources, imageLayers } = composition;
  // Shares and texts are left out of this list, so a row may add them as company without changing
  // which layer is compared. A row needs exactly one camera, guest or picture for this to be the
  // right one.
  const layer = [...cameraSources, ...remoteSources, ...imageLayers][0];
  expect(layer).toMatchObject(expected);
  // Turning back must restore the fields that the row gave. Other fields that a turn may add are
  // not compared.
  expect(turnComposition(composition, aspectLayouts, from).composition).toMatchObject(layers);
});

test.each([
  ['as large as before', { x: 240, y: 400, w: 480, h: 80 }, 1],
  ['as large as fits', { x: 0, y: 400, w: 900, h: 80 }, 0.6],
])('a name keeps its place on the bar of its lower third, which is %s', (_size, box, scale) => {
  const canvas = {
    ...blank,
    imageLayers: [{ ...picture, ...box }],
    textSources: [{ ...title, x: box.x + 20, y: box.y + 20, w: 240, h: 40 }],
  };
  const { composition } = turnComposition(canvas, emptyAspectLayouts(), 'portrait');
  const [bar] = composition.imageLayers;
  expect([bar?.w, bar?.h]).toEqual([box.w * scale, box.h * scale]);
  const [name] = composition.textSources;
  expect(name).toMatchObject({ w: 240 * scale, style: { fontSize: Math.round(28 * scale) } });
  expect([(name?.x ?? 0) - (bar?.x ?? 0), (name?.y ?? 0) - (bar?.y ?? 0)]).toEqual([
    expect.closeTo(20 * scale),
    expect.closeTo(20 * scale),
  ]);
});

// The text starts at y = 470 with a height of 40. Doubled to 80 it would end at 550, below the
// frame's 540, so it is raised to 460 and `raisedFrom` keeps the 470. When the height halves
// again, the text returns to that place and the note is cleared.
test('a text that gets a line in 9:16 has it in 16:9, too, and returns to its place there without it', () => {
  const text = { ...title, x: 100, y: 470, w: 400, h: 40 };
  const tall = turnComposition({ ...blank, textSources: [text] }, emptyAspectLayouts(), 'portrait');
  // Stands in for an edit that changes the number of lines. The frame has to be that of the canvas
  // as it is turned now, since the room below a text depends on it.
  const withHeight = (canvas: Composition, h: number) => ({
    ...canvas,
    textSources: canvas.textSources.map((one) => ({
      ...one,
      ...textBoxOfHeight(one, h, designFrameFor(canvas.orientation)),
    })),
  });
  // The fallback of 0 only satisfies the type. The height is read from the turned canvas, because
  // the test does not assume what portrait makes of it.
  const { h = 0 } = tall.composition.textSources[0] ?? {};
  const wide = turnComposition(withHeight(tall.composition, 2 * h), tall.aspectLayouts, 'landscape');
  expect(wide.composition.textSources).toMatchObject([{ y: 460, h: 80, raisedFrom: 470 }]);
  const again = turnComposition(wide.composition, wide.aspectLayouts, 'portrait');
  const shorter = turnComposition(withHeight(again.composition, h), again.aspectLayouts, 'landscape');
  expect(shorter.composition.textSources).toMatchObject([{ y: 470, h: 40, raisedFrom: undefined }]);
});

test('layers that stand apart in 9:16 do not hide each other in 16:9', () => {
  const layer = (id: string, x: number, y: number, w: number, h: number) => ({ id, name: id, x, y, w, h });
  const picture = (...place: Parameters<typeof layer>) => ({ ...layer(...place), url: 'a.png' });
  const text = (...place: Parameters<typeof layer>) => ({
    ...layer(...place),
    content: 'A',
    style: defaultTextStyle(),
  });
  // Starts from portrait with empty layouts, so each place is computed. The result lists cameras,
  // then pictures, then texts, whatever their places, and is rounded to whole units.
  const turned = (fields: Partial<Composition>) => {
    const canvas = { ...blank, orientation: 'portrait' as const, ...fields };
    const { composition } = turnComposition(canvas, emptyAspectLayouts(), 'landscape');
    const { imageLayers, cameraSources, textSources } = composition;
    return [...cameraSources, ...imageLayers, ...textSources].map(({ x, y, w, h }) => [x, y, w, h].map(Math.round));
  };
  // The speaker begins at 304, just where the slide ends. Each would fill a 16:9 frame alone;
  // together each gets half the height, 270, and so a width of 480, centred at x = 240.
  const speaker = { ...layer('speaker', 0, 304, 540, 303.75), deviceId: 'd' };
  const kitchen = { ...layer('kitchen', 0, 0, 540, 960), deviceId: 'e' };
  const [slideAbove, speakerBelow] = [
    [240, 0, 480, 270],
    [240, 270, 480, 270],
  ];
  expect(turned({ cameraSources: [speaker], imageLayers: [picture('slide', 0, 0, 540, 304)] })).toEqual([
    speakerBelow,
    slideAbove,
  ]);
  // The background fills the frame again, and the speaker keeps the name that stands on them.
  expect(
    turned({
      cameraSources: [kitchen, speaker],
      imageLayers: [picture('slide', 0, 0, 540, 304)],
      textSources: [text('name', 135, 532, 270, 38)],
    }),
  ).toEqual([[0, 0, 960, 540], speakerBelow, slideAbove, [360, 473, 240, 34]]);
  // Two lines of text keep their distance and their size.
  const lines = [text('name', 20, 700, 400, 48), text('work', 20, 750, 400, 34)];
  // The fallbacks satisfy the type. The tops were 700 and 750, so a distance of 50 shows that the
  // lines were moved together and not scaled.
  const [name = [], work = []] = turned({ textSources: lines });
  expect([name[3], work[3], (work[1] ?? 0) - (name[1] ?? 0)]).toEqual([48, 34, 50]);
  // Two cameras that share the frame share it again, and the name stays on its camera.
  const above = { ...layer('above', 0, 0, 540, 480), deviceId: 'd' };
  const below = { ...layer('below', 0, 480, 540, 480), deviceId: 'e' };
  // Stacked halves of 540 by 480 become halves of 480 by 540 side by side. The name keeps its
  // middle as a fraction of its camera, and its size follows the camera's width: 270 * 480 / 540 =
  // 240.
  expect(turned({ cameraSources: [above, below], textSources: [text('name', 135, 840, 270, 60)] })).toEqual([
    [0, 0, 480, 540],
    [480, 0, 480, 540],
    [600, 412, 240, 53],
  ]);
  // A logo above the speaker may stand in front of them.
  expect(turned({ cameraSources: [speaker], imageLayers: [picture('logo', 20, 20, 60, 60)] })[0]).toEqual([
    0, 0, 960, 540,
  ]);
});

test('in a conversation each name stays with its person, and the logo in its corner', () => {
  const layer = (id: string, x: number, y: number, w: number, h: number) => ({ id, name: id, x, y, w, h });
  const text = (...place: Parameters<typeof layer>) => ({
    ...layer(...place),
    content: 'A',
    style: defaultTextStyle(),
  });
  const turn = (canvas: Composition, to: Orientation, layouts = emptyAspectLayouts()) => {
    const { composition, aspectLayouts } = turnComposition(canvas, layouts, to);
    const { textSources, imageLayers } = composition;
    // Middles are compared because they keep their fraction of whatever carries the layer, while
    // sizes may change. Texts come first and pictures after them, so a bar or logo is last.
    const middles = [...textSources, ...imageLayers].map(({ x, y, w, h }) => [x + w / 2, y + h / 2].map(Math.round));
    return { composition, aspectLayouts, middles };
  };
  const people = {
    ...blank,
    cameraSources: [
      { ...layer('ana', 0, 0, 480, 540), deviceId: 'd' },
      { ...layer('bo', 480, 0, 480, 540), deviceId: 'e' },
    ],
  };
  // Ana's name has its middle at (120, 490) in a half of 480 by 540. In a half of 540 by 480 that
  // is (0.25 * 540, 490 / 540 * 480), or (135, 436). Bo's is the same within his half, which
  // begins 480 further down.
  const names = [text('Ana', 20, 470, 200, 40), text('Bo', 500, 470, 200, 40)];
  const [onAna, onBo] = [
    [135, 436],
    [135, 916],
  ];
  expect(turn({ ...people, textSources: names }, 'portrait').middles).toEqual([onAna, onBo]);
  // This text reaches 40 units below the frame, yet it still belongs to Ana: its middle at 530
  // becomes 530 / 540 * 480 = 471.
  const halfSeen = text('Ana', 20, 480, 200, 100);
  expect(turn({ ...people, textSources: [halfSeen] }, 'portrait').middles).toEqual([[135, 471]]);
  // A bar that runs under both names takes them over from the people. The three then keep their
  // places relative to the whole width, so the names stay side by side: 120 / 960 * 540 = 67.5,
  // rounded to 68.
  const onOneBar = { textSources: names, imageLayers: [{ ...layer('bar', 0, 460, 960, 60), url: 'a.png' }] };
  expect(turn({ ...people, ...onOneBar }, 'portrait').middles).toEqual([
    [68, 871],
    [338, 871],
    [270, 871],
  ]);
  // The logo stands on Bo's half but follows the frame: its middle at (910, 50) becomes (910 / 960
  // * 540, 50 / 540 * 960), or (512, 89).
  const logo = { ...layer('logo', 880, 20, 60, 60), url: 'a.png' };
  expect(turn({ ...people, imageLayers: [logo] }, 'portrait').middles).toEqual([[512, 89]]);

  // The names are written after a look at the other format, to which the people return.
  const tall = turn(people, 'portrait');
  // The layouts now know both places of the people but nothing about the names. The names must
  // still be placed by the halves to which the people return.
  const wide = turn(tall.composition, 'landscape', tall.aspectLayouts);
  const named = { ...wide.composition, textSources: names };
  expect(turn(named, 'portrait', wide.aspectLayouts).middles).toEqual([onAna, onBo]);
});

test('guests with wide pictures in the tall tiles of 9:16 are as wide in 16:9, and none hides another', () => {
  // In portrait the two tiles overlap: the first ends at 34 + 461 = 495 and the second begins at
  // 465.
  const guest = (id: string, x: number, y: number) => ({ id, name: id, x, y, w: 259, h: 461 });
  const [ana, ben] = [guest('ana', 34, 34), guest('ben', 34, 465)];
  const remoteSources = [ana, ben].map((one) => ({ ...one, videoWidth: 1280, videoHeight: 720 }));
  const canvas = { ...blank, orientation: 'portrait' as const, remoteSources };
  const { composition, aspectLayouts } = turnComposition(canvas, emptyAspectLayouts(), 'landscape');
  const boxes = composition.remoteSources.map(({ x, y, w, h }) => [x, y, w, h].map(Math.round));
  // The whole 16:9 picture is shown at the old height of the tile's width, 259, which makes it 460
  // wide. The second box ends at 281 + 259 = 540, and 22 units stay free between the two.
  expect(boxes).toEqual([
    [60, 0, 460, 259],
    [60, 281, 460, 259],
  ]);
  expect(turnComposition(composition, aspectLayouts, 'portrait').composition.remoteSources).toMatchObject([ana, ben]);
});

// A hidden layer does not usually count when places are shared out, but one that awaits its guest
// does. Without that, Ana would take the whole frame and Ben would have no half to come back to.
test('a guest who is away for now keeps their half of the frame in the other format', () => {
  const half = { y: 0, w: 480, h: 540, crop: { x: 0.25, y: 0, w: 0.5, h: 1 }, videoWidth: 1280, videoHeight: 720 };
  const here = { ...half, id: 'ana', name: 'Ana', x: 0, visible: true };
  const away = { ...half, id: 'ben', name: 'Ben', x: 480, visible: false, awaits: 'guest' as const };
  const { composition } = turnComposition({ ...blank, remoteSources: [here, away] }, emptyAspectLayouts(), 'portrait');
  expect(composition.remoteSources).toMatchObject([
    { x: 0, y: 0, w: 540, h: 480 },
    { x: 0, y: 480, w: 540, h: 480 },
  ]);
});

// The portrait size comes from the box to restore and not from the full frame: 480 of 960 is half
// the width, so 270 of 540. Turning back sets `fillFrame` again, together with the box to restore.
test('a display that fills one frame is whole in the other, and fills the first one again', () => {
  const before = { x: 200, y: 100, w: 480, h: 270 };
  const share = {
    ...wide,
    id: 'screen',
    name: 'Slides',
    fillFrame: true,
    fillFrameRestoreBox: { ...before, fill: false },
  };
  const portrait = turnComposition({ ...blank, screenShares: [share] }, emptyAspectLayouts(), 'portrait');
  expect(portrait.composition.screenShares).toMatchObject([{ w: 270, h: 151.875, fillFrame: false }]);
  const back = turnComposition(portrait.composition, portrait.aspectLayouts, 'landscape');
  expect(back.composition.screenShares).toMatchObject([share]);

  // An earlier version filled both frames, and remembered only the box.
  const earlier = { landscape: {}, portrait: { screens: { screen: upright } } };
  // The remembered portrait box covers the whole frame, and is passed over: the result is the same
  // as without any remembered place.
  const opened = turnComposition({ ...blank, screenShares: [share] }, earlier, 'portrait');
  expect(opened.composition.screenShares).toMatchObject([{ w: 270, h: 151.875, fillFrame: false }]);
});

// The layouts are shared between scenes and know layers by their ids. The turn in the middle is
// made with a canvas that lacks these layers, and must hand on their entries untouched for the
// last turn to find.
test('an orientation change in one scene keeps the places of the layers of another scene', () => {
  const other = canvasWith({ x: 10, y: 20, w: 100, h: 50 });
  const turned = turnComposition(other, emptyAspectLayouts(), 'portrait');
  const inOtherScene = turnComposition({ ...blank, orientation: 'portrait' }, turned.aspectLayouts, 'landscape');
  const back = turnComposition(turned.composition, inOtherScene.aspectLayouts, 'landscape');
  expect(back.composition.imageLayers).toEqual(other.imageLayers);
});

// The layer has no box at all, hence the cast. A turn that computed one would add fields, perhaps
// NaN, and the comparison would fail.
test('an audio file gets no place on the canvas', () => {
  const sound = { id: 'song', name: 'Song', kind: 'audio' } as Composition['mediaSources'][number];
  const canvas = { ...blank, mediaSources: [sound] };
  expect(turnComposition(canvas, emptyAspectLayouts(), 'portrait').composition.mediaSources).toEqual([sound]);
});

/**
 * A composition together with the fields that the quality patch reads. `quality.orientation`
 * stands beside the canvas's own orientation, and the two have to agree.
 */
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
  // Comparing the whole state shows that the canvas and the layouts stay as they were, while the
  // frame rate still goes from 30 to 60.
  expect(next).toEqual({ ...state, quality: { orientation: 'landscape', fps: 60 } });
});

test('a new orientation turns the canvas, and an earlier TAKE keeps its own frame', () => {
  const state = stateWith(false);
  // The copy is made before the patch. It must go on describing the landscape canvas after the
  // state has turned.
  const onAir = cloneComposition(state);
  const next = applyQualityPatch(state, { orientation: 'portrait' }, false);
  expect(next.quality).toEqual({ orientation: 'portrait', fps: 30 });
  expect(cloneComposition(next).orientation).toBe('portrait');
  expect(onAir.orientation).toBe('landscape');
});

test('a rotated picture at the edge of the frame comes back there, although its upright box reaches beyond the frame', () => {
  // The middle is at (100, 270). Turned by 90 degrees, the picture covers x from 0 to 200 and y
  // from 70 to 470, so it touches the left edge from inside although its box begins at -100.
  const picture = { id: 'image', name: 'Image', url: 'a.png', x: -100, y: 170, w: 400, h: 200, rotation: 90 };
  const portrait = turnComposition({ ...blank, imageLayers: [picture] }, emptyAspectLayouts(), 'portrait');
  const back = turnComposition(portrait.composition, portrait.aspectLayouts, 'landscape');
  expect(back.composition.imageLayers).toMatchObject([picture]);
});

// Each box lies wholly beyond one edge, such as -220 + 200 = -20 on the left, and within the
// frame's range on the other axis, so that the edge is unambiguous.
test.each([
  ['left', { x: -220, y: 100, w: 200, h: 100 }],
  ['right', { x: 1000, y: 100, w: 200, h: 100 }],
  ['top', { x: 100, y: -130, w: 400, h: 120 }],
  ['bottom', { x: 100, y: 545, w: 400, h: 120 }],
])('a layer parked beyond the %s edge stays there in both orientations', (edge, box) => {
  const portrait = turnComposition(canvasWith(box), emptyAspectLayouts(), 'portrait');
  const [picture] = portrait.composition.imageLayers;
  // The check for a picture gives a plain failure if the layer is lost. `offFrameEdge` judges the
  // upright box, so the rotation of 15 degrees plays no part.
  expect(picture && offFrameEdge(picture, designFrameFor('portrait'))).toBe(edge);
  const back = turnComposition(portrait.composition, portrait.aspectLayouts, 'landscape');
  expect(back.composition.imageLayers).toMatchObject([box]);
});

test('an overlay that was never moved gets its default place in the other orientation', () => {
  // The layouts are empty, so the expected box cannot come from a remembered place.
  const { composition } = turnComposition(blank, emptyAspectLayouts(), 'portrait');
  expect(composition.overlayBoxes.chatBox).toEqual({ x: 16, y: 110, w: 320, h: 141 });
});
