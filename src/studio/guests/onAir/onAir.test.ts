/*
 * Runs whole stories about guests against a Studio built by the shared fixture: people arrive, are
 * admitted, lose their line and come back, and the tests read which layers stand in the open
 * scene, which are on Vero and what stage each guest has. Most tests change the fixture's world,
 * announce the change with world.changed, and let fake time pass before they look. The open scene
 * and the picture on Vero are separate state, joined by take, so many tests check both. The
 * connection loop and the rule for the return feed are tested on their own near the end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { patch } from '../../../store';
import { orderedLayerIds } from '../../composition';
import type { RelayRecord } from '../../remote';
import type { StudioState } from '../../runtime';
import { createTestProduction } from '../production.fixture';
import { guestsPart } from '../state';
import { isShownOnceLetIn } from './guestLayers';
import { keepConnected } from './keepConnected';
import { getsReturn } from './returns';

// Fake timers must be in place before a test builds its Studio, so that timers started during
// set-up also obey the test's clock. void keeps the hook from returning a value to the test
// runner.
beforeEach(() => void vi.useFakeTimers());
// Undoes the MediaStream stub of the tests that set one as well as the clock, so that neither
// leaks into the next test.
afterEach(() => void vi.useRealTimers().unstubAllGlobals());

/**
 * Lets pending promises and very short timers run. Ten milliseconds is tiny beside the waits of
 * seconds and minutes tested here, so settling does not use up a guest's time noticeably.
 */
const settle = () => vi.advanceTimersByTimeAsync(10);

/**
 * Fields to spread over a contribution so that it also shares a screen. sharingIn overrides
 * "sharing" and keeps the preview address, so a share can be stopped and started again with the
 * same one.
 */
const SLIDES = {
  sharing: true,
  sharePreview: { whepPreviewUrl: 'https://media.test/slides', authorization: { token: 't' } },
};

/** A Studio with two scenes; the first is open. */
const openStudio = async () => {
  const studio = createTestProduction();
  const { store, guests, vero, relay } = studio;
  // Both scenes start from the composition that Vero holds at this moment, as one shared object.
  // The open helper therefore copies a composition before it changes its remote sources.
  const scene = (id: string) => ({
    id,
    name: id,
    createdAt: 0,
    updatedAt: 0,
    composition: vero.getState().composition,
  });
  store.update((state) => ({ ...state, scenes: [scene('one'), scene('two')], activeScene: 'one' }));
  await settle();
  return {
    ...studio,
    // Switches scenes by hand: the live remote sources are first stored in the scene that is left,
    // then those of the scene that is opened become the live ones. Other kinds of layers are not
    // carried over.
    open: (activeScene: string) => {
      const before = store.getState();
      const scenes = before.scenes.map((one) =>
        one.id === before.activeScene
          ? { ...one, composition: { ...one.composition, remoteSources: before.remoteSources } }
          : one,
      );
      // Reads from the list that has just been updated, so opening the scene that is already open
      // gives back its current layers and not an older copy. An unknown scene gives an empty list.
      const remoteSources = scenes.find(({ id }) => id === activeScene)?.composition.remoteSources ?? [];
      // One update for all three fields, so that nobody who watches the store sees the new scene
      // together with the layers of the old one.
      store.update((state) => ({ ...state, scenes, activeScene, remoteSources }));
    },
    // Plays an arrival and the operator's approval. The first pause lets Studio learn of the guest
    // before the approval names them. An id such as "ada" belongs to the relay "production:ada",
    // the layer "remote:production:ada" and the channel "guest:ada".
    letIn: async (id: string, fields = {}) => {
      studio.arrive(id, fields);
      await settle();
      await guests.actions.setGuestAdmission(`production:${id}`, 'approved');
      await settle();
    },
    // Describes the open scene only, in layer order. A layer without a "visible" field reads as
    // hidden.
    layers: () => store.getState().remoteSources.map(({ name, visible }) => `${name} ${visible ? 'shown' : 'hidden'}`),
    // Counts what is visible in Vero's own composition. This can differ from layers() until the
    // next take, and a guest who also shares a screen counts as two.
    onVero: () => vero.getState().composition.remoteSources.filter(({ visible }) => visible).length,
    stage: (id: string) => relay(id)?.stage,
  };
};

// Other scenes receive a hidden layer, not a missing one. After scene two is taken the stage is
// "preview" and not "hidden": scene one still shows her.
test('a guest appears in the scene where they were admitted, and is hidden in every other scene', async () => {
  const studio = await openStudio();
  await studio.letIn('ada');
  expect(studio.layers()).toEqual(['ada shown']);
  expect(studio.stage('ada')).toBe('preview');
  studio.take();
  await settle();
  expect(studio.stage('ada')).toBe('program');
  studio.open('two');
  expect(studio.layers()).toEqual(['ada hidden']);
  studio.take();
  await settle();
  expect(studio.stage('ada')).toBe('preview');
});

test('a guest who is hidden on Preview stays on air, and is told so, until the next TAKE', async () => {
  const studio = await openStudio();
  await studio.letIn('ada');
  studio.take();
  await settle();
  await studio.guests.actions.toggleRemoteSource('remote:production:ada');
  await settle();
  // The eye has changed the open scene at once, while the stage and the count on Vero still
  // describe the picture that was taken before.
  expect([studio.layers(), studio.stage('ada'), studio.onVero()]).toEqual([['ada hidden'], 'program', 1]);
  studio.take();
  await settle();
  // Here no scene shows her any longer, so the take leads to "hidden", where the first test ended
  // with "preview".
  expect(studio.stage('ada')).toBe('hidden');
});

test('the guest room takes a guest off Vero at once; removed, they leave every scene', async () => {
  const studio = await openStudio();
  await studio.letIn('ada');
  studio.take();
  await settle();
  // Unlike the eye in the test above, this needs no take: the count on Vero falls to 0 directly.
  await studio.guests.actions.setRelayStage('production:ada', 'hidden');
  await settle();
  expect([studio.onVero(), studio.stage('ada')]).toEqual([0, 'hidden']);
  await studio.guests.actions.setRelayStage('production:ada', 'preview');
  expect(studio.layers()).toEqual(['ada shown']);
});

// Arrives without letIn, so nobody approves the guest and the admission stays open.
test('people who wait at the door have no layer', async () => {
  const studio = await openStudio();
  studio.arrive('ada');
  await settle();
  expect(studio.layers()).toEqual([]);
});

test('a refused tally opens a dialog only for what the operator has asked for', async () => {
  const studio = await openStudio();
  await studio.letIn('ada');
  // Makes each call of this name fail with the given text until the entry is cleared. It is set
  // after the guest was let in, so the first call to suffer is the one that the take causes.
  studio.world.failing.set('setContributionTally', 'The service is tired.');
  studio.take();
  await settle();
  // The stage stays at "preview" although the take was made, because the guest could not be told.
  // The failure is kept on the relay, and no dialog opens, since the operator did not ask for this
  // message directly.
  expect(studio.relay('ada')).toMatchObject({ stage: 'preview', tallyError: 'The service is tired.' });
  expect(studio.store.getState().noticeModal).toBeNull();
  await studio.guests.actions.setRelayStage('production:ada', 'hidden');
  expect(studio.store.getState().noticeModal?.text).toBe(
    'ada is off air, but does not know it yet. The service is tired.',
  );
  // The refusal does not hold up the picture: the guest is off Vero and hidden in the open scene
  // although the service has not accepted the message.
  expect([studio.onVero(), studio.layers()]).toEqual([0, ['ada hidden']]);

  // They are told as soon as the service can be reached, and the old failure is no longer shown.
  studio.world.failing.clear();
  // No further action is taken here, so the message that now succeeds must come from Studio's own
  // repeated attempt within these ten seconds.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(studio.relay('ada')).toMatchObject({ stage: 'hidden', tallyState: 'idle' });
  expect(studio.relay('ada')?.tallyError).toBeUndefined();
});

test('a removed guest and her slides are off air at once, and stay off if the service refuses', async () => {
  const studio = await openStudio();
  await studio.letIn('ada');
  // sharingIn is declared further down. That works because this body runs after the whole module
  // has been evaluated.
  await sharingIn(studio).share(true);
  studio.take();
  // Moves to the other scene after the take, so that the guest must disappear from Vero and from a
  // stored scene, not just from the scene that is open.
  studio.open('two');
  await settle();
  expect(studio.onVero()).toBe(2);
  // Keeps the service's answer pending until release is called, so that the state between the
  // request and its refusal can be checked.
  studio.hold('revokeContribution');
  studio.world.failing.set('revokeContribution', 'Not now.');
  // Not awaited yet, since the call cannot finish while it is held. The handler is attached at
  // once, which turns the later rejection into its message instead of an unhandled error.
  const removed = studio.guests.actions.revokeRemoteCameraSlot('production:ada').catch((failure) => failure.message);
  const isMuted = () => studio.store.getState().channels['guest:ada']?.muted;
  // Checked without any pause: picture and sound must be gone in the same step as the call, before
  // the service has answered.
  expect([studio.onVero(), isMuted()]).toEqual([0, true]);
  await studio.release('revokeContribution');
  // The order in the array matters: the removal is awaited first, and the error on the relay is
  // read after that.
  expect([await removed, studio.relay('ada')?.removalError]).toEqual(['Not now.', 'Not now.']);
  studio.open('one');
  // Scene one was stored with both layers shown when scene two was opened. Finding them hidden
  // here proves that the removal also reached the stored scene.
  expect([studio.onVero(), isMuted(), studio.layers()]).toEqual([0, true, ['ada hidden', 'ada - screen hidden']]);
});

// A guest whom nobody has approved by hand may appear by themselves only where the operator sees
// them before viewers do. With one screen, or with Vero following Preview, they come in hidden.
test.each([
  { name: 'Preview on two screens', mode: {}, layers: ['ada shown'] },
  { name: 'the only screen', mode: { studioScreenMode: 'single' as const }, layers: ['ada hidden'] },
  { name: 'Preview while Vero follows it', mode: { veroSync: true }, layers: ['ada hidden'] },
])('a guest with an auto-approve link comes to $name: $layers', async ({ mode, layers }) => {
  const studio = await openStudio();
  studio.arrive('ada', { admissionStatus: 'approved', autoApproved: true, videoMuted: true });
  await settle();
  // The mode is set while the camera is still off, so the outcome depends on the mode at the
  // moment when the camera is turned on.
  patch(studio.store, mode);
  studio.world.contributions = studio.world.contributions.map((one) => ({ ...one, videoMuted: false }));
  studio.world.changed('people');
  await settle();
  expect(studio.layers()).toEqual(layers);
});

// The two waits lie on either side of a limit of about a minute: on air, a camera turned on after
// 50 seconds still brings the guest into the picture, and after 70 seconds it does not. The
// recovery row has isVero false and is treated as on air all the same. Off air, the wait makes no
// difference.
test.each<{ when: string; state: Partial<StudioState>; afterMs: number; layers: string[] }>([
  { when: 'on air', state: { isVero: true }, afterMs: 50_000, layers: ['ada shown'] },
  { when: 'on air', state: { isVero: true }, afterMs: 70_000, layers: ['ada hidden'] },
  {
    when: 'on air with two screens',
    state: { isVero: true, studioScreenMode: 'studio' },
    afterMs: 70_000,
    layers: ['ada hidden'],
  },
  {
    when: 'while a broken broadcast is being restored',
    state: { recoveryBanner: { phase: 'recovering' } as StudioState['recoveryBanner'] },
    afterMs: 70_000,
    layers: ['ada hidden'],
  },
  { when: 'off air', state: {}, afterMs: 70_000, layers: ['ada shown'] },
])('$when, a camera that is turned on after $afterMs ms gives $layers', async ({ state, afterMs, layers }) => {
  const studio = await openStudio();
  // The row's own state is spread last, so it can replace both defaults, as the row with two
  // screens does.
  patch(studio.store, { studioScreenMode: 'single', isVero: false, ...state });
  await studio.letIn('ada', { videoMuted: true });
  await vi.advanceTimersByTimeAsync(afterMs);
  studio.world.contributions = studio.world.contributions.map((one) => ({ ...one, videoMuted: false }));
  studio.world.changed('people');
  await settle();
  expect(studio.layers()).toEqual(layers);
});

test('a guest whom the operator has hidden stays hidden when they turn their camera on', async () => {
  const studio = await openStudio();
  await studio.letIn('ada', { videoMuted: true });
  // The guest came in without a camera and was hidden for that reason. Two presses first show and
  // then hide them, so the final state is the operator's choice and no longer a result of the
  // missing camera. The words in the list merely name what each press leads to.
  for (const _press of ['shown', 'hidden']) await studio.guests.actions.toggleRemoteSource('remote:production:ada');
  studio.world.contributions = studio.world.contributions.map((one) => ({ ...one, videoMuted: false }));
  studio.world.changed('people');
  await settle();
  // The first value proves that the news about the camera has arrived. Without it, a hidden layer
  // could simply mean that nothing had happened yet.
  expect([studio.relay('ada')?.contributorVideoMuted, studio.layers()]).toEqual([false, ['ada hidden']]);
});

test('the first key on the card releases a camera that the host has held back', async () => {
  const studio = await openStudio();
  await studio.letIn('ada');
  const { setRemoteContributionVideoMuted, setRelayStage } = studio.guests.actions;
  await setRemoteContributionVideoMuted('production:ada', true);
  await settle();
  expect(studio.relay('ada')?.isCameraHeld).toBe(true);
  // Asking for a stage with "force" also lifts the hold on the camera. No separate call to unmute
  // the guest is made.
  await setRelayStage('production:ada', 'preview', { force: true });
  await settle();
  expect(studio.relay('ada')?.isCameraHeld).toBe(false);
});

test('the picture that all guests share is not opened anew when the first of them leaves', async () => {
  // The stub only has to be something that can be constructed, and Array is enough. The hook after
  // each test removes it.
  vi.stubGlobal('MediaStream', Array);
  const studio = await openStudio();
  // Both guests get this same picture address, while their own return addresses differ. One shared
  // picture is therefore expected, not one for each guest.
  const picture = { whipUrl: 'https://media.test/picture' };
  for (const id of ['ada', 'ben']) {
    const returnFeed = { whipUrl: `https://media.test/${id}`, picture };
    await studio.letIn(id, { ingest: { authorization: { scheme: 'Bearer', token: id }, returnFeed } });
  }
  // Nothing can be drawn in this test, so every attempt fails.
  const attempts = () => studio.world.log.filter((line) => line.includes("guests' picture could not start")).length;
  // Two guests, but one attempt: the second guest joined the picture that the first had caused.
  expect(attempts()).toBe(1);
  // Drops ada, who came first, and leaves ben. If the picture belonged to the first guest, it
  // would be opened again for ben and the count would rise to 2.
  studio.world.contributions = studio.world.contributions.slice(1);
  studio.world.changed('people');
  await settle();
  expect([studio.relay('ada'), attempts()]).toEqual([undefined, 1]);
});

test('after a reload guests keep their places for as long as the service cannot be asked', async () => {
  const studio = createTestProduction();
  // The production cannot be created, so Studio receives no list of guests in this test.
  studio.world.failing.set('create', 'The service is away.');
  await settle();
  // Imitates the moment after a reload: no production, and a guest list that has not been read. An
  // unread list must not be taken for an empty one, or the place added below would be cleared.
  patch(studio.store, { remoteProduction: null, isGuestListRead: false });
  const ada = { id: 'remote:production:ada', relayId: 'production:ada', name: 'ada', visible: true };
  patch(studio.store, { remoteSources: [ada as StudioState['remoteSources'][number]] });
  // Well beyond the minute or so after which a guest who is known to be gone loses their visible
  // place.
  await vi.advanceTimersByTimeAsync(130_000);
  expect(studio.store.getState().remoteSources).toHaveLength(1);
});

test('a guest who is admitted appears in front of a film that fills the frame, and behind the title', async () => {
  const studio = await openStudio();
  const film = { id: 'film', name: 'film', visible: true, x: 0, y: 0, w: 1920, h: 1080 };
  const title = { id: 'title', name: 'title', visible: true, x: 0, y: 400, w: 400, h: 100 };
  studio.store.update((state) => ({
    ...state,
    mediaSources: [film as (typeof state.mediaSources)[number]],
    textSources: [title as (typeof state.textSources)[number]],
  }));
  await studio.letIn('ada');
  // The order runs from back to front. The film covers the whole 1920 by 1080 frame, so a guest
  // placed behind it would be invisible, and one placed in front of the title could cover it.
  expect(orderedLayerIds(studio.store.getState())).toEqual(['film', 'remote:production:ada', 'title']);
});

test('a Studio that does not lead the production tells guests nothing', async () => {
  const studio = await openStudio();
  studio.world.isLeading = false;
  await studio.letIn('ada');
  studio.take();
  await settle();
  // The take works in this Studio, so the guest is on Vero, but no call to tell them has been
  // made.
  expect([studio.onVero(), studio.countOf('setContributionTally')]).toEqual([1, 0]);
  studio.world.isLeading = true;
  studio.world.changed('room');
  await settle();
  // No second take was needed: once Studio leads, the news about the room is enough to make it
  // tell the guest what is already on Vero.
  expect(studio.stage('ada')).toBe('program');
});

test('a guest who joined by an auto-approve link is greeted once, however often their network fails', async () => {
  const studio = await openStudio();
  studio.arrive('ada', { admissionStatus: 'approved', autoApproved: true });
  await settle();
  studio.take();
  await settle();
  const arrivals = () => studio.world.log.filter((line) => line.includes('auto-approve')).length;
  const setStatus = async (status: 'vero' | 'disconnected') => {
    studio.world.contributions = studio.world.contributions.map((one) => ({ ...one, status }));
    studio.world.changed('people');
    await settle();
  };
  await setStatus('disconnected');
  // Thirty seconds is within the time for which a lost guest keeps their place, so the return
  // counts as the same visit and the log still holds one arrival.
  await vi.advanceTimersByTimeAsync(30_000);
  await setStatus('vero');
  expect([arrivals(), studio.layers(), studio.onVero()]).toEqual([1, ['ada shown'], 1]);

  await setStatus('disconnected');
  const looks = () => studio.store.getState().absentGuests.map(({ name }) => name);
  // During the failure the guest is listed as absent, yet keeps both the layer and the place on
  // Vero.
  expect([studio.layers(), studio.onVero(), looks()]).toEqual([['ada shown'], 1, ['ada']]);
  await vi.advanceTimersByTimeAsync(130_000);
  // After 130 seconds the layer still exists but is hidden, Vero is empty, and the guest is no
  // longer kept as absent.
  expect([studio.layers(), studio.onVero(), looks()]).toEqual([['ada hidden'], 0, []]);
});

test("in another show, Studio's own guests stay, and newcomers are neither announced nor sent there", async () => {
  const studio = await openStudio();
  const { store, guests, arrive, layers } = studio;
  await studio.letIn('ada');
  const work = (phase: 'vero' | 'idle') =>
    store.update((state) => ({
      ...state,
      contributorSession: { ...state.contributorSession, phase, contributionId: 'mine' },
    }));
  work('vero');
  arrive('ben');
  arrive('cy', { admissionStatus: 'approved', autoApproved: true });
  await settle();
  // The layers are sorted because their order does not matter here. ben waits at the door without
  // being announced, and cy, approved by the link, has a place but is not shown.
  expect([layers().sort(), guests.waitingRoom.getState().guest]).toEqual([['ada shown', 'cy hidden'], null]);
  work('idle');
  // Read straight after the change of phase: ben has been waiting all along and is announced
  // without arriving again.
  expect(guests.waitingRoom.getState().guest?.name).toBe('ben');
});

test('a Studio that joins a show of its own account receives none of the guests there', async () => {
  vi.stubGlobal('MediaStream', Array);
  const studio = await openStudio();
  const credentials = { authorization: { scheme: 'Bearer', token: 't' } };
  const join = (productionId: string) =>
    studio.store.update((state) => ({
      ...state,
      contributorSession: { ...state.contributorSession, phase: 'vero', production: { id: productionId } as never },
    }));
  // "p1" is the production that this Studio itself runs, so its own guests are the people in the
  // show it has joined. Receiving them here as well is what must not happen.
  join('p1');
  await studio.letIn('laptop', credentials);
  expect(studio.relay('laptop')?.subscribeStatus).toBe('idle');
  // Studio's own guests stay while it is in another show.
  join('another');
  await settle();
  expect(studio.relay('laptop')?.subscribeStatus).not.toBe('idle');
});

// Each guest's time starts at their own loss. ada leaves at 0 and ben at about 50 seconds. At 65
// seconds ada is hidden and ben, gone for 15, is still shown. At 115 seconds ben has been away for
// 65 and is hidden too.
test('each guest whose connection is lost keeps their place for a minute of their own', async () => {
  const studio = await openStudio();
  for (const id of ['ada', 'ben']) await studio.letIn(id);
  const lose = async (id: string) => {
    studio.world.contributions = studio.world.contributions.filter((one) => one.id !== id);
    studio.world.changed('people');
    await settle();
  };
  await lose('ada');
  await vi.advanceTimersByTimeAsync(50_000);
  await lose('ben');
  await vi.advanceTimersByTimeAsync(15_000);
  expect(studio.layers()).toEqual(['ada hidden', 'ben shown']);
  await vi.advanceTimersByTimeAsync(50_000);
  expect(studio.layers()).toEqual(['ada hidden', 'ben hidden']);
});

test('a guest who comes back after minutes stands where she stood; after the show her place is gone', async () => {
  const studio = await openStudio();
  const { world, guests, layers } = studio;
  // The default of two minutes is long enough for the place to be given up on screen. A short
  // value imitates a line that fails again almost at once.
  const leave = async (ms = 120_000) => {
    world.contributions = [];
    world.changed('people');
    await vi.advanceTimersByTimeAsync(ms);
  };
  await studio.letIn('ada');
  studio.open('two');
  await leave();
  // Her line fails once more before she is let in.
  studio.arrive('ada');
  await settle();
  await leave(10);
  // The service asks about her again, and she is the same guest.
  await studio.letIn('ada');
  // A newcomer would be shown in the open scene, which is "two". She is not new, so she returns to
  // scene one, where she stood, and stays hidden here.
  expect(layers()).toEqual(['ada hidden']);
  studio.open('one');
  expect(layers()).toEqual(['ada shown']);

  // Being taken out by the operator must also outlast an absence: she comes back hidden, although
  // scene one showed her before.
  await guests.actions.setRelayStage('production:ada', 'hidden');
  await leave();
  await studio.letIn('ada');
  expect(layers()).toEqual(['ada hidden']);
  await leave();
  // Ending the production removes the remembered place altogether, where an absence merely hides
  // it.
  await guests.actions.endRemoteProduction();
  expect(layers()).toEqual([]);
});

test.each([
  { how: 'by an auto-approve link', fields: { admissionStatus: 'approved', autoApproved: true }, mode: {} },
  {
    how: 'in a closed session on one screen',
    fields: {},
    mode: { studioScreenMode: 'single', channels: { Master: { gain: 75, muted: true } } },
  },
] as const)('a guest whose line was away for minutes comes back $how, and stands where she stood', async (given) => {
  const studio = await openStudio();
  const { world, guests, store, layers } = studio;
  const come = async () => {
    studio.arrive('ada', given.fields);
    await settle();
    // Only the closed session needs the operator's approval. The guest with the link is approved
    // on arrival.
    if (studio.relay('ada')?.admissionStatus === 'pending')
      await guests.actions.setGuestAdmission('production:ada', 'approved');
    await settle();
  };
  await come();
  // Set after the first visit, so that she gets her place under ordinary conditions and just the
  // return has to cope with being on air, one screen or a muted Master.
  store.update((state) => ({ ...state, isVero: true, ...given.mode }));
  studio.open('two');
  world.contributions = [];
  world.changed('people');
  await vi.advanceTimersByTimeAsync(120_000);
  await come();
  expect(layers()).toEqual(['ada hidden']);
  studio.open('one');
  expect(layers()).toEqual(['ada shown']);
});

test('the question about a guest who comes back knows whether the open scene will show her', async () => {
  const studio = await openStudio();
  const { guests, world, store } = studio;
  const comeBack = async () => {
    world.contributions = [];
    world.changed('people');
    await vi.advanceTimersByTimeAsync(120_000);
    studio.arrive('ada');
    await settle();
  };
  // Asks for the forecast that goes with the question at the door. Each check below compares it
  // with what the approval then really does.
  const told = () => isShownOnceLetIn(store.getState(), 'production:ada');
  const letIn = async () => {
    await guests.actions.setGuestAdmission('production:ada', 'approved');
    await settle();
    return studio.layers();
  };
  await studio.letIn('ada');
  studio.open('two');
  await comeBack();
  // The forecast is evaluated before letIn runs, because array elements are evaluated in order.
  // Swapped, it would be asked about a guest who is already admitted.
  expect([told(), await letIn()]).toEqual([false, ['ada hidden']]);
  studio.open('one');
  await comeBack();
  expect([told(), await letIn()]).toEqual([true, ['ada shown']]);
  const pressEye = () => guests.actions.toggleRemoteSource('remote:production:ada');
  await pressEye();
  await comeBack();
  expect([told(), await letIn()]).toEqual([false, ['ada hidden']]);
  // Shows her again first, so that the last case tests removal by the stage key and not what is
  // left of the eye's earlier press.
  await pressEye();
  await guests.actions.setRelayStage('production:ada', 'hidden');
  await comeBack();
  expect([told(), await letIn()]).toEqual([false, ['ada hidden']]);
});

test('after the rehearsal Studio is closed: in the evening a guest and her slides stand where they stood, the next week nobody does', async () => {
  const rehearsal = await openStudio();
  await rehearsal.letIn('ada');
  rehearsal.world.contributions = rehearsal.world.contributions.map((one) => ({ ...one, ...SLIDES }));
  rehearsal.world.changed('people');
  await settle();
  // Moves every layer to x = 7, a mark by which a remembered place can be told from a newly made
  // one.
  rehearsal.store.update((state) => ({
    ...state,
    remoteSources: state.remoteSources.map((one) => ({ ...one, x: 7 })),
  }));
  rehearsal.world.contributions = [];
  rehearsal.world.changed('people');
  await vi.advanceTimersByTimeAsync(120_000);
  // The scenes and layers are handed to the next Studio directly. Everything else must pass
  // through restore, as it would when Studio is opened again.
  const { scenes, activeScene, remoteSources, ...others } = rehearsal.store.getState();

  /** Studio opens the production "p1". */
  const openAfter = async (hours: number, rehearsedIn = 'p1') => {
    // Moves the clock without running the timers in between. The hours add up from call to call:
    // 4, then 1 more, then 7 days more.
    vi.setSystemTime(Date.now() + hours * 3_600_000);
    // The trip through JSON leaves only what could really be saved. The replacement includes the
    // quotation marks, so it changes whole strings equal to "p1" and makes the notes belong to
    // another production.
    const notes = guestsPart.restore?.(JSON.parse(JSON.stringify(others).replaceAll('"p1"', `"${rehearsedIn}"`)));
    const show = createTestProduction({}, { scenes, activeScene, remoteSources, ...notes });
    await vi.advanceTimersByTimeAsync(120_000);
    return { ...show, places: () => show.store.getState().remoteSources.map(({ x, visible }) => [x, visible]) };
  };
  const evening = await openAfter(4);
  // Two places, camera and slides, both kept at x = 7 and hidden while nobody is there.
  expect(evening.places()).toEqual([
    [7, false],
    [7, false],
  ]);
  evening.arrive('ada', SLIDES);
  await vi.advanceTimersByTimeAsync(5000);
  await evening.guests.actions.setGuestAdmission('production:ada', 'approved');
  expect(evening.places()).toEqual([
    [7, true],
    [7, true],
  ]);
  // Studio was closed on air, which has ended that production.
  expect((await openAfter(1, 'p0')).places()).toEqual([]);
  expect((await openAfter(7 * 24)).places()).toEqual([]);
});

// The time counts from the latest visit. After 24 hours she visits again. 20 hours later she is
// still known, although 44 have passed since her first visit. Another 20 make it 40 since the
// latest, which is more than 36, and she is forgotten.
test('a guest has her places until she has been away for 36 hours, however early she first came', async () => {
  const studio = await openStudio();
  const visit = async () => {
    await studio.letIn('ada');
    studio.world.contributions = [];
    studio.world.changed('people');
    await settle();
  };
  const isKnownAfter = (hours: number) => {
    vi.setSystemTime(Date.now() + hours * 3_600_000);
    return 'production:ada' in (guestsPart.restore?.({ ...studio.store.getState() }).metGuests ?? {});
  };
  await visit();
  expect(isKnownAfter(24)).toBe(true);
  await visit();
  expect([isKnownAfter(20), isKnownAfter(20)]).toEqual([true, false]);
});

test('a guest who says goodbye and leaves just before the end has no place in the next show', async () => {
  const studio = await openStudio();
  await studio.letIn('ada');
  studio.world.contributions = [];
  studio.world.changed('people');
  // Twenty seconds is short enough that she still holds her place as an absent guest when the show
  // ends. That pending place must not survive the end.
  await vi.advanceTimersByTimeAsync(20_000);
  await studio.guests.endWithBroadcast();
  await vi.advanceTimersByTimeAsync(120_000);
  expect(studio.layers()).toEqual([]);
});

/**
 * Helpers tied to one Studio. share changes all contributions at once and can let time pass
 * afterwards. slides gives position and visibility of ada's screen layer, or an empty list if that
 * layer does not exist.
 */
const sharingIn = ({ world, store }: Awaited<ReturnType<typeof openStudio>>) => ({
  share: async (sharing: boolean, ms = 10) => {
    world.contributions = world.contributions.map((one) => ({ ...one, ...SLIDES, sharing }));
    world.changed('people');
    await vi.advanceTimersByTimeAsync(ms);
  },
  slides: () =>
    store.getState().remoteSources.flatMap(({ name, x, visible }) => (name === 'ada - screen' ? [[x, visible]] : [])),
});

test('the slides that a guest shares stand where they stood when they are shared again, until the show ends', async () => {
  const studio = await openStudio();
  const { world, store, guests } = studio;
  const { share, slides } = sharingIn(studio);
  await studio.letIn('ada');
  await share(true);
  store.update((state) => ({ ...state, remoteSources: state.remoteSources.map((one) => ({ ...one, x: 7 })) }));
  await share(false, 120_000);
  // A share that has stopped leaves its layer behind, hidden, with the position the operator gave
  // it.
  expect(slides()).toEqual([[7, false]]);

  // She has lost her line, and shares while she waits to be let in again.
  world.contributions = [];
  world.changed('people');
  await vi.advanceTimersByTimeAsync(120_000);
  studio.arrive('ada');
  await share(true);
  // Sharing while she waits at the door does not show the slides. They appear, in the old
  // position, with the approval below.
  expect(slides()).toEqual([[7, false]]);
  await guests.actions.setGuestAdmission('production:ada', 'approved');
  await settle();
  expect(slides()).toEqual([[7, true]]);

  await share(false, 120_000);
  await guests.actions.endRemoteProduction();
  expect(slides()).toEqual([]);
});

test('on one screen, slides that are shared again reach viewers only together with their guest, or when their scene is opened', async () => {
  const studio = await openStudio();
  const { world, store, guests } = studio;
  const { share, slides } = sharingIn(studio);
  const isSeen = () => slides()[0]?.[1];
  // Changes the guest's camera layer alone, so the slides can be left standing by themselves in
  // the picture.
  const show = (isGuestShown: boolean) =>
    store.update((state) => ({
      ...state,
      remoteSources: state.remoteSources.map((one) => (one.name === 'ada' ? { ...one, visible: isGuestShown } : one)),
    }));
  store.update((state) => ({ ...state, isVero: true, studioScreenMode: 'single' }));
  await studio.letIn('ada');
  await share(true);
  await share(false, 120_000);
  await share(true);
  expect(isSeen()).toBe(true);

  // Her slides stood alone in the picture. Now she may share anything.
  show(false);
  await share(false, 120_000);
  await share(true);
  // With one screen on air, viewers would see the new share at once. Since the guest herself is
  // not shown, it stays hidden until the operator acts.
  expect(isSeen()).toBe(false);
  // The helper stores and reloads the slides' layer as it stands, still hidden. That it is shown
  // afterwards is the work of the code under test, which takes opening the scene as the operator's
  // consent.
  studio.open('two');
  studio.open('one');
  expect(isSeen()).toBe(true);

  // She has lost her line, and comes back with her slides.
  show(true);
  // Keeps her contribution together with its share, so that she can come back already sharing, but
  // waiting for approval.
  const here = world.contributions;
  world.contributions = [];
  world.changed('people');
  await vi.advanceTimersByTimeAsync(120_000);
  expect(isSeen()).toBe(false);
  world.contributions = here.map((one) => ({ ...one, admissionStatus: 'pending' }));
  world.changed('people');
  await settle();
  expect(isSeen()).toBe(false);
  await guests.actions.setGuestAdmission('production:ada', 'approved');
  await settle();
  expect([studio.layers(), isSeen()]).toEqual([['ada shown', 'ada - screen shown'], true]);
});

test('taken out of the picture, a guest is in no scene until the same key or the eye brings her back to all', async () => {
  const studio = await openStudio();
  const { setRelayStage, toggleRemoteSource } = studio.guests.actions;
  await studio.letIn('ada');
  studio.open('two');
  // Shows her in scene two as well. Both scenes then show her, which is the state that each round
  // of the loop below starts from and must return to.
  await toggleRemoteSource('remote:production:ada');
  studio.take();
  await settle();
  // Opens both scenes in turn and leaves "two" open. The key pressed next must therefore also
  // bring her back to scene one, which is not open at that moment.
  const everywhere = () =>
    ['one', 'two'].map((scene) => {
      studio.open(scene);
      return studio.layers().join();
    });
  const bringBack = [
    () => setRelayStage('production:ada', 'preview'),
    () => toggleRemoteSource('remote:production:ada'),
  ];
  for (const press of bringBack) {
    await setRelayStage('production:ada', 'hidden');
    await settle();
    expect([studio.onVero(), everywhere()]).toEqual([0, ['ada hidden', 'ada hidden']]);
    await press();
    await settle();
    expect(everywhere()).toEqual(['ada shown', 'ada shown']);
  }
});

const MUTED = { gain: 75, muted: true };
/**
 * Not muted, but with a gain of 2, so low that the session is expected to count as closed, just as
 * with the muted Master.
 */
const FADED_OUT = { gain: 2, muted: false };
// Two outcomes are decided separately. The guest's sound goes to "backstage" if they were approved
// at another Studio or if Master is muted or faded out. The picture is hidden only if one of these
// is true and there is also just one screen.
test.each([
  { who: 'approved here', layers: ['ada shown'], group: undefined },
  { who: 'approved at another Studio', layers: ['ada shown'], group: 'backstage' },
  { who: 'approved here', screens: 'single', layers: ['ada shown'], group: undefined },
  { who: 'approved at another Studio', screens: 'single', layers: ['ada hidden'], group: 'backstage' },
  { who: 'approved here', Master: MUTED, layers: ['ada shown'], group: 'backstage' },
  { who: 'approved here', screens: 'single', Master: MUTED, layers: ['ada hidden'], group: 'backstage' },
  { who: 'approved here', screens: 'single', Master: FADED_OUT, layers: ['ada hidden'], group: 'backstage' },
] as const)('$who, screens: $screens, Vero: $Master: $layers', async ({ who, layers, group, ...given }) => {
  const studio = await openStudio();
  if (given.screens) patch(studio.store, { studioScreenMode: given.screens });
  if (given.Master) patch(studio.store, { channels: { Master: given.Master } });
  if (who === 'approved here') await studio.letIn('ada');
  else {
    studio.arrive('ada');
    await settle();
    // The approval appears in the service's data without a call from this Studio, which had
    // already seen the guest as waiting. That is how it looks when somebody else lets them in.
    studio.world.contributions = studio.world.contributions.map((one) => ({ ...one, admissionStatus: 'approved' }));
    studio.world.changed('people');
    await settle();
  }
  expect([studio.layers(), studio.groups.get('guest:ada')]).toEqual([layers, group]);
});

test('the eye hides and shows a guest whose line has just failed; after that it says where they are', async () => {
  const studio = await openStudio();
  await studio.letIn('ada');
  studio.world.contributions = studio.world.contributions.map((one) => ({ ...one, status: 'disconnected' }));
  studio.world.changed('people');
  await settle();
  const press = async () => {
    await studio.guests.actions.toggleRemoteSource('remote:production:ada');
    return studio.layers();
  };
  // Within the first minute the eye works as if the guest were here, in both directions.
  expect([await press(), await press()]).toEqual([['ada hidden'], ['ada shown']]);
  await vi.advanceTimersByTimeAsync(70_000);
  // The place has been given up by now. Pressing the eye shows no empty tile but opens a notice
  // instead.
  expect([await press(), studio.store.getState().noticeModal?.title]).toEqual([['ada hidden'], 'ada is not here']);
});

test('a guest who has left can be deleted, and their link does not let them back in', async () => {
  const studio = await openStudio();
  await studio.letIn('ada');
  await studio.letIn('ben');
  studio.take();
  // Covers two ways of being gone: ada is still listed, as disconnected, while ben is missing from
  // the list altogether.
  studio.world.contributions = [{ ...studio.world.contributions[0], id: 'ada', status: 'disconnected' }];
  studio.world.changed('people');
  await settle();
  for (const id of ['ada', 'ben']) await studio.guests.actions.revokeRemoteCameraSlot(`production:${id}`);
  // The service was asked twice, once for each, so deleting a guest who has left does more than
  // tidy up the layers here.
  expect([studio.layers(), studio.onVero(), studio.countOf('revokeContribution')]).toEqual([[], 0, 2]);
});

test("an encoder's place can be deleted before the service has answered about its input", async () => {
  const studio = await openStudio();
  // No relay with this id has been announced, so the layer is all that exists. Deleting it must
  // work without one, and must not ask the service to revoke anything.
  const layer = { id: 'remote:rtmp-input', relayId: 'rtmp-input', name: 'OBS', x: 0, y: 0, w: 9, h: 9 };
  studio.store.update((state) => ({ ...state, remoteSources: [layer] }));
  await studio.guests.actions.revokeRemoteCameraSlot('rtmp-input');
  expect([studio.layers(), studio.countOf('revokeContribution')]).toEqual([[], 0]);
});

test('after a long failure of the network, nobody waits for the end of a pause', async () => {
  const { store } = await openStudio();
  const setOnline = (online: boolean) =>
    store.update((state) => ({ ...state, networkHealth: { ...state.networkHealth, online } }));
  const ending = new AbortController();
  let lastTry = 0;
  setOnline(false);
  keepConnected({
    store,
    ended: ending.signal,
    connect: async () => {
      lastTry = Date.now();
      throw new Error('offline');
    },
    onFailure: () => {},
  });
  await vi.advanceTimersByTimeAsync(5 * 60_000);
  // Goes on until a pause has already lasted ten seconds, so that the network returns in the
  // middle of it. The clock is fake, so Date.now() moves just by what is advanced here.
  while (Date.now() - lastTry < 10_000) await vi.advanceTimersByTimeAsync(1000);
  setOnline(true);
  await settle();
  // Only about ten milliseconds have passed since the network returned, so this attempt was
  // started by its return and not by the end of the pause.
  expect(Date.now() - lastTry).toBeLessThan(100);
  ending.abort();
});

test('a lost connection is made again after a few seconds, also if the server hangs', async () => {
  const ending = new AbortController();
  const triedAt: number[] = [];
  const startedAt = Date.now();
  keepConnected({
    ended: ending.signal,
    connect: async () => {
      triedAt.push(Math.round((Date.now() - startedAt) / 1000));
      // The seventh attempt, at 26 seconds, neither succeeds nor fails. Without a time limit
      // inside keepConnected, the loop would wait for it forever.
      if (triedAt.length === 7) return new Promise(() => {});
      throw new Error('refused');
    },
    onFailure: () => {},
  });
  await vi.advanceTimersByTimeAsync(180_000);
  ending.abort();
  // The pauses grow from 2 to 4 and then stay at 5 seconds. The attempt that hangs at 26 is
  // followed by one at 56, which is refused, and the usual 5 seconds lead to 61.
  expect(triedAt.slice(0, 9)).toEqual([0, 2, 6, 11, 16, 21, 26, 56, 61]);
});

// The base record below fulfils all conditions, and each row after the first breaks a single one.
// Its stage is "hidden", so the show is returned to an admitted guest who is not on air too.
test.each([
  { name: 'somebody admitted', fields: {}, gets: true },
  { name: 'somebody at the door', fields: { admissionStatus: 'pending' }, gets: false },
  { name: 'somebody who has left', fields: { departed: true }, gets: false },
  { name: 'an address without credentials', fields: { authorization: null }, gets: false },
])('the show is returned to $name: $gets', ({ fields, gets }) => {
  const guest = {
    id: 'r',
    contributionId: 'c',
    sourceType: 'mobile-device',
    admissionStatus: 'approved',
    status: 'receiving',
    returnFeed: { whipUrl: 'https://a.test' },
    authorization: { token: 't' },
    name: 'Ada',
    stage: 'hidden',
    ...fields,
  } as RelayRecord;
  expect(getsReturn(guest)).toBe(gets);
});
