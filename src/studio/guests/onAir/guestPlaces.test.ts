import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { patch } from '../../../store';
import type { Box, RemoteSource } from '../../composition';
import { overlapArea } from '../../remote';
import type { StudioState } from '../../runtime';
import { withActiveSceneSaved } from '../../scenes';
import { withSystem } from '../../systems';
import { createTestProduction } from '../production.fixture';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const ANA = 'production:ana';
const settle = () => vi.advanceTimersByTimeAsync(500);
const ON_ONE_SCREEN: Partial<StudioState> = { isVero: true, studioScreenMode: 'single' };

/** Ana stands in the scenes "one" and "two", and "one" is open. */
const openShow = async () => {
  const studio = createTestProduction();
  const { store, guests, canvas, world } = studio;
  const idOf = (name: string) => store.getState().scenes.find((scene) => scene.name === name)?.id ?? '';
  const show = {
    ...studio,
    ...guests.actions,
    open: async (name: string) => {
      canvas.setActiveScene(idOf(name));
      await settle();
    },
    copy: (name: string) => canvas.duplicateScene(idOf(name)),
    remove: (name: string) => canvas.deleteScene(idOf(name)),
    press: () => guests.actions.toggleRemoteSource(`remote:${ANA}`),
    leave: async (ms = 120_000) => {
      world.contributions = [];
      world.changed('people');
      await vi.advanceTimersByTimeAsync(ms);
    },
    knock: async (fields = {}) => {
      studio.arrive('ana', fields);
      await settle();
    },
    approve: async () => {
      await guests.actions.setGuestAdmission(ANA, 'approved');
      await settle();
    },
    /** She comes back, and the operator lets her in. */
    letIn: async (fields = {}) => {
      await show.knock(fields);
      await show.approve();
    },
    /** She comes back without a press here. */
    comeIn: () => show.knock({ admissionStatus: 'approved', autoApproved: true }),
    /** A scheduled webinar is a production of its own. The Studio's usual one stays open at the service. */
    openWebinar: async () => {
      store.update((state) => withSystem(state, 'varbinar'));
      world.productions = 2;
      world.webinar = { scheduledFor: '2030-01-01T10:00:00Z' };
      guests.actions.openWebinarProduction({ id: 'p2', status: 'draft', webinar: world.webinar });
      await settle();
    },
    leaveWebinar: async (leave: () => Promise<void>) => {
      world.productions = 0;
      world.webinar = undefined;
      await leave();
      await settle();
      expect(store.getState().remoteProduction?.id).toBe('p1');
      store.update((state) => withSystem(state, 'studio'));
      await settle();
    },
    /** Where viewers would see her, by the names of the scenes. */
    places: () =>
      Object.fromEntries(
        withActiveSceneSaved(store.getState()).scenes.map(({ name, composition }) => {
          const layers = composition.remoteSources.filter(({ relayId }) => relayId === ANA);
          const look = layers.some(({ visible }) => visible) ? 'seen' : 'hidden';
          return [name, layers.length > 0 ? look : 'no layer'];
        }),
      ),
  };
  await settle();
  canvas.createScene('one');
  canvas.createScene('two');
  await show.letIn();
  await show.open('one');
  await show.press();
  await settle();
  expect(show.places()).toEqual({ one: 'seen', two: 'seen' });
  return show;
};
type Show = Awaited<ReturnType<typeof openShow>>;

test.each<[string, (show: Show) => Promise<unknown>, Record<string, string>]>([
  ['away for less than a minute', (show) => show.leave(40_000), { one: 'seen', two: 'seen' }],
  [
    'away for longer, and at the door again',
    async ({ leave, knock }) => {
      await leave();
      await knock();
    },
    { one: 'hidden', two: 'hidden' },
  ],
  [
    'let in again',
    async ({ leave, letIn }) => {
      await leave();
      await letIn();
    },
    { one: 'seen', two: 'seen' },
  ],
  [
    'back by an auto-approve link',
    async ({ leave, comeIn }) => {
      await leave();
      await comeIn();
    },
    { one: 'seen', two: 'seen' },
  ],
  [
    'let in again while a third scene is open',
    async ({ leave, letIn, canvas }) => {
      await leave();
      canvas.createScene('three');
      await letIn();
    },
    { one: 'seen', two: 'seen', three: 'hidden' },
  ],
  [
    'hidden in one scene with the eye, then away and let in again',
    async ({ press, leave, letIn }) => {
      await press();
      await leave();
      await letIn();
    },
    { one: 'hidden', two: 'seen' },
  ],
  [
    'taken out with the key on her card, then away and let in again',
    async ({ setRelayStage, leave, letIn }) => {
      await setRelayStage(ANA, 'hidden');
      await leave();
      await letIn();
    },
    { one: 'hidden', two: 'hidden' },
  ],
  [
    'a scene is copied while she is away',
    async ({ leave, copy, letIn }) => {
      await leave();
      copy('one');
      await letIn();
    },
    { one: 'seen', two: 'seen', 'one Copy': 'seen' },
  ],
  [
    'taken out, a scene is copied, and brought back',
    async ({ setRelayStage, copy, open }) => {
      await setRelayStage(ANA, 'hidden');
      copy('one');
      await open('two');
      await setRelayStage(ANA, 'preview');
    },
    { one: 'seen', two: 'seen', 'one Copy': 'seen' },
  ],
  [
    'both scenes are deleted while she is away',
    async ({ leave, remove, letIn, canvas }) => {
      await leave();
      canvas.createScene('three');
      remove('one');
      remove('two');
      await letIn();
    },
    { three: 'seen' },
  ],
  [
    'away, a scheduled webinar is opened and closed, let in again',
    async ({ leave, openWebinar, leaveWebinar, closeWebinarRoom, letIn }) => {
      await leave();
      await openWebinar();
      await leaveWebinar(closeWebinarRoom);
      await letIn();
    },
    { one: 'seen', two: 'seen' },
  ],
  [
    'away, a scheduled webinar is opened and ended, let in again',
    async ({ leave, openWebinar, leaveWebinar, endRemoteProduction, letIn }) => {
      await leave();
      await openWebinar();
      await leaveWebinar(endRemoteProduction);
      await letIn();
    },
    { one: 'seen', two: 'seen' },
  ],
  [
    'her line fails during a webinar',
    async ({ store, leave }) => {
      store.update((state) => withSystem(state, 'varbinar'));
      await leave();
      store.update((state) => withSystem(state, 'studio'));
    },
    { one: 'hidden', two: 'hidden' },
  ],
  [
    'on one screen, let in again by a press, with the camera off',
    async ({ store, leave, letIn }) => {
      patch(store, ON_ONE_SCREEN);
      await leave();
      await letIn({ videoMuted: true });
    },
    { one: 'seen', two: 'seen' },
  ],
  [
    'on one screen, back without a press',
    async ({ store, leave, comeIn }) => {
      patch(store, ON_ONE_SCREEN);
      await leave();
      await comeIn();
    },
    { one: 'hidden', two: 'seen' },
  ],
  [
    'on one screen, back without a press, and the scene is opened again',
    async ({ store, leave, comeIn, open }) => {
      patch(store, ON_ONE_SCREEN);
      await leave();
      await comeIn();
      await open('two');
      await open('one');
    },
    { one: 'seen', two: 'seen' },
  ],
  [
    'removed, she comes as a newcomer, and another scene is opened before the service answers "Approve"',
    async ({ revokeRemoteCameraSlot, knock, approve, open, hold, release }) => {
      await revokeRemoteCameraSlot(ANA);
      await knock();
      hold('setContributionAdmission');
      void approve();
      await open('two');
      await release('setContributionAdmission');
    },
    { one: 'seen', two: 'hidden' },
  ],
  [
    'removed, and the service does not answer',
    async ({ hold, revokeRemoteCameraSlot }) => {
      hold('revokeContribution');
      void revokeRemoteCameraSlot(ANA);
    },
    { one: 'hidden', two: 'hidden' },
  ],
  ['END VERO', ({ guests }) => guests.endWithBroadcast(), { one: 'no layer', two: 'no layer' }],
])('%s', async (_name, events, expected) => {
  const show = await openShow();
  await events(show);
  await settle();
  expect(show.places()).toEqual(expected);
});

test('a move and a second tile are taken back while she is away, and she comes back as before', async () => {
  const { canvas, store, duplicateRemoteSource, leave, letIn } = await openShow();
  const tiles = () => store.getState().remoteSources.map(({ x, visible }) => ({ x, visible }));
  const [{ id, x }] = store.getState().remoteSources as [RemoteSource];
  canvas.updateRemoteSourceBox(id, { x: x + 100 });
  await settle();
  duplicateRemoteSource(id);
  await leave();
  canvas.undoCanvas();
  canvas.undoCanvas();
  await letIn();
  expect(tiles()).toEqual([
    { x, visible: true },
    { x: x + 100, visible: false },
  ]);
});

test.each([
  { x: 34, y: 34 },
  { x: 632, y: 34 },
  { x: 34, y: 338 },
  { x: 632, y: 338 },
])('newcomers cover neither the small own camera at $x, $y nor a guest, whoever waits or has left', async (corner) => {
  const camera = { ...corner, w: 294, h: 168, id: 'own', name: 'Own', deviceId: 'd', visible: true, enabled: true };
  for (const show of ['first', 'second', 'third', 'fourth', 'fifth', 'sixth']) {
    const { store, guests, arrive, world } = createTestProduction();
    const letIn = async (name: string) => {
      const id = `${name} of the ${show}`;
      arrive(id);
      await settle();
      await guests.actions.setGuestAdmission(`production:${id}`, 'approved');
      await settle();
      return store.getState().remoteSources.find((layer) => layer.name === id) ?? camera;
    };
    await settle();
    patch(store, { cameraSources: [camera] });
    for (const stranger of ['x', 'y', 'z']) arrive(stranger);
    const ana = await letIn('ana');
    const ben = await letIn('ben');
    world.contributions = world.contributions.filter(({ id }) => !id.startsWith('ben'));
    world.changed('people');
    await vi.advanceTimersByTimeAsync(120_000);
    const cem = await letIn('cem');
    // Two of the usual tiles are a little wider than the frame.
    const covers = (one: Box, other: Box) => overlapArea(one, other) > 0.1 * other.w * other.h;
    const pairs = [ana, ben, cem].map((guest) => covers(guest, camera) || (guest !== ana && covers(guest, ana)));
    expect(pairs).toEqual([false, false, false]);
  }
});
