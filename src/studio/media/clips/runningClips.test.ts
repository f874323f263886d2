/*
 * Drives createRunningClips without real media: one store holds the canvas on Preview, another
 * what is on Vero, and fake players write down the commands they get. A test edits Preview with
 * show or patch, brings it to Vero with take, and ends the transition with settle. It then
 * compares the commands that told returns, the tracks or the state of the store. Reading told also
 * empties it, so many tests call it just before the step they are about. Events of a real player,
 * such as its end or an error, are raised by hand through the callbacks kept in opened.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../../../store';
import {
  cloneComposition,
  type MediaSource,
  normalizeMediaMetadata,
  normalizeMediaPlaybackSettings,
} from '../../composition';
import type { OnAir } from '../../program';
import { createNotices, openNotices } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import type { ClipPlayer, createClipPlayer } from '../player/clipPlayer';
import type { TakenOver } from './clipsOnAir';
import { createRunningClips } from './runningClips';

beforeEach(() => void vi.stubGlobal('window', { location: { href: 'http://studio.localhost/' } }));
afterEach(() => void vi.unstubAllGlobals());

type Opened = Parameters<typeof createClipPlayer>[0];

/**
 * The file lasts 60 seconds and its in point is 2, so "plays from 2" in the expectations means a
 * start at the in point, with 58 seconds to play.
 */
const clip = (id: string, settings = {}): MediaSource => ({
  id,
  name: id,
  kind: 'video',
  filePath: `/${id}.mp4`,
  visible: true,
  enabled: true,
  x: 0,
  y: 0,
  w: 960,
  h: 540,
  settings: normalizeMediaPlaybackSettings({ startSec: 2, ...settings }),
  metadata: normalizeMediaMetadata({ durationSec: 60, width: 16, height: 9, hasVideo: true, hasAudio: true }),
});

/** A Studio whose players only record their commands. */
const studioWith = (...mediaSources: MediaSource[]) => openStudio(mediaSources);
/**
 * The clips in onVero are on the air before createRunningClips is called, as they are for a page
 * that takes over from another. The canvas on Preview gets only mediaSources.
 */
const openStudio = (mediaSources: MediaSource[], onVero: MediaSource[] = [], takenOver?: TakenOver) => {
  const store = createStore({ ...createDefaultStudioState(null), mediaSources });
  const edit = () => cloneComposition(store.getState());
  const transition = { number: 0, kind: 'fade', startedAtMs: 0, durationMs: 0 } as const;
  const onAir = createStore<OnAir>({
    composition: { ...edit(), mediaSources: onVero },
    sceneId: '',
    outgoing: [],
    transition,
  });
  const told: string[] = [];
  // Entries are not removed when a player closes, and a later player with the same id overwrites
  // the earlier one. So its size counts the ids that were ever opened, not the players open now.
  const opened = new Map<string, Opened>();
  const positions = new Map<string, number>();
  const createPlayer = (given: Opened) => {
    const { id } = given;
    const tell = (what: string) => told.push(`${id} ${what}`);
    opened.set(id, given);
    positions.set(id, 0);
    // The track is handed over while the player is still being created, so code that receives it
    // cannot rely on the returned player yet.
    given.onTrack({} as MediaStreamTrack);
    return {
      input: undefined,
      positionSec: () => positions.get(id) ?? 0,
      // Without a position it goes on from the last one. Positions move only by commands and never
      // with time, which is why a clip that has "played" from 2 later pauses at 2.
      start: (atSec) => {
        positions.set(id, atSec ?? positions.get(id) ?? 0);
        tell(`plays from ${positions.get(id)}`);
      },
      pause: (atSec) => {
        positions.set(id, atSec ?? positions.get(id) ?? 0);
        tell(`pauses at ${positions.get(id)}`);
      },
      setCue: () => {},
      setPace: () => {},
      setSeen: () => {},
      close: () => tell('ends'),
    } as ClipPlayer;
  };
  /** Whether each track continues from the picture before it. */
  const tracks = new Map<string, boolean | undefined>();
  const clips = createRunningClips({
    store,
    program: {
      onAir,
      untilShown: async () => {},
      // Edits only the composition that is on Vero. The scene id and the outgoing canvases stay,
      // so such an edit does not look like a TAKE.
      change: (edit) => onAir.update((before) => ({ ...before, composition: edit(before.composition) })),
    },
    feeds: {
      setResting: () => {},
      // A call without a track removes the entry, so tracks.has(id) tells whether a clip still
      // delivers a picture or sound.
      setTrack: (id, track, how) => void (track ? tracks.set(id, how?.isContinued) : tracks.delete(id)),
    },
    mixer: {
      channels: { remove: () => {}, forget: () => {}, endSoloOf: () => {} },
      inputs: { set: () => {} },
      reconcile: () => {},
    } as unknown as Parameters<typeof createRunningClips>[0]['mixer'],
    notices: createNotices(store),
    addLog: () => {},
    isUnchanged: async () => true,
    changeHistory: () => {},
    createPlayer,
    takenOver,
  });
  // Sets the commands given during creation apart, so that told() begins with those that a test
  // causes. Emptying the array in place matters, because the players go on pushing to this same
  // array.
  const toldAtStart = told.splice(0);
  return {
    toldAtStart,
    ...clips,
    store,
    onAir,
    opened,
    tracks,
    // Replaces all clips on Preview, so a call without arguments removes them. What is on Vero
    // does not change until take.
    show: (...sources: MediaSource[]) => patch(store, { mediaSources: sources }),
    /** An outgoing canvas stays in the picture until the change has settled. */
    take: (sceneId = store.getState().activeScene) =>
      onAir.update((before) => ({
        ...before,
        sceneId,
        composition: edit(),
        outgoing: [...before.outgoing, before.composition],
      })),
    // Ends the transition: without outgoing canvases, only the composition on the air still counts
    // as in the picture.
    settle: () => onAir.update((before) => ({ ...before, outgoing: [] })),
    onVero: () => onAir.getState().composition.mediaSources.flatMap(({ id, visible }) => (visible ? id : [])),
    /** The commands since the last call. */
    told: () => told.splice(0),
  };
};

test('a TAKE starts a clip at its in point, and an edit that is taken later leaves it alone', () => {
  const studio = studioWith(clip('a'));
  // Leaves the clip at 12 on Preview, to prove that the TAKE goes back to the in point at 2.
  studio.send('a', { type: 'seek', positionSec: 12 });
  studio.told();
  studio.take();
  expect(studio.told()).toEqual(['a plays from 2']);
  studio.settle();
  // The clip is on Vero before and after this second TAKE of the same scene, so it must get no
  // command at all.
  studio.take();
  studio.settle();
  expect(studio.told()).toEqual([]);
});

test('a countdown that has ended starts again in the next scene that has it; one that still runs continues', () => {
  const studio = studioWith(clip('countdown'), clip('music'));
  studio.take('question 1');
  studio.settle();
  // Only the countdown ends. The music gets no such event and counts as still running, so the last
  // expectation has no command for it.
  studio.opened.get('countdown')?.onEnded();
  studio.told();
  // The same scene id again: an edit that is taken must not start a countdown that is over. Only
  // another scene id does.
  studio.take('question 1');
  studio.settle();
  expect(studio.told()).toEqual([]);
  studio.take('question 2');
  expect(studio.told()).toEqual(['countdown plays from 2']);
});

test('a film on Vero tells how long viewers would have watched it, but a loop does not', () => {
  const studio = studioWith(clip('countdown', { rate: 2 }), clip('background', { loop: true }));
  studio.send('countdown', { type: 'play' });
  expect(studio.filmsOnVero()).toEqual([]);
  studio.take();
  studio.send('countdown', { type: 'seek', positionSec: 12 });
  // Times are those of the viewers, counted from the in point and divided by the rate: (12 - 2) /
  // 2 = 5 seconds played of (60 - 2) / 2 = 29.
  expect(studio.filmsOnVero()).toEqual([{ playedSec: 5, lengthSec: 29 }]);
});

test('a clip that already plays on Preview begins anew when it goes on Vero', () => {
  const studio = studioWith(clip('a'));
  studio.send('a', { type: 'seek', positionSec: 12 });
  // Playing on Preview is no reason to leave the clip alone: the audience has not seen its
  // beginning, so the TAKE must start it again at 2.
  studio.send('a', { type: 'play' });
  studio.told();
  studio.take();
  expect(studio.told()).toEqual(['a plays from 2']);
});

test('a clip plays until the fade is over, and then does what its settings say', () => {
  const studio = studioWith(clip('a', { onInactive: 'stop' }));
  studio.take();
  studio.settle();
  studio.show(clip('b'));
  studio.told();
  studio.take();
  // "a" is now in an outgoing canvas and still visible during the fade, so nothing may stop it
  // before settle.
  expect(studio.told()).toEqual(['b plays from 2']);
  studio.settle();
  // The pause comes from onInactive. The player ends as well, because neither Preview nor Vero has
  // the clip any more.
  expect(studio.told()).toEqual(['a pauses at 2', 'a ends']);
});

test('removed from Preview, it plays on for the audience until the next TAKE', () => {
  const studio = studioWith(clip('a'));
  studio.take();
  studio.settle();
  studio.told();
  studio.show();
  // No command and a track that is still there: the composition on Vero keeps the player alive
  // although Preview has lost the clip.
  expect([studio.told(), studio.tracks.has('a')]).toEqual([[], true]);
  studio.take();
  studio.settle();
  expect(studio.told().at(-1)).toBe('a ends');
  expect(studio.tracks.size).toBe(0);
});

test('a clip that only Vero still has can be told to loop', () => {
  const studio = studioWith(clip('a'));
  studio.take();
  studio.settle();
  studio.show();
  // The canvas on Preview no longer has this clip, so the setting has to reach the one on Vero.
  // The end of the file then leads back to the in point instead of stopping there.
  studio.setUp('a', { loop: true });
  studio.told();
  studio.opened.get('a')?.onEnded();
  expect(studio.told()).toEqual(['a plays from 2']);
});

test('"Hide source" takes a clip that has ended from both pictures', () => {
  const studio = studioWith(clip('a', { onEnd: 'hide' }), clip('b'));
  studio.take();
  studio.settle();
  studio.opened.get('a')?.onEnded();
  expect(studio.onVero()).toEqual(['b']);
  // Preview has to hide the clip too, otherwise the next TAKE would bring it back into the
  // picture.
  expect(studio.store.getState().mediaSources.map(({ visible }) => visible)).toEqual([false, true]);
});

test('"Keep playing" applies to clips that were on Vero and are still in a scene', () => {
  const kept = clip('a', { onInactive: 'keep' });
  const studio = studioWith(kept);
  const inScene = { ...cloneComposition(studio.store.getState()) };
  const scene = { id: 'first', name: 'First', composition: inScene, createdAt: 0, updatedAt: 0 };
  // Goes to an empty second scene while the first, which has the clip, stays in the list of
  // scenes. So the clip is in neither picture but still in a scene.
  const leave = () => {
    patch(studio.store, { scenes: [scene], activeScene: 'second', mediaSources: [] });
    studio.take();
    studio.settle();
  };
  studio.send('a', { type: 'play' });
  studio.told();
  leave();
  // Played only on Preview.
  expect(studio.told()).toEqual(['a ends']);

  studio.show(kept);
  studio.take();
  studio.settle();
  leave();
  // Only the end of the player matters here, so other commands are allowed. This time the clip has
  // been on Vero, which is what lets it play on.
  expect(studio.told().filter((what) => what.endsWith('ends'))).toEqual([]);
  expect(studio.opened.get('a')?.audience()).toBe('everybody');
  // With the last scene that has the clip gone, nothing can bring it back, and its player must
  // close.
  patch(studio.store, { scenes: [] });
  expect(studio.told()).toEqual(['a ends']);
});

test('a page that takes over continues the clips where they would be by now, and starts no paused one', () => {
  const onVero = [clip('film'), clip('sting'), clip('round', { loop: true }), clip('short')];
  const at = (positionSec: number, playing = true) => ({ positionSec, playing, isKept: false });
  // With 5 seconds gone since, film moves from 12 to 17, and sting, which is paused, stays at 60.
  // The loop reaches 64 and goes back by its 58 seconds to 6. The short one would be at 63, past
  // its end, and so starts just before it, at 59.9.
  const clips = { film: at(12), sting: at(60, false), round: at(59), short: at(58) };
  const { toldAtStart, moment } = openStudio([], onVero, { clips, toldForMs: 5000, hasBegun: true });
  expect(toldAtStart).toEqual([
    'film plays from 17',
    'sting pauses at 60',
    'round plays from 6',
    'short plays from 59.9',
  ]);
  expect(moment().film).toEqual(at(17));
});

test('a clip that keeps playing is silent once it is switched off on Vero, also in the next scene', () => {
  const kept = clip('a', { onInactive: 'keep' });
  const studio = studioWith(kept);
  studio.take();
  studio.settle();
  studio.show({ ...kept, visible: false });
  studio.take();
  studio.settle();
  // The setting would keep the clip playing for everybody, but it was taken while hidden, so its
  // sound must not be heard.
  expect(studio.opened.get('a')?.audience()).toBe('nobody');
  // The change of scene must not bring the sound back: what counts is that the clip was hidden
  // when it was last on Vero.
  patch(studio.store, { scenes: [], activeScene: 'second', mediaSources: [] });
  studio.take();
  studio.settle();
  expect(studio.opened.get('a')?.audience()).toBe('nobody');
});

test('"Hide source" leaves the copy in the next scene alone', () => {
  const sting = clip('a', { onEnd: 'hide' });
  const studio = studioWith(sting);
  studio.take();
  studio.settle();
  const composition = cloneComposition(studio.store.getState());
  const sceneOf = (id: string) => ({ id, name: id, composition, createdAt: 0, updatedAt: 0 });
  const first = studio.store.getState().activeScene;
  // The first scene is on Vero, while the second is open on Preview with a copy of the same clip
  // under the same id.
  patch(studio.store, { scenes: [sceneOf(first), sceneOf('second')], activeScene: 'second' });
  studio.opened.get('a')?.onEnded();
  const { scenes, mediaSources } = studio.store.getState();
  const isVisible = [...scenes.map((scene) => scene.composition.mediaSources), mediaSources].map(
    ([one]) => one?.visible,
  );
  // The order is first scene, second scene, canvas on Preview. Only the scene that is on Vero
  // hides its clip, since the canvas now belongs to the second one.
  expect(isVisible).toEqual([false, true, true]);
});

test('a playing clip does not change the canvas, and its position is saved', () => {
  const studio = studioWith(clip('a'));
  const before = studio.store.getState();
  studio.send('a', { type: 'seek', positionSec: 33 });
  studio.send('a', { type: 'play' });
  // Compares the identity of the state, not its content: seeking and playing may not update the
  // store at all. The position lives in the player, and withPositions adds it to the state that is
  // to be saved.
  expect(studio.store.getState()).toBe(before);
  expect(studio.withPositions(before).mediaSources[0]?.positionSec).toBe(33);
});

test('a file that cannot be played says why; another one is played in its place', async () => {
  const studio = studioWith(clip('a'));
  studio.opened.get('a')?.onError(3);
  // The message is not there yet when onError returns, so the test has to wait for it.
  await vi.waitFor(() =>
    expect(studio.store.getState().mediaSources[0]?.error).toMatch(/^a\.mp4 could not be decoded/),
  );
  studio.told();
  studio.show({ ...clip('a'), filePath: '/other.mp4' });
  expect(studio.opened.get('a')?.address).toContain('other.mp4');
  // The new file takes over under the same id, and its first track counts as a continuation of the
  // picture before it.
  expect(studio.tracks.get('a')).toBe(true);
  // A TAKE of the same film shows its own first picture.
  studio.opened.get('a')?.onTrack({} as MediaStreamTrack);
  expect(studio.tracks.get('a')).toBe(false);
});

test.each([
  ['on Vero in a show', true, true, '“a” cannot be played'],
  ['on Preview', false, true, undefined],
  ['while nobody watches', true, false, undefined],
])('a file that fails %s: on Vero %s, in a show %s, the notice is %s', (_when, isTaken, isVero, title) => {
  const studio = studioWith(clip('a'));
  const told = () => studio.store.getState().noticeModal?.title;
  if (isTaken) studio.take();
  // Set after the TAKE and before the failure, because the notice depends on both: the clip must
  // be on Vero and the show must be running.
  patch(studio.store, { isVero });
  studio.fail('a', 'Its disk is gone.', { missing: true });
  expect(told()).toBe(title);
  // Until the disk is back, Play changes nothing.
  studio.send('a', { type: 'play' });
  expect(told()).toBe(title);
  // Reopening has to come before Play. As long as the clip is missing, the same command leaves the
  // notice open, as the expectation above shows.
  studio.reopen('a', { missing: false, error: undefined });
  studio.send('a', { type: 'play' });
  expect(told()).toBeUndefined();
});

test('the notice about a film that has failed goes when its scene plays it again, and when it is deleted', () => {
  const studio = studioWith(clip('a'), clip('b'));
  const openTitles = () => openNotices(studio.store.getState()).map(({ title }) => title);
  studio.take('first');
  studio.settle();
  patch(studio.store, { isVero: true });
  for (const id of ['a', 'b']) studio.fail(id, 'Its disk is gone.', { missing: true });
  expect(openTitles()).toEqual(['“a” cannot be played', '“b” cannot be played']);
  // The file is back, but this alone does not close the notice: it is still open after the next
  // TAKE, in which the clip is hidden.
  studio.reopen('a', { missing: false, error: undefined });
  // Another scene, in which "a" is off and "b" no longer exists.
  studio.show({ ...clip('a'), visible: false });
  studio.take('interview');
  studio.settle();
  // "b" is in no canvas any more, so its notice has gone. "a" still exists but has not played
  // again, so its notice stays.
  expect(openTitles()).toEqual(['“a” cannot be played']);
  studio.show(clip('a'));
  studio.take('first');
  expect(openTitles()).toEqual([]);
});

test('songs that wait for Play when their disk is unplugged have no notice', () => {
  const songs = ['jingle', 'applause'].map((id) => ({ ...clip(id, { autoPlay: 'off' }), kind: 'audio' as const }));
  const studio = studioWith(...songs);
  studio.take();
  patch(studio.store, { isVero: true });
  // Both songs are on Vero, but with autoPlay off neither starts by itself. Only the one that was
  // played is missed by the audience when its file fails.
  studio.send('jingle', { type: 'play' });
  for (const { id } of songs) studio.fail(id, 'Its disk is gone.', { missing: true });
  expect(openNotices(studio.store.getState()).map(({ title }) => title)).toEqual(['“jingle” cannot be played']);
});

test('a clip has the same file and settings in all scenes, so choosing a scene changes nothing on Vero', () => {
  const studio = studioWith(clip('a'));
  const composition = cloneComposition(studio.store.getState());
  const scene = { id: 'second', name: 'Second', composition, createdAt: 0, updatedAt: 0 };
  // The clip is now in two places, the canvas of the open scene and the stored second scene, under
  // one id.
  patch(studio.store, { scenes: [scene], activeScene: 'first' });
  // Undo changes only the canvas.
  const changed = { ...clip('a', { rate: 2 }), filePath: '/before.mp4' };
  studio.show(changed);
  // Only the canvas was patched, yet the stored scene has the new file and rate too. Otherwise
  // choosing that scene would bring back the old ones.
  expect(studio.store.getState().scenes[0]?.composition.mediaSources).toEqual([changed]);
});

test('on a single screen, the clips of all scenes are ready', () => {
  const studio = studioWith();
  const composition = { ...cloneComposition(studio.store.getState()), mediaSources: [clip('a')] };
  patch(studio.store, { scenes: [{ id: 'second', name: 'Second', composition, createdAt: 0, updatedAt: 0 }] });
  // On two screens, a clip in a scene that is neither open nor on Vero gets no player.
  expect(studio.told()).toEqual([]);
  patch(studio.store, { studioScreenMode: 'single' });
  expect(studio.told()).toEqual(['a pauses at 0']);
  patch(studio.store, { studioScreenMode: 'studio' });
  // Back on two screens, the reason to keep the clip ready is gone, so its player closes again.
  expect(studio.told()).toEqual(['a ends']);
});

test('on two screens, the clips of the scene after the one on Vero are ready, as "Auto" needs them', () => {
  const studio = studioWith(clip('a'));
  const { activeScene } = studio.store.getState();
  const sceneWith = (id: string, file: string) => {
    const composition = { ...cloneComposition(studio.store.getState()), mediaSources: [clip(file)] };
    return { id, name: id, composition, createdAt: 0, updatedAt: 0 };
  };
  patch(studio.store, { scenes: [sceneWith(activeScene, 'a'), sceneWith('second', 'b'), sceneWith('third', 'c')] });
  // Nothing has been taken yet, so no scene comes next and only the clip on Preview is open.
  expect([...studio.opened.keys()]).toEqual(['a']);
  studio.take();
  // The TAKE puts the first scene on Vero, which makes the second one next. "c" is two scenes away
  // and stays closed.
  expect([...studio.opened.keys()]).toEqual(['a', 'b']);
  studio.told();
  // The operator opens that scene and deletes its clip.
  patch(studio.store, { activeScene: 'second', mediaSources: [] });
  // The open canvas counts for the second scene now, and it is empty. The patch did not remove the
  // clip from the list of scenes, but that copy must not keep "b" open.
  expect(studio.told()).toEqual(['b ends']);
});

test('the replays of a whole tournament do not all open with their scene', () => {
  // Has to come before the Studio is created, since hidden clips are opened one after another as
  // time passes.
  vi.useFakeTimers();
  const replays = Array.from({ length: 50 }, (_none, index) => ({ ...clip(`replay ${index}`), visible: false }));
  const studio = studioWith(...replays, clip('opener'));
  // The visible clip goes first although it is last in the list, and just one of the 50 hidden
  // replays opens with it.
  expect([...studio.opened.keys()]).toEqual(['opener', 'replay 0']);

  studio.send('replay 30', { type: 'play' });
  // Play cannot wait for its turn: it opens the player at once and starts it at the in point.
  expect(studio.told()).toContain('replay 30 plays from 2');
  studio.send('replay 40', { type: 'play' }, false);
  expect([...studio.opened.keys()]).toEqual(['opener', 'replay 0', 'replay 30', 'replay 40']);
  vi.advanceTimersByTime(3000);
  // Four players were open before, so three seconds have added two of the remaining replays.
  expect(studio.opened.size).toBe(6);

  const composition = cloneComposition(studio.store.getState());
  patch(studio.store, {
    scenes: [{ id: 'first', name: 'First', composition, createdAt: 0, updatedAt: 0 }],
    activeScene: 'second',
    mediaSources: [],
    studioScreenMode: 'single',
  });
  // Drops what the patch itself caused. From here on, the test checks that time alone opens or
  // closes nothing, now that the replays are in a scene that waits.
  studio.told();
  vi.advanceTimersByTime(100_000);
  expect(studio.told()).toEqual([]);
  vi.useRealTimers();
});
