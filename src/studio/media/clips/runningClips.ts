import { createStore, type Store, watch, watchFields } from '../../../store';
import { scenesWithinReach } from '../../capture';
import {
  type Composition,
  type MediaMetadata,
  type MediaPlaybackSettings,
  type MediaSource,
  normalizeMediaMetadata,
  normalizeMediaPlaybackSettings,
} from '../../composition';
import type { Feeds } from '../../feeds';
import type { Program } from '../../program';
import { isAtWork, isBroadcasting, isHoldingWebinar, type StudioState, watchShowStart } from '../../runtime';
import { type Canvas, changeLayer, findLayer, isAnotherScene, patchRecord, sceneFollowing } from '../../scenes';
import type { Sound } from '../../sound';
import { mediaErrorMessage } from '../files/mediaFiles';
import {
  autoPlayCommands,
  inactiveCommands,
  isAutoPlayDue,
  isLooping,
  type MediaCommand,
  mediaPlaybackRange,
  type Occasion,
  type Playable,
  rateOf,
  reduceMediaPlayback,
  type Transport,
} from '../transport/playback';
import { createClipChannels } from './clipChannels';
import { createClipPlayers } from './clipPlayers';
import {
  changeClipEverywhere,
  clipsInProduction,
  isInProduction,
  withFilmsBack,
  withSceneChanged,
  withSettingsEverywhere,
} from './clipRecords';
import { type ClipsOnAir, type TakenOver, transportAfter } from './clipsOnAir';
import { type ClipUse, isActive, listClipUses } from './clipUses';
import { cueOf } from './cues';

type Given = {
  store: Store<StudioState>;
  program: Pick<Program, 'onAir' | 'change' | 'untilShown'>;
  feeds: Pick<Feeds, 'setTrack' | 'setResting'>;
  mixer: Sound['mixer'];
  changeHistory: Canvas['changeHistory'];
  addLog: (line: string) => void;
  /** Whether the file is still there, as it was when it was opened. */
  isUnchanged: (filePath: string) => Promise<boolean>;
  takenOver?: TakenOver;
  createPlayer?: Parameters<typeof createClipPlayers>[0]['createPlayer'];
};

const FOLLOWED = [
  'mediaSources',
  'scenes',
  'activeScene',
  'studioScreenMode',
  'veroSync',
  'contributorSession',
] as const;

/** Another film on Vero is one that has just come there, even if it has taken the place of the old one. */
const isOtherFile = (before: ClipUse | undefined, { filePath }: MediaSource): boolean =>
  before !== undefined && before.source.filePath !== filePath;

const metadataOf = ({ metadata }: MediaSource): MediaMetadata => normalizeMediaMetadata(metadata);
const hasSound = (source: MediaSource): boolean => source.kind === 'audio' || metadataOf(source).hasAudio;
const playableOf = (source: MediaSource): Playable => ({
  durationSec: metadataOf(source).durationSec,
  settings: normalizeMediaPlaybackSettings(source.settings),
});

/**
 * The clips that play or could play. They follow the state and what is on air, so nothing has to tell them of a change
 * of scene. Positions are kept here and not in the state: in Vero Mode every change of a layer is a TAKE.
 */
export const createRunningClips = ({
  store,
  program,
  feeds,
  mixer,
  changeHistory,
  addLog,
  isUnchanged,
  takenOver,
  createPlayer,
}: Given) => {
  const { onAir } = program;
  const transports = createStore<Readonly<Record<string, Transport>>>({});
  const channels = createClipChannels({ mixer, addLog });
  const lastKnown = new Map<string, MediaSource>();
  /** Clips that play on after leaving Vero, for as long as a scene has them. */
  const kept = new Set(Object.entries(takenOver?.clips ?? {}).flatMap(([id, { isKept }]) => (isKept ? id : [])));
  /** Clips that have played to their end and have not been started again. */
  const ended = new Set<string>();
  let uses = new Map<string, ClipUse>();
  /** `undefined` before the first look: a clip that is on air when Studio opens does not count as arriving. */
  let heldBefore: ReadonlySet<string> | undefined;
  let sceneBefore = onAir.getState().sceneId;
  let systemBefore = store.getState().system;
  /** The clips that played on Vero when the other production was set aside. Only they play again when it is back. */
  let playedAside: ReadonlySet<string> = new Set();
  /**
   * Clips that were added during a broadcast, or came to the scene on Vero while it had an audience. They do not come
   * back by themselves: the replays of a match would play together.
   */
  const addedLive = new Set<string>();
  /** Every clip that a scene has had, with its file. */
  const met = new Map<string, string | undefined>();
  /** The clip that a press of Play or Restart is just bringing back on Vero: the key says how it starts. */
  let startedByKey: string | undefined;

  const listUses = () => {
    const edited = store.getState();
    const taken = onAir.getState();
    const next = sceneFollowing(edited.scenes, taken.sceneId);
    // The record of the scene on the canvas is old. The canvas itself counts anyway.
    const isWaiting = next !== undefined && next.id !== edited.activeScene;
    const withinReach = [...scenesWithinReach(edited), ...(isWaiting ? [next.composition] : [])];
    return listClipUses({ edited, onAir: taken, withinReach, keptIds: kept, lastKnown });
  };
  const sourceOf = (id: string): MediaSource | undefined => uses.get(id)?.source;

  const positionOf = ({ id, positionSec = 0 }: MediaSource): number =>
    players.get(id)?.positionSec() ?? transports.getState()[id]?.positionSec ?? positionSec;
  const transportOf = (source: MediaSource): Transport => ({
    playing: transports.getState()[source.id]?.playing ?? false,
    positionSec: positionOf(source),
  });
  const note = (id: string, state: Transport) =>
    transports.update((all) => {
      const noted = patchRecord(all[id] ?? state, state);
      return noted === all[id] ? all : { ...all, [id]: noted };
    });

  const change = (id: string, fields: Partial<MediaSource>) => {
    const known = lastKnown.get(id);
    // It may be in no scene that is open.
    if (known) lastKnown.set(id, patchRecord(known, fields));
    store.update((state) => changeClipEverywhere(state, id, (source) => patchRecord(source, fields)));
  };

  const stop = (id: string, line?: string) => {
    const source = sourceOf(id);
    if (!source) return;
    if (line) addLog(`[media] ${source.name}${line}`);
    note(id, { playing: false, positionSec: positionOf(source) });
    players.get(id)?.pause();
  };

  /** For a clip that gets another file. */
  const rewind = (id: string) => {
    note(id, { playing: false, positionSec: 0 });
    players.get(id)?.pause(0);
    ended.delete(id);
  };

  /** The clip shows its first frame until `due` settles. */
  const carryOut = (source: MediaSource, command: MediaCommand, due?: Promise<void>) => {
    const { id } = source;
    const before = transportOf(source);
    const { state, seekTo, hide } = reduceMediaPlayback(before, command, playableOf(source));
    const player = players.get(id);
    if (command.type === 'ended' && !state.playing) {
      ended.add(id);
      channels.endSoloOf(id);
    } else ended.delete(id);
    note(id, state);
    if (!state.playing) player?.pause(state.positionSec);
    else if (seekTo !== undefined || !before.playing) player?.start(seekTo, due);
    if (hide && source.kind === 'video') closeEye(source);
  };

  /** Changes one scene wherever it is: on Vero, on the canvas with its steps of undo, and in the list. */
  const changeScene = (sceneId: string, edit: <Canvas extends Composition>(canvas: Canvas) => Canvas) => {
    if (onAir.getState().sceneId === sceneId) program.change(edit);
    if (store.getState().activeScene === sceneId) changeHistory(edit);
    store.update((state) => withSceneChanged(state, sceneId, edit));
  };
  const setEye = (sceneId: string, id: string, eye: Pick<MediaSource, 'visible' | 'isOver'>) =>
    changeScene(sceneId, (canvas) => changeLayer(canvas, 'mediaSources', id, (one) => patchRecord(one, eye)));

  /**
   * Hides a film that has ended on Vero, but not its copies in other scenes. One that only Preview shows is hidden if it
   * is played by hand: the others begin when they come on Vero.
   */
  const closeEye = (source: MediaSource) => {
    const { id } = source;
    const { composition, sceneId } = onAir.getState();
    const beginsByItself = playableOf(source).settings.autoPlay !== 'off';
    const taken = findLayer(composition, 'mediaSources', id);
    if (taken && isActive(taken)) setEye(sceneId, id, { visible: false, isOver: beginsByItself && !addedLive.has(id) });
    else if (!beginsByItself) setEye(store.getState().activeScene, id, { visible: false, isOver: false });
  };
  /** Viewers must not see the frame at which a film ended before it starts with this command. */
  const moveToStart = (source: MediaSource, command: MediaCommand) => {
    const { positionSec } = reduceMediaPlayback(transportOf(source), command, playableOf(source)).state;
    carryOut(source, { type: 'seek', positionSec });
  };
  /**
   * Shows a film that hides itself at its end again, in the scene of the clip to which the keys belong. Returns whether
   * it has come back on Vero.
   */
  const openEye = (source: MediaSource, command: MediaCommand): boolean => {
    const { id, kind } = source;
    const media = playableOf(source);
    const state = store.getState();
    const { composition, sceneId } = onAir.getState();
    const onCanvas = findLayer(state, 'mediaSources', id);
    const shown = onCanvas ?? findLayer(composition, 'mediaSources', id);
    if (kind !== 'video' || media.settings.onEnd !== 'hide' || shown?.visible !== false) return false;
    moveToStart(source, command);
    startedByKey = id;
    setEye(onCanvas ? state.activeScene : sceneId, id, { visible: true, isOver: false });
    startedByKey = undefined;
    return uses.get(id)?.isOnAir === true;
  };

  /** `isChosen`: the keys belong to this clip. If it has hidden itself, it is visible again when it starts. */
  const send = (id: string, command: MediaCommand, isChosen = true) => {
    const source = sourceOf(id);
    if (!source) return;
    const isStart = command.type === 'play' || command.type === 'restart';
    // Its file could not be read. Try again: the disk may be back.
    if (source.error && !source.missing && isStart) {
      players.reopen(id);
      change(id, { error: undefined });
      openPlayers();
    }
    const isBack = isStart && isChosen && openEye(source, command);
    carryOut(source, command, isBack ? program.untilShown() : undefined);
    prepare();
  };

  const players = createClipPlayers({
    feeds,
    createPlayer,
    audienceOf: (id) => listUses().find(({ source }) => source.id === id)?.audience ?? 'nobody',
    onEnded: (id) => send(id, { type: 'ended' }),
    onError: async (id, code) => {
      const filePath = sourceOf(id)?.filePath ?? '';
      // If the file has gone or changed, `followFiles` deals with it.
      if (!(await isUnchanged(filePath)) || sourceOf(id)?.filePath !== filePath) return;
      if (players.retry(id)) return prepare();
      const error = mediaErrorMessage(code, filePath);
      stop(id, `: ${error}`);
      change(id, { error });
    },
    onNotStarted: (id, message) => stop(id, ` could not start: ${message}`),
  });

  /** Opens a player for every clip in use. */
  const openPlayers = () => {
    uses = new Map(listUses().map((use) => [use.source.id, use]));
    for (const [id, { source }] of uses) {
      const { filePath, missing, kind } = source;
      const wanted = { id, hasPicture: kind === 'video', hasSound: hasSound(source) };
      if (filePath && !missing) players.ensure({ ...wanted, filePath }, () => transportOf(source));
    }
  };

  /** Sets up the players and mixer channels for the way in which the clips are used now. */
  const prepare = () => {
    openPlayers();
    for (const [id, use] of uses) {
      const { source, isSeen } = use;
      const player = players.get(id);
      const media = playableOf(source);
      const { endSec } = mediaPlaybackRange(media.settings, media.durationSec);
      player?.setPace({ rate: rateOf(source), endSec: endSec || Number.POSITIVE_INFINITY });
      players.setSeen(id, isSeen);
      player?.setCue(source.missing ? undefined : cueOf(media, transportOf(source), use));
    }
    for (const id of players.ids()) {
      if (uses.has(id)) continue;
      // A clip that has not been started yet stays so, and begins with the next show or recording.
      if (transports.getState()[id]) note(id, { playing: false, positionSec: players.get(id)?.positionSec() ?? 0 });
      players.close(id);
    }
    channels.keep(
      [...uses.values()].flatMap(({ source: { id, name }, isActiveHere, isHeld }) => {
        const input = players.get(id)?.input;
        const isWanted = isActiveHere || isHeld || kept.has(id) || transports.getState()[id]?.playing;
        return input && isWanted ? { id, name, input } : [];
      }),
    );
    mixer.reconcile();
  };

  const obey = (source: MediaSource, where: string, commands: readonly MediaCommand[], due?: Promise<void>) => {
    const told = commands.length > 0 ? ` - ${commands.map(({ type }) => type).join(', ')}` : '';
    addLog(`[media] ${source.name} ${where}${told}`);
    for (const command of commands) carryOut(source, command, due);
  };

  /** A film that begins with its scene is visible again once that scene has left Vero. */
  const bringFilmsBack = () => {
    const { composition, sceneId: takenId } = onAir.getState();
    const isOverOnVero = (id: string) => findLayer(composition, 'mediaSources', id)?.isOver === true;
    const { activeScene, scenes, mediaSources } = store.getState();
    const waiting = scenes.filter(({ id }) => id !== activeScene);
    const canvases = [
      { sceneId: activeScene, clips: mediaSources },
      ...waiting.map((scene) => ({ sceneId: scene.id, clips: scene.composition.mediaSources })),
    ];
    for (const { sceneId, clips } of canvases) {
      const stays = (id: string) => !isAnotherScene(sceneId, takenId) && isOverOnVero(id);
      if (clips.some(({ id, isOver }) => isOver && !stays(id))) changeScene(sceneId, withFilmsBack(stays));
    }
  };

  /** The scene is still on Vero, but the operator has switched off the clip itself. */
  const isSwitchedOff = (id: string): boolean => {
    const there = findLayer(onAir.getState().composition, 'mediaSources', id);
    return there !== undefined && !isActive(there) && there.settings?.muteWhenHidden !== false;
  };
  const keepPlaying = (ids: readonly string[]) => {
    for (const id of new Set([...ids, ...kept])) {
      const source = lastKnown.get(id);
      const isMeant = source && playableOf(source).settings.onInactive === 'keep' && !isSwitchedOff(id);
      const goesOn = isMeant && transportOf(source).playing;
      if (goesOn && isInProduction(store.getState(), id)) kept.add(id);
      else kept.delete(id);
    }
  };
  const forgetGone = () => {
    const state = store.getState();
    for (const id of lastKnown.keys()) {
      if (uses.has(id) || isInProduction(state, id) || (state.setAside && isInProduction(state.setAside, id))) continue;
      lastKnown.delete(id);
      channels.forget(id);
    }
  };

  /** Lets the clips on Vero begin for which this is the occasion. */
  const begin = (occasionOf: (id: string) => Occasion | undefined, before = uses, due?: () => Promise<void>) => {
    for (const [id, { source, isOnAir }] of uses) {
      const occasion = isOnAir ? occasionOf(id) : undefined;
      if (!occasion) continue;
      const { settings } = playableOf(source);
      const clip = {
        kind: source.kind,
        isHeard: before.get(id)?.audience === 'everybody',
        hasEnded: ended.has(id),
        isUntouched: transports.getState()[id] === undefined,
      };
      const isDue = isAutoPlayDue(occasion, clip, transportOf(source), settings);
      if (isDue) obey(source, 'on air', autoPlayCommands(settings), due?.());
      else if (occasion === 'arrival') obey(source, 'on air', []);
    }
  };

  const meetNewClips = () => {
    const state = store.getState();
    // A test recording is no show: films that are added then belong to their scenes.
    const isLive = heldBefore !== undefined && isBroadcasting(state);
    const clips = [state, state.setAside].flatMap((canvases) => (canvases ? clipsInProduction(canvases) : []));
    /** In the copies of a scene, "Replace" gives the old film another id. */
    const hasOtherId = (filePath?: string) =>
      clips.some((one) => met.get(one.id) === filePath && one.filePath !== filePath && !addedLive.has(one.id));
    for (const { id, filePath } of clips) if (isLive && !met.has(id) && !hasOtherId(filePath)) addedLive.add(id);
    for (const { id, filePath } of clips) met.set(id, filePath);
  };

  const playingOnVero = (): ReadonlySet<string> =>
    new Set([...uses].flatMap(([id, { source, isOnAir }]) => (isOnAir && transportOf(source).playing ? id : [])));

  const follow = () => {
    meetNewClips();
    // Undo changes only the canvas, so the settings are copied to the other scenes here.
    store.update(withSettingsEverywhere);
    bringFilmsBack();
    for (const source of store.getState().mediaSources) lastKnown.set(source.id, source);
    const before = uses;
    const next = listUses();
    const held = new Set(next.flatMap(({ source, isHeld }) => (isHeld ? source.id : [])));
    const known = heldBefore ?? held;
    const left = [...known].flatMap((id) => (held.has(id) ? [] : (lastKnown.get(id) ?? before.get(id)?.source ?? [])));
    const { sceneId } = onAir.getState();
    const isNewScene = isAnotherScene(sceneId, sceneBefore);
    const { system } = store.getState();
    const returning = system === systemBefore ? undefined : playedAside;
    if (returning) playedAside = playingOnVero();
    const replaced = new Set(
      next.flatMap(({ source }) => (isOtherFile(before.get(source.id), source) ? source.id : [])),
    );
    const occasionOf = (id: string): Occasion | undefined => {
      if (id === startedByKey) return undefined;
      if (!known.has(id) && returning && !returning.has(id)) return undefined;
      if (!known.has(id) || replaced.has(id)) return 'arrival';
      return isNewScene ? 'scene' : undefined;
    };
    if (sceneId === sceneBefore && isAtWork(store.getState()))
      for (const id of held) if (!known.has(id) && id !== startedByKey) addedLive.add(id);
    heldBefore = held;
    sceneBefore = sceneId;
    systemBefore = system;

    for (const source of left)
      if (transports.getState()[source.id]) obey(source, 'off air', inactiveCommands(playableOf(source).settings));
    keepPlaying([...held, ...left.map(({ id }) => id)]);
    for (const id of replaced) rewind(id);
    openPlayers();
    // Start these clips from their cues before `prepare` replaces the cues.
    begin(occasionOf, before, program.untilShown);
    prepare();
    forgetGone();
  };

  /** A film that was tried before shows where it will begin while viewers wait for the first destination. */
  const awaitShow = () => {
    if (isHoldingWebinar(store.getState())) return;
    for (const { source, isOnAir } of uses.values()) {
      const { settings } = playableOf(source);
      const [command] = autoPlayCommands(settings);
      const isStanding = source.kind === 'video' && !isLooping(settings) && !transportOf(source).playing;
      if (isOnAir && isStanding && command) moveToStart(source, command);
    }
    prepare();
  };
  const startShow = () => {
    // The audience of a webinar is there already.
    if (isHoldingWebinar(store.getState())) return;
    changeScene(onAir.getState().sceneId, withFilmsBack());
    addedLive.clear();
    begin(() => 'show');
    prepare();
  };
  /** The loops that a broadcast has started already go on. */
  const startRecording = (isRunning: boolean) => {
    if (!isRunning || isBroadcasting(store.getState())) return;
    begin(() => 'recording');
    prepare();
  };

  const takeOver = ({ clips, toldForMs }: TakenOver) => {
    const { scenes, mediaSources } = store.getState();
    const canvases = [...scenes.map(({ composition }) => composition), onAir.getState().composition, { mediaSources }];
    for (const source of canvases.flatMap((canvas) => canvas.mediaSources)) {
      const before = clips[source.id];
      if (!before) continue;
      lastKnown.set(source.id, source);
      note(source.id, transportAfter(before, source, playableOf(source), toldForMs));
    }
  };
  if (takenOver) takeOver(takenOver);

  const stops = [
    watchFields(store, FOLLOWED, follow),
    onAir.subscribe(follow),
    watchShowStart(store, { onPress: awaitShow, onStart: startShow }, takenOver?.hasBegun),
    watch(store, (state) => state.isRecordingLocal || isHoldingWebinar(state), startRecording),
  ];
  follow();

  return {
    transports,
    positionOf,
    /** For a page that takes over the broadcast from this one. */
    moment: (): ClipsOnAir =>
      Object.fromEntries(
        [...uses.values()]
          .filter(({ source, isHeld }) => isHeld || kept.has(source.id))
          .map(({ source, isHeld }) => [source.id, { ...transportOf(source), isKept: !isHeld }]),
      ),
    /** The films that play on Vero, but for loops: how much of each has played, and how long it is. */
    filmsOnVero: (): { playedSec: number; lengthSec: number }[] =>
      [...uses.values()].flatMap(({ source, isOnAir }) => {
        const { settings, durationSec } = playableOf(source);
        const { playing, positionSec } = transportOf(source);
        if (!isOnAir || !playing || source.kind !== 'video' || isLooping(settings)) return [];
        const { startSec, endSec } = mediaPlaybackRange(settings, durationSec);
        const rate = rateOf(source);
        return { playedSec: (positionSec - startSec) / rate, lengthSec: (endSec - startSec) / rate };
      }),
    /** The state with the current positions, for saving. */
    withPositions: (state: StudioState): StudioState =>
      [...lastKnown.keys()].reduce(
        (written, id) =>
          changeClipEverywhere(written, id, (source) => patchRecord(source, { positionSec: positionOf(source) })),
        state,
      ),
    send,
    stop,
    change,
    /** Also works for a clip that only Vero has, e.g. to let it loop. */
    setUp: (id: string, patch: Partial<MediaPlaybackSettings>) => {
      const source = sourceOf(id);
      if (!source) return;
      change(id, { settings: normalizeMediaPlaybackSettings({ ...source.settings, ...patch }) });
      prepare();
    },
    /** The clips that play or could play. */
    sources: (): MediaSource[] => [...uses.values()].map(({ source }) => source),
    /** Opens the clip's file again. The clip continues where it was. */
    reopen: (id: string, fields: Partial<MediaSource>) => {
      players.reopen(id);
      change(id, fields);
      prepare();
    },
    dispose: () => {
      for (const end of stops) end();
      channels.keep([]);
      for (const id of players.ids()) players.close(id);
    },
  };
};
export type RunningClips = ReturnType<typeof createRunningClips>;
