/*
 * Checks when clips start, stop, hide and come back across TAKEs, scene changes, recordings and
 * shows. `openStudio` joins real stores, scenes and clip logic with players that merely note their
 * position and their starts. It returns the operator's moves, such as `take` and `goVero`, and
 * lists of what is visible and what plays. A test makes these moves in order and compares the
 * lists. The clock is faked: timers run when a helper advances it, and a clip is over when a test
 * calls `end`.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { patch } from '../store';
import {
  type MediaSource,
  normalizeMediaMetadata,
  normalizeMediaPlaybackSettings,
  restoreCameraSources,
} from './composition';
import { createClipChannels } from './media/clips/clipChannels';
import { withNewClip } from './media/clips/clipRecords';
import type { TakenOver } from './media/clips/clipsOnAir';
import { isReplayTime, mediaVisibilityMode, withNextMode, withSoundOnly } from './media/clips/clipUses';
import { filmsBackWithShow } from './media/clips/eyes';
import { createFileChange } from './media/clips/otherFile';
import { createRunningClips } from './media/clips/runningClips';
import type { ClipPlayer, createClipPlayer } from './media/player/clipPlayer';
import { createTakes } from './program/takes';
import { createNotices, type StudioState } from './runtime';
import { changeLayer, restoreScenes, serializeCanvas, withActiveSceneSaved } from './scenes';
import { canvasWith } from './scenes/canvas.fixture';
import { isSilent, type SoundInput } from './sound';
import { createChannelBook } from './sound/channelBook';
import { createSoundInputs } from './sound/graph/soundInputs';
import { createSystems, withSystem } from './systems';

/** Clips with real scenes, TAKEs and shows. This test is not in an area, because it uses the insides of several. */

beforeEach(() => {
  vi.useFakeTimers();
  // This `window` has nothing but an address. Code under test that reads another property of it
  // gets undefined.
  vi.stubGlobal('window', { location: { href: 'http://studio.localhost/' } });
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

type Mode = StudioState['studioScreenMode'];
const MODES = ['studio', 'single'] as const;

/**
 * The length is the one thing that varies: clips here last 60 seconds, and a file that replaces
 * one lasts 30.
 */
const metadataOf = (durationSec: number) =>
  normalizeMediaMetadata({ durationSec, width: 16, height: 9, hasVideo: true, hasAudio: true });
/**
 * The id is also the name and the file path, so the lists can name a clip by one word. The
 * settings are normalised, so whatever a test leaves out gets its default.
 */
const clip = (id: string, settings: object = {}, kind: MediaSource['kind'] = 'video'): MediaSource => ({
  id,
  name: id,
  kind,
  filePath: `/${id}`,
  visible: true,
  enabled: true,
  x: 0,
  y: 0,
  w: 960,
  h: 540,
  settings: normalizeMediaPlaybackSettings(settings),
  metadata: metadataOf(60),
});
const film = (settings: object = {}) => clip('film', settings);
const loop = clip('loop', { loop: true });
const jingle = clip('jingle', {}, 'audio');
/**
 * Keeps playing when its scene is left, unlike the jingle, which has default settings.
 */
const song = clip('song', { onInactive: 'keep' }, 'audio');

/** A Studio with one scene, whose players only note when they start. */
const openStudio = (mode: Mode, mediaSources: MediaSource[], fields: Partial<StudioState> = {}, taken?: TakenOver) => {
  const canvas = canvasWith({ studioScreenMode: mode, mediaSources, ...fields });
  const { store, actions } = canvas;
  // A test that brings saved scenes keeps exactly those; the others get one scene, 'First'.
  if (!fields.scenes) actions.createScene('First');
  const takes = createTakes({ store, isSeen: () => false, trace: () => {}, addLog: () => {} });
  const players = new Map<string, { given: Parameters<typeof createClipPlayer>[0]; file: string }>();
  const started: string[] = [];
  // Counts each player ever made, while `players` holds just the present ones. A player that is
  // opened twice therefore shows up here.
  let openings = 0;
  // Resolves at once, so no start has to wait for a picture on Program.
  const program = { ...takes, untilShown: async () => {} };
  const clips = createRunningClips({
    store,
    program,
    feeds: {
      setResting: () => {},
      // A stage arranges itself when a picture comes or goes.
      setTrack: () => store.update((state) => ({ ...state, mediaSources: [...state.mediaSources] })),
    },
    mixer: {
      channels: createChannelBook(store),
      inputs: { set: () => {} },
      reconcile: () => {},
    } as unknown as Parameters<typeof createRunningClips>[0]['mixer'],
    changeHistory: canvas.changeHistory,
    notices: createNotices(store),
    addLog: () => {},
    isUnchanged: async () => true,
    takenOver: taken,
    createPlayer: (given) => {
      // The position moves when `start` or `pause` is given a time, never by itself. A clip that
      // plays for a whole test still stands where it was started.
      let positionSec = 0;
      // After decoding, the file's name is the last segment but one of the address, so the path
      // '/film' gives 'film'.
      const file = decodeURIComponent(given.address).split('/').at(-2) ?? '';
      players.set(given.id, { given, file });
      openings += 1;
      // The track arrives before `createPlayer` has returned, and `setTrack` above can update the
      // store right then. The code under test must bear that without opening a second player.
      given.onTrack({} as MediaStreamTrack);
      return {
        positionSec: () => positionSec,
        // Without a time it goes on from where the player stands. Each start is logged by file and
        // position, such as 'film from 12'.
        start: (atSec = positionSec) => {
          positionSec = atSec;
          started.push(`${file} from ${atSec}`);
        },
        pause: (atSec = positionSec) => {
          positionSec = atSec;
        },
        setCue: () => {},
        setPace: () => {},
        setSeen: () => {},
        // A player for another file has already taken its place.
        close: () => players.get(given.id)?.given === given && players.delete(given.id),
      } as unknown as ClipPlayer;
    },
  });
  const files = createFileChange({ store, program, changeHistory: canvas.changeHistory });
  const isPlaying = (id: string) => clips.transports.getState()[id]?.playing === true;
  // Three seconds of faked time. The async form also lets promises run between the timers.
  const settle = () => vi.advanceTimersByTimeAsync(3000);
  const take = async () => {
    takes.actions.takeProgram();
    await settle();
  };
  return {
    ...canvas,
    ...clips,
    ...createSystems({ store, program: takes, addLog: () => {} }).actions,
    onAir: takes.onAir,
    take,
    settle,
    /** Shows a scene to viewers. */
    show: async (id: string) => {
      // On two screens this changes Preview alone, and viewers see the scene after the take.
      actions.setActiveScene(id);
      await take();
    },
    /** Viewers see another scene, and then the first one again. */
    leaveAndReturn: async () => {
      // Each call adds one more scene, whose visible clip 'other' starts and appears in
      // `started()`. It returns to the first scene in the list, so the scene under test must be
      // that one.
      actions.createScene('Second');
      patch(store, { mediaSources: [clip('other')] });
      await take();
      actions.setActiveScene(store.getState().scenes[0]?.id ?? '');
      await take();
    },
    // Goes through the same stages as a real start: starting, on air, and then the first
    // destination that receives the show. Setting all fields in one patch would skip the stage in
    // which viewers wait.
    goVero: async () => {
      patch(store, { isStartingVero: true });
      await settle();
      patch(store, { isStartingVero: false, isVero: true });
      // Lets what is already due run, so the clips see the show on air before a destination
      // receives it.
      await vi.advanceTimersByTimeAsync(0);
      patch(store, { receivedDestinationIds: ['a'] });
      await settle();
    },
    // Reports the end as a player does. If the clip has no player, nothing happens.
    end: (id: string) => players.get(id)?.given.onEnded(),
    /** Adds a film as the dialog does. */
    add: (name: string, settings: object = {}) => {
      const file = { filePath: `/${name}`, kind: 'video', metadata: metadataOf(60) } as const;
      const { composition } = takes.onAir.getState();
      store.update((state) => withNewClip(state, name, { ...file, name, settings }, composition));
    },
    // The next mode depends on the moment: a press while the film plays leaves its sound, and a
    // press while it stands switches it off.
    pressEye: (id: string) =>
      store.update((state) =>
        changeLayer(state, 'mediaSources', id, (one) => withNextMode(one, isPlaying(id), isReplayTime(state))),
      ),
    // Acts on the scene in front, and does nothing for an id that is not there.
    replace: (id: string, filePath: string) => {
      const source = store.getState().mediaSources.find((one) => one.id === id);
      if (source) files.replace(source, { filePath, metadata: metadataOf(30) }, () => {});
    },
    relink: files.relink,
    /** The files that have started since the last call. */
    started: () => started.splice(0),
    // Gives names of files, not ids, so a clip that got another file is listed under the new one.
    // The order is that in which the players were made.
    playing: () => [...players.values()].flatMap(({ given, file }) => (isPlaying(given.id) ? file : [])),
    openings: () => openings,
    onPreview: () => store.getState().mediaSources.flatMap(({ id, visible }) => (visible ? id : [])),
    // Reads the composition on air, while `onPreview` reads the canvas. On two screens they differ
    // until the next TAKE. Both give ids and ignore whether a clip plays.
    onVero: () => takes.onAir.getState().composition.mediaSources.flatMap(({ id, visible }) => (visible ? id : [])),
    sceneIds: () => store.getState().scenes.map(({ id }) => id),
  };
};

test('a film that both productions have gets a channel in each', () => {
  const { store } = canvasWith({});
  const mixer = { channels: createChannelBook(store), inputs: createSoundInputs(), holdMix: () => null };
  const channels = createClipChannels({ mixer: { ...mixer, reconcile: () => {} }, addLog: () => {} });
  const input = { id: 'film', plugInto: () => ({}), isProducing: () => true, stop: () => {} } as unknown as SoundInput;
  // The same clip is kept in each production in turn. The third round returns to the first one,
  // where the channel must still be found.
  for (const system of ['studio', 'varbinar', 'studio'] as const) {
    store.update((state) => withSystem(state, system));
    channels.keep([{ id: 'film', name: 'Film', input }]);
    expect(store.getState().channels['media:film']).toMatchObject({ label: 'Film' });
  }
});

test.each(MODES)('%s: "Sound only" holds whenever the film plays, and does not start one that is off', async (mode) => {
  const studio = openStudio(mode, [film({ onEnd: 'hide' }), { ...clip('later', { onEnd: 'hide' }), visible: false }]);
  // In these modes, 'on' is seen, 'playing' is only heard while the film plays, and 'off' is
  // neither.
  const onVero = () => studio.onAir.getState().composition.mediaSources.map(mediaVisibilityMode);
  await studio.take();
  // Both get the setting, but 'later' is off at this point. It must stay 'off' through the TAKE
  // and GO VERO until somebody presses Play.
  for (const id of ['film', 'later'])
    studio.store.update((state) => changeLayer(state, 'mediaSources', id, (one) => withSoundOnly(one, true)));
  await studio.take();
  await studio.goVero();
  expect([studio.playing(), onVero()]).toEqual([['film'], ['playing', 'off']]);
  studio.send('later', { type: 'play' });
  // The second round proves that the setting outlives an end: after hiding itself, each film
  // returns as 'playing' and not as 'on'.
  for (const _again of [1, 2]) {
    expect([studio.playing(), onVero()]).toEqual([
      ['film', 'later'],
      ['playing', 'playing'],
    ]);
    for (const id of ['film', 'later']) studio.end(id);
    expect(onVero()).toEqual(['off', 'off']);
    for (const id of ['film', 'later']) studio.send(id, { type: 'play' });
  }
});

test('on two screens, viewers only hear a film that was set to "Sound only" on Preview before its Play', async () => {
  const studio = openStudio('studio', [{ ...film({ onEnd: 'hide' }), visible: false }]);
  await studio.take();
  await studio.goVero();
  // Changes Preview and is not followed by a TAKE. Play must carry the setting to Vero, or viewers
  // would suddenly see the picture.
  studio.store.update((state) => changeLayer(state, 'mediaSources', 'film', (one) => withSoundOnly(one, true)));
  studio.send('film', { type: 'play' });
  expect(studio.playing()).toEqual(['film']);
  expect(studio.onAir.getState().composition.mediaSources.map(mediaVisibilityMode)).toEqual(['playing']);
});

test.each([
  ['is only heard when it plays again', true, 'playing'],
  ['is seen when it plays again if it has no sound', false, 'on'],
])('a film that was hidden when an earlier version saved it %s', async (_what, hasAudio, mode) => {
  // `restoreScenes` has to turn `stageHidden` into a mode. A film with sound becomes 'playing'.
  // One without sound becomes 'on', since nothing would be noticed of it if it were merely heard.
  const saved = { ...film({ onEnd: 'hide' }), metadata: { ...metadataOf(60), hasAudio }, stageHidden: true };
  const scenes = restoreScenes([{ id: 'first', name: 'First', composition: { mediaSources: [saved] } }], {});
  const studio = openStudio('single', scenes[0]?.composition.mediaSources ?? [], { scenes, activeScene: 'first' });
  await studio.take();
  await studio.goVero();
  studio.end('film');
  studio.send('film', { type: 'play' });
  expect(studio.playing()).toEqual(['film']);
  expect(studio.store.getState().mediaSources.map(mediaVisibilityMode)).toEqual([mode]);
});

// Hiding the picture with the eye lasts for one run, unlike "Sound only". The first round ends
// with Play and the second with the return of the scene, and both must give 'on'.
test.each(MODES)('%s: a film whose picture was hidden while it played is seen the next time', async (mode) => {
  const studio = openStudio(mode, [film({ onEnd: 'hide' })]);
  const onVero = () => studio.onAir.getState().composition.mediaSources.map(mediaVisibilityMode);
  await studio.take();
  await studio.goVero();
  const hidePicture = async () => {
    studio.pressEye('film');
    await studio.take();
    expect([studio.playing(), onVero()]).toEqual([['film'], ['playing']]);
    studio.end('film');
  };
  await hidePicture();
  studio.send('film', { type: 'play' });
  expect([studio.playing(), onVero()]).toEqual([['film'], ['on']]);
  await hidePicture();
  await studio.leaveAndReturn();
  expect([studio.playing(), onVero()]).toEqual([['film'], ['on']]);
});

// The film has the default end, so it stays visible and the solo cannot rely on its disappearance.
// Afterwards the clips' channels are open again, but the microphone and the operator's own phone
// are muted, so nobody goes on air unasked.
test('a solo ends with its film, also if the last frame stays, and opens no microphone', async () => {
  const studio = openStudio('single', [film()]);
  const open = { gain: 75, muted: false };
  const channels = createChannelBook(studio.store);
  for (const name of ['Mic', 'media:film', 'media:music']) channels.put(name, open);
  channels.put('phone', { ...open, type: 'guest', isOwnPhone: true });
  channels.setSolo('media:film');
  studio.send('film', { type: 'play' });
  // Checked before the end, to prove that the solo was at work at all.
  expect(isSilent(studio.store.getState().channels, 'media:music')).toBe(true);
  studio.end('film');
  const muted = ['Mic', 'phone', 'media:film', 'media:music'].filter((name) => channels.get(name)?.muted);
  expect(muted).toEqual(['Mic', 'phone']);
});

test.each(MODES)('%s: in a copied scene, only a film that is over begins again', async (mode) => {
  const studio = openStudio(mode, [film(), clip('countdown'), loop, jingle]);
  await studio.take();
  // Starts all four, and two of them end below. That leaves the film and the loop playing, and the
  // countdown and the jingle over.
  for (const id of ['film', 'countdown', 'loop', 'jingle']) studio.send(id, { type: 'restart' });
  studio.end('countdown');
  studio.end('jingle');
  // Empties the list, so that the comparison below sees just the starts caused by the copied
  // scene. Many tests call `started()` for this effect alone.
  studio.started();
  studio.actions.duplicateScene(studio.sceneIds()[0] ?? '');
  await studio.show(studio.sceneIds()[1] ?? '');
  // The film and the loop play on without a new start. The jingle is over too, but as a sound it
  // does not begin again by itself.
  expect(studio.started()).toEqual(['countdown from 0']);
});

test.each(MODES)(
  '%s: GO VERO begins what stands after a test, and leaves jingles and what plays alone',
  async (mode) => {
    // One clip for each case: the film has ended, the trailer still plays, the loop is paused, the
    // jingle is a sound that is over, and 'byHand' waits for Play. The film and the loop alone may
    // begin with GO VERO.
    const studio = openStudio(mode, [film(), clip('trailer'), loop, jingle, clip('byHand', { autoPlay: 'off' })]);
    await studio.take();
    for (const id of ['film', 'trailer', 'loop', 'jingle']) studio.send(id, { type: 'restart' });
    studio.end('film');
    studio.end('jingle');
    studio.send('loop', { type: 'pause' });
    studio.started();
    await studio.goVero();
    expect(studio.started()).toEqual(['film from 0', 'loop from 0']);

    // A recovery goes on with the same show.
    studio.end('film');
    // `isVero` turns false here as at the end of a show, and the banner is what tells the two
    // apart. If this counted as a new show, the film that has just ended would begin again.
    patch(studio.store, { isVero: false, recoveryBanner: { phase: 'recovering', message: '' } });
    await studio.settle();
    patch(studio.store, { isVero: true, recoveryBanner: null });
    await studio.settle();
    expect(studio.started()).toEqual([]);
  },
);

test.each(MODES)('%s: viewers who wait for the show see where a film begins, not how its trial ended', async (mode) => {
  const paused = clip('paused', { autoPlay: 'resume' });
  const studio = openStudio(mode, [film({ startSec: 5 }), paused, clip('byHand', { autoPlay: 'off' })]);
  await studio.take();
  // The film and 'byHand' stand at their end, 60 of 60 seconds, and 'paused' stands at 20. While
  // the show is starting, the film goes back to its `startSec` of 5, 'paused' keeps 20 because it
  // resumes, and 'byHand' keeps 60 because it is the operator's.
  for (const [id, positionSec] of Object.entries({ film: 60, paused: 20, byHand: 60 })) {
    studio.send(id, { type: 'pause' });
    studio.send(id, { type: 'seek', positionSec });
  }
  patch(studio.store, { isStartingVero: true });
  await studio.settle();
  expect(studio.sources().map(studio.positionOf)).toEqual([5, 20, 60]);
  // Being put in place is not being started: until the show is on air, nothing plays.
  expect(studio.playing()).toEqual([]);
});

test('the next day, clips on a single screen stand until the show; a recording starts only the loops', async () => {
  const studio = openStudio('single', [film(), loop, jingle]);
  await studio.settle();
  expect(studio.started()).toEqual([]);
  patch(studio.store, { isRecordingLocal: true });
  expect(studio.started()).toEqual(['loop from 0']);
  // A pause by hand holds through a second recording, but GO VERO begins the loop from 0 all the
  // same.
  studio.send('loop', { type: 'pause' });
  patch(studio.store, { isRecordingLocal: false });
  patch(studio.store, { isRecordingLocal: true });
  expect(studio.started()).toEqual([]);
  await studio.goVero();
  expect(studio.started()).toEqual(['film from 0', 'loop from 0']);
});

test('a page that takes over a show starts nothing that stood', async () => {
  // The page before this one had both clips standing at 12 seconds, with the show already begun.
  const stood = { playing: false, positionSec: 12, isKept: false };
  const onAir = { isVero: true, receivedDestinationIds: ['a'] };
  const clips = { film: stood, loop: stood };
  const studio = openStudio('single', [film(), loop], onAir, { clips, toldForMs: 0, hasBegun: true });
  await studio.settle();
  // A recording starts a loop that nobody has touched. This loop was taken over as standing, so it
  // must not start.
  patch(studio.store, { isRecordingLocal: true });
  expect(studio.started()).toEqual([]);
});

test('GO VERO changes nothing in an open webinar, which has its audience already', async () => {
  const studio = openStudio('single', [film(), loop], { system: 'varbinar' });
  // Opening the webinar gives the clips an audience, so the loop starts with this patch. The film
  // waits for Play.
  const open = { status: 'live', webinar: { state: 'open' } } as unknown as StudioState['remoteProduction'];
  patch(studio.store, { remoteProduction: open });
  expect(studio.started()).toEqual(['loop from 0']);
  studio.send('loop', { type: 'pause' });
  // Elsewhere GO VERO begins a paused loop again. Here the audience came with the webinar, so the
  // pause must hold.
  await studio.goVero();
  expect(studio.started()).toEqual([]);
});

test.each(MODES)('%s: music that keeps playing goes on when its scene returns', async (mode) => {
  const studio = openStudio(mode, [song]);
  await studio.take();
  studio.send('song', { type: 'restart' });
  studio.actions.createScene('Second');
  // The new scene has no song in it, so the song has to keep playing without being on the canvas.
  patch(studio.store, { mediaSources: [film()] });
  await studio.take();
  studio.started();
  await studio.show(studio.sceneIds()[0] ?? '');
  // An empty list of starts shows that the song was not begun again, and the second list that it
  // still plays.
  expect([studio.started(), studio.playing()]).toEqual([[], ['song']]);
});

test.each(MODES)('%s: after a visit to the webinar, only what played goes on, there and here', async (mode) => {
  const studio = openStudio(mode, [film(), loop]);
  await studio.take();
  for (const id of ['film', 'loop']) studio.send(id, { type: 'restart' });
  studio.send('loop', { type: 'seek', positionSec: 12 });
  studio.end('film');
  // Drops the starts from before the switch and returns those that the switch caused.
  const visit = async (system: StudioState['system']) => {
    studio.started();
    studio.switchSystem(system);
    await studio.settle();
    return studio.started();
  };
  expect(await visit('varbinar')).toEqual([]);
  // Sets up the same case in the webinar: one clip that ends and a loop that plays on.
  patch(studio.store, { mediaSources: [clip('experiment'), clip('waiting', { loop: true })] });
  await studio.settle();
  studio.end('experiment');
  // The loop goes on at the 12 seconds where it was left, and the film, which had ended, stays
  // still. On the way back 'waiting' starts from 0, because positions in these tests do not
  // advance by themselves.
  expect([await visit('studio'), studio.playing()]).toEqual([['loop from 12'], ['loop']]);
  expect([await visit('varbinar'), studio.playing()]).toEqual([['waiting from 0'], ['waiting']]);
});

test('a background loop of a Studio that was just opened still begins with a recording after a visit to the webinar', async () => {
  const studio = openStudio('single', [loop]);
  // Switching productions must not count as a pause by hand, or the recording below would leave
  // the loop standing.
  for (const system of ['varbinar', 'studio'] as const) {
    studio.switchSystem(system);
    await studio.settle();
  }
  expect(studio.playing()).toEqual([]);
  patch(studio.store, { isRecordingLocal: true });
  await studio.settle();
  expect(studio.playing()).toEqual(['loop']);
});

test('on a single screen, nothing begins again when all scenes are deleted and a new one is added', async () => {
  const studio = openStudio('single', [film()]);
  // The film has been played and is over, so any start after this point would come from deleting
  // the scenes or from adding the new one.
  studio.send('film', { type: 'play' });
  studio.end('film');
  studio.started();
  studio.actions.deleteAllScenes();
  await studio.settle();
  studio.actions.createScene('New');
  await studio.settle();
  expect(studio.started()).toEqual([]);
});

test.each(MODES)('%s: a film that hides itself is back with its scene, with GO VERO and with Play', async (mode) => {
  const studio = openStudio(mode, [film({ onEnd: 'hide' })]);
  const second = clip('other');
  await studio.take();
  studio.send('film', { type: 'restart' });
  // The film now hides itself. The test does this three times and brings it back by another way
  // each time: GO VERO, the return of its scene, and Play.
  studio.end('film');
  expect(studio.onVero()).toEqual([]);
  await studio.goVero();
  expect([studio.onVero(), studio.playing()]).toEqual([['film'], ['film']]);

  studio.end('film');
  studio.actions.createScene('Second');
  patch(studio.store, { mediaSources: [second] });
  await studio.take();
  await studio.show(studio.sceneIds()[0] ?? '');
  expect([studio.onVero(), studio.playing()]).toEqual([['film'], ['film']]);

  studio.end('film');
  studio.started();
  // Viewers see the film again without a TAKE on two screens as well, because its own end took it
  // away and not the operator.
  studio.send('film', { type: 'play' });
  expect([studio.onVero(), studio.started()]).toEqual([['film'], ['film from 0']]);
  // Undo does not hide it again.
  studio.actions.undoCanvas();
  expect(studio.store.getState().mediaSources[0]?.visible).toBe(true);
});

test.each(MODES)('%s: a replay that was added during the show does not come back by itself', async (mode) => {
  const studio = openStudio(mode, [film()]);
  await studio.take();
  await studio.goVero();
  // Added when the show is already on, which makes it a replay. The film was in the scene before
  // the show, so it belongs there and returns with it.
  studio.add('replay', { onEnd: 'hide' });
  await studio.take();
  expect(studio.playing()).toEqual(['film', 'replay']);
  studio.end('replay');
  await studio.leaveAndReturn();
  expect(studio.onVero()).toEqual(['film']);
  // Staying away does not remove the replay: Play still brings it back.
  studio.send('replay', { type: 'play' });
  expect(studio.onVero()).toEqual(['film', 'replay']);
});

test('replays that were added to a scene on Preview during the show do not come back with it', async () => {
  const studio = openStudio('studio', [film()]);
  await studio.take();
  await studio.goVero();
  studio.actions.createScene('Replay');
  const [game = '', replay = ''] = studio.sceneIds();
  // Empties the new scene, so the goals are the only clips in it.
  patch(studio.store, { mediaSources: [] });
  studio.add('first goal', { onEnd: 'hide' });
  await studio.take();
  studio.end('first goal');
  await studio.show(game);
  studio.actions.setActiveScene(replay);
  // The Replay scene is on Preview and still contains 'first goal'. The TAKE must bring the second
  // goal alone.
  studio.add('second goal', { onEnd: 'hide' });
  await studio.take();
  expect([studio.onVero(), studio.playing()]).toEqual([['second goal'], ['second goal']]);
});

test.each(MODES)(
  '%s: in a match that is only recorded, the next goal is not heard together with the last ones',
  async (mode) => {
    const studio = openStudio(mode, [film()]);
    await studio.take();
    // There is no GO VERO in this test. The recording and the running replay have to be enough for
    // the goals to be treated as replays.
    patch(studio.store, { isRecordingLocal: true, isReplayRunning: true });
    studio.actions.createScene('Replay');
    patch(studio.store, { mediaSources: [] });
    const [game = '', replay = ''] = studio.sceneIds();
    for (const goal of ['first goal', 'second goal']) {
      // In the second round the scene comes back with 'first goal' still in it. The comparison
      // with a single goal fails if that one is seen or heard again.
      await studio.show(replay);
      studio.add(goal, { onEnd: 'hide' });
      await studio.take();
      expect([studio.onVero(), studio.playing()]).toEqual([[goal], [goal]]);
      studio.end(goal);
      await studio.show(game);
    }
  },
);

test.each(MODES)('%s: a film that was hidden after its end is not heard when its scene returns', async (mode) => {
  const studio = openStudio(mode, [film()]);
  await studio.take();
  studio.send('film', { type: 'restart' });
  studio.end('film');
  // The film stands on its last frame, so this press switches it off, where a press during
  // playback would have kept the sound.
  studio.pressEye('film');
  await studio.take();
  studio.started();
  await studio.leaveAndReturn();
  await studio.goVero();
  // 'other' belongs to the scene that `leaveAndReturn` adds. The film must start neither with its
  // scene nor with GO VERO.
  expect(studio.started()).toEqual(['other from 0']);
});

test('the next goal is not heard together with the last one, which held its last frame', async () => {
  const studio = openStudio('studio', [film()]);
  await studio.take();
  await studio.goVero();
  studio.actions.createScene('Replay');
  const [game = '', replay = ''] = studio.sceneIds();
  patch(studio.store, { mediaSources: [] });
  // Without `onEnd: 'hide'` this goal stays visible after its end, so its visibility alone cannot
  // tell that it is over.
  studio.add('first goal');
  await studio.take();
  studio.end('first goal');
  await studio.show(game);
  studio.actions.setActiveScene(replay);
  studio.add('second goal');
  await studio.take();
  expect(studio.playing()).toEqual(['second goal']);
});

test.each(['to its end', 'and left early'])(
  'the last goal of one match, seen %s, does not play with those of the next match',
  async (how) => {
    const studio = openStudio('studio', [film()]);
    await studio.take();
    await studio.goVero();
    studio.actions.createScene('Replay');
    patch(studio.store, { mediaSources: [] });
    const [game = '', replay = ''] = studio.sceneIds();
    studio.add('old goal');
    await studio.take();
    // In the case 'and left early' the goal never reports an end. It stands at 5 seconds when its
    // scene is left, and must still count as seen.
    studio.send('old goal', { type: 'seek', positionSec: 5 });
    if (how === 'to its end') studio.end('old goal');
    await studio.show(game);
    // Ends the first match. Without a recovery banner, the next GO VERO is a new show, and the old
    // goal must not pass for a part of it.
    patch(studio.store, { isVero: false, receivedDestinationIds: [] });
    await studio.settle();
    await studio.goVero();
    studio.actions.setActiveScene(replay);
    studio.add('new goal');
    await studio.take();
    expect([studio.onVero(), studio.playing()]).toEqual([['new goal'], ['new goal']]);
  },
);

test.each(MODES)(
  '%s: of two goals that were seen one after the other, only the last returns with its scene',
  async (mode) => {
    const studio = openStudio(mode, []);
    await studio.goVero();
    for (const goal of ['first goal', 'second goal']) {
      studio.add(goal);
      await studio.take();
    }
    // Adding the second goal does not hide the first, so at this point both are visible on Vero.
    expect(studio.onVero()).toEqual(['first goal', 'second goal']);
    for (const goal of studio.playing()) studio.end(goal);
    await studio.leaveAndReturn();
    // After the return the second goal is seen and heard alone. If both came back, their sounds
    // would mix.
    expect([studio.onVero(), studio.playing()]).toEqual([['second goal'], ['second goal']]);
  },
);

test.each(MODES)('%s: an opener that returns with its scene is not heard behind a replay', async (mode) => {
  const studio = openStudio(mode, [film({ onEnd: 'hide' })]);
  await studio.take();
  await studio.goVero();
  studio.end('film');
  // Keeps its last frame. When the scene returns, the opener belongs there and the finished replay
  // must not lie over it.
  studio.add('replay');
  await studio.take();
  studio.end('replay');
  await studio.leaveAndReturn();
  expect([studio.onVero(), studio.playing()]).toEqual([['film'], ['film']]);
});

test.each(MODES)('%s: a replay that is over does not cover the camera when its scene returns', async (mode) => {
  const studio = openStudio(mode, []);
  const board = restoreCameraSources([{ id: 'board', x: 0, y: 0, w: 960, h: 540 }]);
  // The camera gives the scene something to show without the replay. The two goals that are seen
  // one after the other have no such thing behind them, and there the last one returns.
  patch(studio.store, { cameraSources: board, layerOrder: ['board'] });
  await studio.take();
  await studio.goVero();
  studio.add('replay');
  await studio.take();
  await studio.leaveAndReturn();
  // They have not seen its end.
  expect(studio.playing()).toEqual(['replay']);
  // Now viewers have seen it whole, and the same trip to another scene and back must leave the
  // camera free.
  studio.end('replay');
  await studio.leaveAndReturn();
  expect([studio.onVero(), studio.playing()]).toEqual([[], []]);
});

test('a replay that viewers have not seen yet is still there when its scene returns', async () => {
  const studio = openStudio('studio', [film({ onEnd: 'hide' })]);
  await studio.take();
  await studio.goVero();
  studio.end('film');
  // Added on Preview with no TAKE before the scene is left, so viewers have not seen it. Unlike a
  // replay that was shown, it must come back together with the film.
  studio.add('replay');
  await studio.leaveAndReturn();
  expect(studio.onVero()).toEqual(['film', 'replay']);
});

test.each(MODES)('%s: an old replay is seen although the film in front holds its last frame', async (mode) => {
  const studio = openStudio(mode, [{ ...clip('old'), visible: false }, film()]);
  await studio.take();
  await studio.goVero();
  studio.end('film');
  studio.send('old', { type: 'play' });
  // Play also takes the finished film off Preview. Otherwise its last frame would cover the old
  // replay.
  expect(studio.onPreview()).toEqual(['old']);
  await studio.take();
  expect([studio.onVero(), studio.playing()]).toEqual([['old'], ['old']]);
  // The detour undoes both changes: the film returns as the scene's own, and 'old', which was off
  // in the scene, is away again.
  await studio.leaveAndReturn();
  expect([studio.onVero(), studio.playing()]).toEqual([['film'], ['film']]);
  // A film in front that still plays stays there.
  studio.send('old', { type: 'play' });
  await studio.take();
  expect(studio.onVero()).toEqual(['old', 'film']);
});

test('a film that is over makes way for somebody who is called on stage, and is back with its scene', async () => {
  const studio = openStudio('single', [film()], { system: 'varbinar' });
  // Ana's picture ends at x 34 + 461 = 495 and y 34 + 259 = 293, so it lies wholly within the
  // film's 960 by 540, and the film is above it in the order of layers.
  const ana = { id: 'ana', name: 'Ana', x: 34, y: 34, w: 461, h: 259, visible: true, enabled: true };
  patch(studio.store, { remoteSources: [ana], layerOrder: ['ana', 'film'] });
  studio.send('film', { type: 'play' });
  // The film still plays, so it keeps its place even though it covers Ana. The same call after its
  // end removes it.
  studio.clearWay('ana');
  expect(studio.onVero()).toEqual(['film']);
  studio.end('film');
  studio.clearWay('ana');
  expect(studio.onVero()).toEqual([]);
  await studio.leaveAndReturn();
  expect([studio.onVero(), studio.playing()]).toEqual([['film'], ['film']]);
});

test('a film that has yet to be played stays when somebody is called on stage, also if it ends at its start', async () => {
  // With 'rewind' the film stands at its start both before and after it was played. The position
  // therefore cannot tell whether it is over, and `clearWay` has to know it in another way.
  const waiting = { autoPlay: 'off', onEnd: 'rewind' };
  const studio = openStudio('single', [film(waiting)], { system: 'varbinar' });
  const ana = { id: 'ana', name: 'Ana', x: 34, y: 34, w: 461, h: 259, visible: true, enabled: true };
  patch(studio.store, { remoteSources: [ana], layerOrder: ['ana', 'film'] });
  studio.clearWay('ana');
  expect(studio.onVero()).toEqual(['film']);
  studio.send('film', { type: 'play' });
  studio.end('film');
  studio.clearWay('ana');
  expect(studio.onVero()).toEqual([]);
});

test('a film that has made way for another on Preview is back there with the show, as on Vero', async () => {
  const studio = openStudio('studio', [{ ...clip('old'), visible: false }, film()]);
  await studio.take();
  studio.end('film');
  // Changes Preview, where the film makes way. Viewers still have the film, as no TAKE follows.
  studio.send('old', { type: 'play' });
  expect(studio.onPreview()).toEqual(['old']);
  await studio.goVero();
  // The film begins again on Vero with the show, so it has to be back on Preview too. Otherwise
  // the next TAKE would take it from the viewers.
  expect([studio.onVero(), studio.onPreview()]).toEqual([['film'], ['old', 'film']]);
});

test.each(MODES)('%s: films that were off and were tried with Play wait for Play in the show, too', async (mode) => {
  const talk = ['one', 'two', 'three'];
  const studio = openStudio(
    mode,
    talk.map((id) => ({ ...clip(id, { onEnd: 'hide' }), visible: false })),
  );
  await studio.take();
  for (const id of talk) {
    studio.send(id, { type: 'play' });
    // Play shows each film on its own, because the one before it has hidden itself.
    expect(studio.onVero()).toEqual([id]);
    studio.end(id);
  }
  await studio.goVero();
  // These films were off before the trial, so GO VERO must not treat them like an opener that has
  // hidden itself.
  expect([studio.onVero(), studio.playing()]).toEqual([[], []]);
});

test.each(MODES)('%s: yesterday’s replay is shown once more, and stays away when its scene returns', async (mode) => {
  // The clip comes with `playsOnce`, so it counts as a replay although it was in the scene before
  // this show began.
  const replay = { ...clip('replay', { onEnd: 'hide' }), visible: false, playsOnce: true };
  const studio = openStudio(mode, [replay]);
  await studio.take();
  await studio.goVero();
  studio.send('replay', { type: 'play' });
  studio.end('replay');
  await studio.leaveAndReturn();
  expect(studio.onVero()).toEqual([]);
});

test.each(MODES)('%s: an opener that its eye has shown again on air still comes back with its scene', async (mode) => {
  const studio = openStudio(mode, [film({ onEnd: 'hide' })]);
  await studio.take();
  await studio.goVero();
  studio.end('film');
  // Brings the opener back by its eye instead of by Play. After its second end it must still be
  // the scene's own film, and not one that was shown once by hand.
  studio.pressEye('film');
  await studio.take();
  studio.end('film');
  await studio.leaveAndReturn();
  expect([studio.onVero(), studio.playing()]).toEqual([['film'], ['film']]);
});

test.each(MODES)('%s: Play shows a film that is off, on two screens only on Preview', async (mode) => {
  const studio = openStudio(mode, [{ ...film({ autoPlay: 'resume' }), visible: false }]);
  await studio.take();
  studio.send('film', { type: 'seek', positionSec: 12 });
  studio.started();
  studio.send('film', { type: 'play' });
  expect(studio.store.getState().mediaSources[0]?.visible).toBe(true);
  // This film does not hide itself at its end, so on two screens Play opens it on Preview and
  // leaves Vero to the next TAKE.
  expect(studio.onVero()).toEqual(mode === 'single' ? ['film'] : []);
  // The start is at 12 on both kinds of screen, because a film with 'resume' goes on from where it
  // stands.
  expect(studio.started()).toEqual(['film from 12']);
});

test.each(MODES)('%s: an opener comes back with its scene although a press of its eye was undone', async (mode) => {
  const studio = openStudio(mode, [film({ onEnd: 'hide' })]);
  await studio.take();
  await studio.goVero();
  studio.end('film');
  studio.pressEye('film');
  await studio.settle();
  // Undo must bring back why the film is away and not just that it is. Had it become a film that
  // the operator switched off, it would not return with its scene.
  studio.actions.undoCanvas();
  expect(studio.onVero()).toEqual([]);
  await studio.leaveAndReturn();
  expect(studio.onVero()).toEqual(['film']);
});

test('a film that is heard while it is hidden stays hidden when Play is pressed', async () => {
  // With `muteWhenHidden` off, a hidden film is heard, so Play has no need to show it.
  const studio = openStudio('single', [{ ...film({ muteWhenHidden: false }), visible: false }]);
  studio.send('film', { type: 'play' });
  expect([studio.onVero(), studio.playing()]).toEqual([[], ['film']]);
});

test('GO VERO plays no film again that was shown to the hall alone and has been deleted or switched off', async () => {
  const hall = ['film', 'operation', 'interview'];
  const studio = openStudio(
    'studio',
    hall.map((id) => clip(id, { onEnd: 'hide' })),
  );
  await studio.take();
  for (const id of hall) studio.end(id);
  // Takes both the canvas and what is on air, since a film that the hall has seen may meanwhile be
  // deleted or switched off on Preview.
  const named = () => filmsBackWithShow(studio.store.getState(), studio.onAir.getState()).map(({ name }) => name);
  expect(named()).toEqual(hall);
  studio.actions.removeMediaSource('operation');
  // The first press shows it on Preview.
  studio.pressEye('interview');
  expect(named()).toEqual(['film', 'interview']);
  // The second press switches the film off, which is a decision by the operator. It then no longer
  // comes back with the show.
  studio.pressEye('interview');
  expect(named()).toEqual(['film']);
  await studio.goVero();
  expect(studio.onVero()).toEqual(['film']);
});

test('a clip has one player, although its picture makes the stage arrange itself', async () => {
  const studio = openStudio('single', [film()]);
  expect(studio.openings()).toBe(1);
  for (const system of ['varbinar', 'studio'] as const) {
    studio.switchSystem(system);
    await studio.settle();
  }
  // The switch to the webinar and back opens the film's player once more. A count of 3 would mean
  // that the arriving picture had opened a further one.
  expect(studio.openings()).toBe(2);
});

test.each(MODES)('%s: a match with three replays, and the same evening again the next day', async (mode) => {
  const first = openStudio(mode, [clip('countdown', { onEnd: 'hide' })]);
  await first.take();
  // The countdown was tried out before the show and has hidden itself. GO VERO must play it for
  // the viewers all the same.
  first.end('countdown');
  await first.goVero();
  expect(first.playing()).toEqual(['countdown']);
  first.end('countdown');
  first.actions.createScene('Replay');
  patch(first.store, { mediaSources: [] });
  const [game = '', replay = ''] = first.sceneIds();
  for (const goal of ['one', 'two', 'three']) {
    await first.show(replay);
    first.add(goal, { onEnd: 'hide' });
    await first.take();
    expect([first.onVero(), first.playing()]).toEqual([[goal], [goal]]);
    first.end(goal);
    await first.show(game);
    // The countdown returns with the game's scene each time, so it is ended again before the next
    // goal.
    first.end('countdown');
  }

  // The clips of the scene in front live on the canvas, so they have to be written into `scenes`
  // before the scenes are serialised.
  const saved = withActiveSceneSaved(first.withPositions(first.store.getState()));
  const written = saved.scenes.map((scene) => ({ ...scene, composition: serializeCanvas(scene.composition) }));
  // The trip through JSON drops whatever a saved file could not hold, such as undefined fields.
  const scenes = restoreScenes(JSON.parse(JSON.stringify(written)), {});
  const next = openStudio(mode, scenes[0]?.composition.mediaSources ?? [], { scenes, activeScene: game });
  await next.take();
  await next.goVero();
  expect([next.onVero(), next.playing()]).toEqual([['countdown'], ['countdown']]);
  await next.show(replay);
  // All three goals are still in the scene, but after the reload they must wait for Play, and Play
  // then brings the chosen one alone.
  expect(next.onVero()).toEqual([]);
  next.send('two', { type: 'play' });
  expect([next.onVero(), next.playing()]).toEqual([['two'], ['two']]);
});

test('an opener returns with its scene, although a copy of the scene got another one during the show', async () => {
  const studio = openStudio('studio', [clip('opener', { onEnd: 'hide' })]);
  const [first = ''] = studio.sceneIds();
  // The copy holds a clip with the same id as the first scene. What happens to 'opener' in one of
  // them must not change how it counts in the other.
  studio.actions.duplicateScene(first);
  const [, copy = ''] = studio.sceneIds();
  studio.actions.createScene('Game');
  const [, , game = ''] = studio.sceneIds();
  await studio.take();
  await studio.goVero();
  studio.actions.setActiveScene(copy);
  // Gives the copy on Preview another file during the show. The first scene keeps its own opener,
  // which was there before the show.
  studio.replace('opener', '/sponsor');
  await studio.show(first);
  for (const id of studio.onVero()) studio.end(id);
  await studio.show(game);
  studio.started();
  await studio.show(first);
  expect(studio.started()).toEqual(['opener from 0']);
});

test('the next goal, chosen by "Replace", is seen with the TAKE although the last one has hidden itself', async () => {
  const studio = openStudio('studio', [film()]);
  await studio.take();
  await studio.goVero();
  studio.add('replay', { onEnd: 'hide' });
  await studio.take();
  studio.end('replay');
  studio.started();
  // The clip is hidden by its own end at this point. The new file has not been seen, so it must
  // not inherit that, and the TAKE has to show it.
  studio.replace('replay', '/next');
  await studio.take();
  expect(studio.started()).toEqual(['next from 0']);
});

test('Play for all clips brings back only the chosen one of those that have hidden themselves', async () => {
  const replays = ['one', 'two', 'three'];
  const studio = openStudio(
    'single',
    replays.map((id) => clip(id, { onEnd: 'hide' })),
  );
  for (const id of replays) {
    studio.send(id, { type: 'play' });
    studio.end(id);
  }
  // The third argument says whether this clip is the chosen one. Without it, Play for all would
  // bring all three back on top of each other.
  for (const id of replays) studio.send(id, { type: 'play' }, id === 'two');
  expect(studio.onVero()).toEqual(['two']);
});

test.each([
  ['hide', 'the same scene', true],
  ['hold', 'the same scene', false],
  ['hide', 'another scene', false],
] as const)(
  'Play says beforehand whether it shows viewers a film with the end “%s”, with %s on Vero: %s',
  async (onEnd, taken, isShown) => {
    const studio = openStudio('studio', [{ ...film({ onEnd }), visible: false }]);
    await studio.take();
    // Puts a copy of the scene on Preview without a TAKE, so Vero still has the first one and Play
    // there cannot reach it.
    if (taken === 'another scene') studio.actions.duplicateScene(studio.sceneIds()[0] ?? '');
    // Asked before Play, and compared with what Play then does: the announcement and the effect
    // must agree in each case.
    expect(studio.showsOnVero('film')).toBe(isShown);
    studio.send('film', { type: 'play' });
    expect(studio.onVero()).toEqual(isShown ? ['film'] : []);
  },
);

test('a film that is off on Vero stays open on Preview after a test, and comes with the TAKE', async () => {
  const off = { ...film({ onEnd: 'hide' }), visible: false };
  const studio = openStudio('studio', [off]);
  await studio.take();
  // Opens the film on Preview alone. Had it been off on both screens, Play would show this film to
  // viewers at once, as it hides itself at its end.
  patch(studio.store, { mediaSources: [{ ...off, visible: true }] });
  studio.send('film', { type: 'play' });
  studio.end('film');
  expect(studio.onVero()).toEqual([]);
  await studio.take();
  // The trial's end must not count for the viewers, who get the film whole with the TAKE.
  expect([studio.onVero(), studio.playing()]).toEqual([['film'], ['film']]);
});

test('a sting that is played by hand and tried on Preview stands in nobody’s way on Vero', async () => {
  const studio = openStudio('studio', [clip('sting', { onEnd: 'hide', autoPlay: 'off' })]);
  // Played before any TAKE, so the trial is seen on Preview alone.
  studio.send('sting', { type: 'play' });
  studio.end('sting');
  await studio.take();
  // With `autoPlay` off the sting would stand still on Vero and cover what is behind it. It stays
  // unseen until Play.
  expect(studio.onVero()).toEqual([]);
  studio.send('sting', { type: 'play' });
  expect([studio.onVero(), studio.playing()]).toEqual([['sting'], ['sting']]);
});

test('a sting that is played by hand gets another file, and still waits unseen for Play', async () => {
  const studio = openStudio('studio', [clip('sting', { onEnd: 'hide', autoPlay: 'off' })]);
  await studio.take();
  studio.send('sting', { type: 'play' });
  studio.end('sting');
  // A replay that gets another file is shown by the TAKE. This clip waits for Play, and the new
  // file must keep to that.
  studio.replace('sting', '/next');
  await studio.take();
  expect(studio.onVero()).toEqual([]);
});

/**
 * For the scene in front, the canvas is the truth and the composition in `scenes` may be older, so
 * its files are read from `mediaSources`.
 */
const filesIn = ({ scenes, activeScene, mediaSources }: StudioState) =>
  scenes.map((scene) =>
    (scene.id === activeScene ? mediaSources : scene.composition.mediaSources).map(({ filePath }) => filePath),
  );

test.each(MODES)('%s: another film plays whole, and only in the scene in front', async (mode) => {
  const studio = openStudio(mode, [film({ startSec: 10, endSec: 20 })]);
  studio.actions.duplicateScene(studio.sceneIds()[0] ?? '');
  await studio.show(studio.sceneIds()[1] ?? '');
  studio.send('film', { type: 'restart' });
  studio.started();
  studio.replace('film', '/next');
  // The copied scene is in front and gets the new file, while the clip with the same id in the
  // first scene keeps its own.
  expect(filesIn(studio.store.getState())).toEqual([['/film'], ['/next']]);
  // On two screens, viewers keep the old one until the TAKE.
  expect(studio.playing()).toEqual([mode === 'single' ? 'next' : 'film']);
  await studio.take();
  // The old trim from 10 to 20 belongs to the old film, so the new one starts at 0.
  expect([studio.started(), studio.playing()]).toEqual([['next from 0'], ['next']]);
  // Undo brings the old one back, on two screens only on Preview.
  studio.actions.undoCanvas();
  expect(filesIn(studio.store.getState())).toEqual([['/film'], ['/film']]);
  expect(studio.playing()).toEqual([mode === 'single' ? 'film' : 'next']);
  await studio.take();
  // Undo restores the trim together with the file, so the film starts at 10 again.
  expect([studio.started(), studio.playing()]).toEqual([['film from 10'], ['film']]);
});

test.each(MODES)('%s: another song replaces the old one in all scenes, and only one plays', async (mode) => {
  const studio = openStudio(mode, [song]);
  for (const _copy of ['second', 'third']) studio.actions.duplicateScene(studio.sceneIds()[0] ?? '');
  await studio.show(studio.sceneIds()[0] ?? '');
  studio.replace('song', '/next');
  // A film is replaced in one scene, but this song runs on across scenes. If a copy kept the old
  // file, changing scenes would change the music.
  expect(filesIn(studio.store.getState())).toEqual([['/next'], ['/next'], ['/next']]);
  await studio.show(studio.sceneIds()[1] ?? '');
  expect(studio.playing()).toEqual(['next']);
});

test('a found file is in all scenes, and plays whole if its length is another', () => {
  const lost = { ...film({ startSec: 10, endSec: 20 }), missing: true };
  const studio = openStudio('studio', [lost]);
  studio.actions.duplicateScene(studio.sceneIds()[0] ?? '');
  const trims = () => studio.store.getState().mediaSources.map(({ settings }) => settings?.startSec);
  // The found file is 60 seconds long like the lost one, so the start at 10 still fits and is
  // kept.
  studio.relink(lost, { filePath: '/found', metadata: metadataOf(60) });
  expect([filesIn(studio.store.getState()), trims()]).toEqual([[['/found'], ['/found']], [10]]);
  // This file lasts 30 seconds, so it is taken for another recording and the start goes back to 0.
  studio.relink(lost, { filePath: '/today', metadata: metadataOf(30) });
  expect([filesIn(studio.store.getState()), trims()]).toEqual([[['/today'], ['/today']], [0]]);
});
