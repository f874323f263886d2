/*
 * Checks how views and compositions become what the compositor is given. The first test covers the
 * composed size; the others build a composition from default studio state, run it through a scene
 * describer and look at the returned layers or at the stills collected on the way. Guests get
 * their looks from relay records through `guestLooksOf`, so these tests also depend on how that
 * function reads a relay.
 */
import { expect, test } from 'vitest';
import { type Composition, emptyComposition } from '../../composition';
import { guestLooksOf } from '../../remote';
import { createDefaultStudioState } from '../../studioState';
import { composedShape, createSceneDescriber } from './renderState';

const pane = { width: 700, height: 500, fps: 60 };
const monitor = { width: 960, height: 540, fps: 30 };
const recording = { width: 1920, height: 1080, fps: 30 };

// Each view is first fitted to the output's proportions: 700 × 500 holds a landscape frame of 700
// × 393.75, rounded to 394, and 960 × 540 holds a portrait one of 303.75 × 540, rounded to 304.
// Width, height and rate are then maximised separately, so the second case takes its size from the
// recording and its 60 fps from the pane.
test.each([
  { views: [pane], orientation: 'landscape', shape: { width: 700, height: 394, fps: 60 } },
  { views: [recording, pane, monitor], orientation: 'landscape', shape: { width: 1920, height: 1080, fps: 60 } },
  { views: [monitor], orientation: 'portrait', shape: { width: 304, height: 540, fps: 30 } },
] as const)('$views.length views in $orientation are composed as $shape', ({ views, orientation, shape }) => {
  expect(composedShape(views, orientation)).toEqual(shape);
});

test('on the stage of a webinar, people have frames and shared screens do not', () => {
  const at = { x: 0, y: 0, w: 480, h: 270, visible: true };
  // `relayId` links the source to its relay record below; the layer's own id has the prefix
  // `remote:`.
  const guest = (id: string) => ({ ...at, x: 480, id: `remote:${id}`, name: id, relayId: id });
  const composition = {
    ...emptyComposition(createDefaultStudioState(null)),
    cameraSources: [{ ...at, id: 'camera', name: 'Camera', deviceId: '' }],
    remoteSources: [guest('ana'), guest('screen'), guest('ben')],
  };
  // Slides stand still for minutes.
  const slides = { id: 'screen', slotId: 'share:1', name: 'Slides', videoFlowing: false, isPictureLost: true };
  // Three different guests: one with no details, one that shares a screen and one whose video is
  // muted.
  const relays = [{ id: 'ana' }, slides, { id: 'ben', contributorVideoMuted: true }];
  const framed = (nameOnly: boolean) => {
    const scenes = createSceneDescriber({
      size: { width: 1920, height: 1080 },
      chat: [],
      hasTileFrames: nameOnly,
      tokenOf: () => undefined,
      guests: guestLooksOf(relays, { nameOnly, showNames: false }),
    });
    // Called for its side effect: it fills `stills`, which is read next.
    scenes.describe(composition);
    // A frame may come from either of two stills: the front drawn over a moving picture, or the
    // tile that stands for a guest without one. Both have to be looked at to find all framed
    // people.
    return [...scenes.stills.values()].flatMap(({ layer }) => {
      const isFramed =
        (layer?.type === 'tile-front' && layer.isFramed) || (layer?.type === 'guest-tile' && layer.nameOnly);
      return isFramed ? layer.id : [];
    });
  };
  expect([framed(true), framed(false)]).toEqual([['camera', 'remote:ana', 'remote:ben'], []]);
});

const at = { x: 0, y: 0, w: 480, h: 270 };
const hiddenCamera = { ...at, id: 'camera', name: 'Camera', deviceId: '', visible: false };
const music = { ...at, id: 'music', name: 'Music', kind: 'audio' as const, visible: true };

// The placeholder depends on whether the composition has sources, not on whether they can be seen.
test.each<[string, Partial<Composition>, boolean]>([
  ['an empty scene', {}, true],
  ['a scene whose camera is hidden', { cameraSources: [hiddenCamera] }, false],
  ['a scene with only music', { mediaSources: [music] }, false],
])('%s says that nothing is shared: %s', (_what, layers, isSaid) => {
  const { describe, stills } = createSceneDescriber({
    size: recording,
    chat: [],
    hasTileFrames: false,
    tokenOf: () => undefined,
    guests: {},
  });
  const { placeholder } = describe({ ...emptyComposition(createDefaultStudioState(null)), ...layers });
  // An empty scene has the placeholder as its one still. A hidden camera or music adds neither a
  // still nor a placeholder, hence 0.
  expect([placeholder !== undefined, stills.size]).toEqual([isSaid, isSaid ? 1 : 0]);
});

test('a guest’s name appears with their first picture', () => {
  const guest = { ...at, id: 'remote:ana', name: 'Ana', relayId: 'ana', visible: true };
  const composition = { ...emptyComposition(createDefaultStudioState(null)), remoteSources: [guest] };
  // Counts scene layers. A moving picture is one and the front with its name is another, so 2
  // means picture and name, and 1 means that no name is laid over anything yet.
  const frontsWith = (picture: object) => {
    const relays = [{ id: 'ana', name: 'Ana', ...picture }];
    const guests = guestLooksOf(relays, { nameOnly: false, showNames: true });
    const options = { size: recording, chat: [], hasTileFrames: false, tokenOf: () => undefined, guests };
    return createSceneDescriber(options).describe(composition).layers.length;
  };
  expect([frontsWith({}), frontsWith({ videoWidth: 1280, videoHeight: 720 })]).toEqual([1, 2]);
});
