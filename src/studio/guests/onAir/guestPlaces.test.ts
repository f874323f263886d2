/*
 * Plays short stories about one guest, Ana, in fake time and checks in which scenes viewers would
 * see her at the end. `openShow` builds the starting point and hands out `run`, which plays named
 * steps in order, and `places`, which reads the result. The steps either change `world`, which
 * stands for the service, or call the actions of the operator, and fake time passes after each so
 * that reactions can finish. Two further tests follow undo, and the last one lets several guests
 * in to see that new tiles keep clear of the camera and of each other.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { patch } from '../../../store';
import type { Box, RemoteSource } from '../../composition';
import { overlapArea } from '../../remote';
import { withActiveSceneSaved } from '../../scenes';
import { withSystem } from '../../systems';
import { createTestProduction } from '../production.fixture';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const ANA = 'production:ana';
/**
 * The async form also lets promise callbacks run between the timers, which the awaited calls
 * inside the actions need.
 */
const settle = () => vi.advanceTimersByTimeAsync(500);

/** Ana stands in the scenes "one" and "two", and "one" is open. */
const openShow = async () => {
  const studio = createTestProduction();
  const { store, canvas, world } = studio;
  const { actions } = studio.guests;
  // Looked up when a step runs, not beforehand, because "three" and the copy are made in the
  // middle of a story. An unknown name gives an empty id.
  const idOf = (name: string) => store.getState().scenes.find((scene) => scene.name === name)?.id ?? '';
  const show = (system: 'studio' | 'varbinar') => store.update((state) => withSystem(state, system));
  const leave = async (ms: number) => {
    // The list is emptied before `changed` reports it, so whoever looks then already finds her
    // gone. The 40-second absence is expected to leave her tile shown, the one of 120 seconds to
    // take it out.
    world.contributions = [];
    world.changed('people');
    await vi.advanceTimersByTimeAsync(ms);
  };
  const approve = () => actions.setGuestAdmission(ANA, 'approved');
  // She has to arrive and be listed before she can be approved, hence the pause between the two.
  // `fields` change how she arrives, for example with her camera off.
  const letIn = async (fields = {}) => {
    studio.arrive('ana', fields);
    await settle();
    await approve();
  };
  /** The Studio's usual production has stayed open at the service. */
  const leaveWebinar = async (press: () => Promise<void>) => {
    // Undoes what opening the scheduled webinar set up. The world changes before the button is
    // pressed, and the system is switched only after the press has settled.
    world.productions = 1;
    world.webinar = undefined;
    await press();
    await settle();
    show('studio');
  };

  const steps = {
    'is away for 40 seconds': () => leave(40_000),
    'is away for minutes': () => leave(120_000),
    // She arrives but nobody approves her. After a long absence this alone must not bring her
    // back: both scenes stay hidden.
    knocks: () => studio.arrive('ana'),
    'is let in': () => letIn(),
    'is declined': async () => {
      // Afterwards she leaves at once, so a later "is let in" is a fresh arrival and not an
      // approval of the declined one.
      await actions.setGuestAdmission(ANA, 'declined');
      await settle();
      await leave(0);
    },
    'is let in without a camera': () => letIn({ videoMuted: true }),
    'turns her camera on': () => {
      world.contributions = world.contributions.map((one) => ({ ...one, videoMuted: false }));
      world.changed('people');
    },
    'comes in by an auto-approve link': () => studio.arrive('ana', { admissionStatus: 'approved', autoApproved: true }),
    'the eye is pressed': () => actions.toggleRemoteSource(`remote:${ANA}`),
    'is taken out with the key on her card': () => actions.setRelayStage(ANA, 'hidden'),
    'is brought back with that key': () => actions.setRelayStage(ANA, 'preview'),
    'is removed': async () => {
      await actions.revokeRemoteCameraSlot(ANA);
      // For a moment, lists may still have her.
      await vi.advanceTimersByTimeAsync(3000);
    },
    'is removed, without an answer of the service': () => {
      // The call is held and not awaited, so the story goes on while the removal has no answer.
      // She is expected to be hidden already by then.
      studio.hold('revokeContribution');
      void actions.revokeRemoteCameraSlot(ANA);
    },
    'is removed, which the service refuses': () => {
      // The rejection is swallowed, because the story goes on after the refusal and looks at where
      // she appears next.
      world.failing.set('revokeContribution', 'Not now.');
      return actions.revokeRemoteCameraSlot(ANA).catch(() => {});
    },
    '"Approve" is pressed': () => {
      // While the answer is held back, the story can open another scene. She is expected in "one",
      // open at the press, and not in "two", open when the answer comes.
      studio.hold('setContributionAdmission');
      void approve();
    },
    'the service answers': () => studio.release('setContributionAdmission'),
    'one is opened': () => canvas.setActiveScene(idOf('one')),
    'two is opened': () => canvas.setActiveScene(idOf('two')),
    'three is opened': () => canvas.setActiveScene(idOf('three')),
    'three is made': () => canvas.createScene('three'),
    'one is copied': () => canvas.duplicateScene(idOf('one')),
    'one and two are deleted': () => {
      // No layer that awaits her is left then, so `entryOf` finds a newcomer instead of somebody
      // coming back, and she appears in the open scene.
      for (const name of ['one', 'two']) canvas.deleteScene(idOf(name));
    },
    'there is one screen': () => patch(store, { isVero: true, studioScreenMode: 'single' }),
    'the webinar is opened': () => show('varbinar'),
    'VarNelo is opened': () => show('studio'),
    'a scheduled webinar is opened': () => {
      // The system is switched first, then the world gets its second production, and only then is
      // that one opened. `leaveWebinar` takes both changes of the world back.
      show('varbinar');
      world.productions = 2;
      world.webinar = { scheduledFor: '2030-01-01T10:00:00Z' };
      actions.openWebinarProduction({ id: 'p2', status: 'draft', webinar: world.webinar });
    },
    'that is closed': () => leaveWebinar(actions.closeWebinarRoom),
    'that is ended': () => leaveWebinar(actions.endRemoteProduction),
    'END VERO': () => studio.guests.endWithBroadcast(),
  };
  const run = async (...names: (keyof typeof steps)[]) => {
    for (const name of names) {
      await steps[name]();
      await settle();
    }
  };
  /** Where viewers would see her. */
  const places = () =>
    Object.fromEntries(
      withActiveSceneSaved(store.getState()).scenes.map(({ name, composition }) => {
        // She may have several layers in a scene, and one visible layer is enough for "seen".
        // "hidden" means that she has a place but is not shown, "no layer" that she has no place
        // at all.
        const layers = composition.remoteSources.filter(({ relayId }) => relayId === ANA);
        const look = layers.some(({ visible }) => visible) ? 'seen' : 'hidden';
        return [name, layers.length > 0 ? look : 'no layer'];
      }),
    );

  await settle();
  canvas.createScene('one');
  canvas.createScene('two');
  // Being let in shows her only in the open scene, "two", and gives her a hidden layer in "one".
  // Opening "one" and pressing the eye shows her there as well.
  await run('is let in', 'one is opened', 'the eye is pressed');
  expect(places()).toEqual({ one: 'seen', two: 'seen' });
  return { ...studio, run, places };
};
/**
 * Derived from `run`, so a misspelt step in the table is a type error.
 */
type Step = Parameters<Awaited<ReturnType<typeof openShow>>['run']>[number];

// Each row starts with her seen in both scenes and "one" open. Take the eye, a long absence and
// being let in: the eye hides her in "one", so `withGuestOut` notes only on the layer in "two"
// that it awaits her, and `withGuestBack` shows only that one: hidden in "one", seen in "two".
test.each<[Step[], Record<string, string>]>([
  [['is away for 40 seconds'], { one: 'seen', two: 'seen' }],
  [['is away for minutes', 'knocks'], { one: 'hidden', two: 'hidden' }],
  [['is away for minutes', 'is let in'], { one: 'seen', two: 'seen' }],
  [['is away for minutes', 'comes in by an auto-approve link'], { one: 'seen', two: 'seen' }],
  [['is away for minutes', 'knocks', 'is declined', 'is let in'], { one: 'seen', two: 'seen' }],
  [['is away for minutes', 'three is made', 'is let in'], { one: 'seen', two: 'seen', three: 'hidden' }],
  [['the eye is pressed', 'is away for minutes', 'is let in'], { one: 'hidden', two: 'seen' }],
  [
    ['the eye is pressed', 'two is opened', 'the eye is pressed', 'is away for minutes', 'is let in'],
    { one: 'hidden', two: 'hidden' },
  ],
  // She was never in three, which is all that is left.
  [
    [
      'three is made',
      'one is opened',
      'is away for minutes',
      'three is opened',
      'one and two are deleted',
      'is let in',
    ],
    { three: 'seen' },
  ],
  [['is taken out with the key on her card', 'is away for minutes', 'is let in'], { one: 'hidden', two: 'hidden' }],

  [['is away for minutes', 'one is copied', 'is let in'], { one: 'seen', two: 'seen', 'one Copy': 'seen' }],
  [
    ['is taken out with the key on her card', 'one is copied', 'two is opened', 'is brought back with that key'],
    { one: 'seen', two: 'seen', 'one Copy': 'seen' },
  ],
  [['is away for minutes', 'three is made', 'one and two are deleted', 'is let in'], { three: 'seen' }],

  [
    ['is away for minutes', 'a scheduled webinar is opened', 'that is closed', 'is let in'],
    { one: 'seen', two: 'seen' },
  ],
  [
    ['is away for minutes', 'a scheduled webinar is opened', 'that is ended', 'is let in'],
    { one: 'seen', two: 'seen' },
  ],
  [['the webinar is opened', 'is away for minutes', 'VarNelo is opened'], { one: 'hidden', two: 'hidden' }],
  // What the host decides on the stage of a webinar holds there.
  [
    ['the webinar is opened', 'is taken out with the key on her card', 'VarNelo is opened'],
    { one: 'seen', two: 'seen' },
  ],
  [
    [
      'is taken out with the key on her card',
      'the webinar is opened',
      'is brought back with that key',
      'VarNelo is opened',
    ],
    { one: 'hidden', two: 'hidden' },
  ],
  [
    ['the webinar is opened', 'is removed, without an answer of the service', 'VarNelo is opened'],
    { one: 'hidden', two: 'hidden' },
  ],

  [['there is one screen', 'is away for minutes', 'is let in without a camera'], { one: 'seen', two: 'seen' }],
  [['there is one screen', 'is away for minutes', 'comes in by an auto-approve link'], { one: 'hidden', two: 'seen' }],
  [
    [
      'there is one screen',
      'is away for minutes',
      'comes in by an auto-approve link',
      'two is opened',
      'one is opened',
    ],
    { one: 'seen', two: 'seen' },
  ],

  // Removed, she comes as a newcomer.
  [
    ['is removed', 'knocks', '"Approve" is pressed', 'two is opened', 'the service answers'],
    { one: 'seen', two: 'hidden' },
  ],
  [['is removed, without an answer of the service'], { one: 'hidden', two: 'hidden' }],
  [
    ['is removed', 'is let in without a camera', 'is removed, which the service refuses', 'turns her camera on'],
    { one: 'hidden', two: 'no layer' },
  ],
  [['END VERO'], { one: 'no layer', two: 'no layer' }],
])('%j', async (events, expected) => {
  const { run, places } = await openShow();
  await run(...events);
  expect(places()).toEqual(expected);
});

test('a move and a second tile are taken back while she is away, and she comes back as before', async () => {
  const { canvas, store, guests, run } = await openShow();
  const tiles = () => store.getState().remoteSources.map(({ x, visible }) => ({ x, visible }));
  // Taken before the move, so `x` stays the original position that undo has to restore.
  const [{ id, x }] = store.getState().remoteSources as [RemoteSource];
  canvas.updateRemoteSourceBox(id, { x: x + 100 });
  await settle();
  guests.actions.duplicateRemoteSource(id);
  await run('is away for minutes');
  canvas.undoCanvas();
  // The first undo is for the second tile, the next for the move.
  canvas.undoCanvas();
  await run('is let in');
  // The first tile is back at `x` and shown. The copy, made after the move, is still listed at `x
  // + 100`, but her return does not put it on air.
  expect(tiles()).toEqual([
    { x, visible: true },
    { x: x + 100, visible: false },
  ]);
});

test('after a guest was hidden with the eye and brought back from the guest room, undo takes back the edit before', async () => {
  const { canvas, store, run } = await openShow();
  const [{ id, x }] = store.getState().remoteSources as [RemoteSource];
  canvas.updateRemoteSourceBox(id, { x: x + 100 });
  await settle();
  // Hiding and bringing back must leave no undo step of their own: the single undo below has to
  // reach the move by 100 and keep her visible.
  await run('the eye is pressed', 'is brought back with that key');
  canvas.undoCanvas();
  expect(store.getState().remoteSources).toMatchObject([{ x, visible: true }]);
});

test.each([
  { x: 34, y: 34 },
  { x: 632, y: 34 },
  { x: 34, y: 338 },
  { x: 632, y: 338 },
])('newcomers cover neither the small own camera at $x, $y nor a guest, whoever waits or has left', async (corner) => {
  // It has to be visible, because `occupiedOn` skips cameras that are not. In the right lower
  // corner it reaches to 632 + 294 = 926 and 338 + 168 = 506.
  const camera = { ...corner, w: 294, h: 168, id: 'own', name: 'Own', deviceId: 'd', visible: true, enabled: true };
  // The round is part of each guest's id, and ids go into `placeRemoteTile`, so the rounds try
  // different ids instead of repeating one case.
  for (const show of ['first', 'second', 'third', 'fourth', 'fifth', 'sixth']) {
    const { store, guests, arrive, world } = createTestProduction();
    const letIn = async (name: string) => {
      const id = `${name} of the ${show}`;
      arrive(id);
      await settle();
      await guests.actions.setGuestAdmission(`production:${id}`, 'approved');
      await settle();
      // A guest without a layer is replaced by the camera, which overlaps itself, so a missing
      // tile fails the test instead of passing unnoticed.
      return store.getState().remoteSources.find((layer) => layer.name === id) ?? camera;
    };
    await settle();
    patch(store, { cameraSources: [camera] });
    // They are never approved and wait throughout the round.
    for (const stranger of ['x', 'y', 'z']) arrive(stranger);
    const ana = await letIn('ana');
    const ben = await letIn('ben');
    world.contributions = world.contributions.filter(({ id }) => !id.startsWith('ben'));
    world.changed('people');
    await vi.advanceTimersByTimeAsync(120_000);
    const cem = await letIn('cem');
    const covers = (one: Box, other: Box) => overlapArea(one, other) > 0;
    // The boxes are those from the moment each guest came in. Ana is not compared with herself,
    // and Cem is not compared with Ben, who has left.
    const pairs = [ana, ben, cem].map((guest) => covers(guest, camera) || (guest !== ana && covers(guest, ana)));
    expect(pairs).toEqual([false, false, false]);
  }
});
