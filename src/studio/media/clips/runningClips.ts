import { createStore, type Store, watch, watchFields } from '../../../store';
import { scenesSoon } from '../../capture';
import {
  type MediaPlaybackSettings,
  type MediaSource,
  normalizeMediaMetadata,
  normalizeMediaPlaybackSettings,
} from '../../composition';
import type { Feeds } from '../../feeds';
import type { Program } from '../../program';
import {
  isAtWork,
  isBroadcasting,
  isHoldingWebinar,
  type Notices,
  type StudioState,
  watchShowStart,
} from '../../runtime';
import {
  type Canvas,
  canvasesOf,
  findLayer,
  isAnotherScene,
  type Production,
  patchRecord,
  waitingScenes,
} from '../../scenes';
import type { Sound } from '../../sound';
import { mediaErrorMessage } from '../files/mediaFiles';
import {
  autoPlayCommands,
  hasEnded,
  isLooping,
  type MediaCommand,
  mediaPlaybackRange,
  playableOf,
  rateOf,
  reduceMediaPlayback,
  type Transport,
} from '../transport/playback';
import { createClipChannels } from './clipChannels';
import { createClipPlayers } from './clipPlayers';
import { changeClipEverywhere, withSettingsEverywhere } from './clipRecords';
import { type ClipsOnAir, type TakenOver, transportAfter } from './clipsOnAir';
import { type ClipUse, isActive, isOff, listClipUses } from './clipUses';
import { cueOf } from './cues';
import { decide, type Look, type Order } from './decide';
import { createEyes } from './eyes';

type Given = {
  store: Store<StudioState>;
  program: Pick<Program, 'onAir' | 'change' | 'untilShown'>;
  feeds: Pick<Feeds, 'setTrack' | 'setResting'>;
  mixer: Sound['mixer'];
  changeHistory: Canvas['changeHistory'];
  notices: Pick<Notices, 'showNoticeModal' | 'closeNoticeModal'>;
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

/** Opening a film keeps the page busy for a moment, and ten at once would hold up the picture. */
const WAITING_OPEN_APART_MS = 1500;

const hasSound = ({ kind, metadata }: MediaSource): boolean =>
  kind === 'audio' || normalizeMediaMetadata(metadata).hasAudio;

const isInProduction = (production: Production, id: string): boolean =>
  canvasesOf(production).some((canvas) => findLayer(canvas, 'mediaSources', id) !== undefined);

/** The clips that the production that is set aside has on Vero. */
const clipsAside = ({ setAside }: StudioState): ReadonlySet<string> =>
  new Set((setAside?.onAir?.composition ?? setAside)?.mediaSources.map(({ id }) => id));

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
  notices,
  addLog,
  isUnchanged,
  takenOver,
  createPlayer,
}: Given) => {
  const { onAir } = program;
  const eyes = createEyes({ store, program, changeHistory });
  const transports = createStore<Readonly<Record<string, Transport>>>({});
  const channels = createClipChannels({ mixer, addLog });
  const lastKnown = new Map<string, MediaSource>();
  /** Clips that play on after leaving Vero, for as long as a scene has them. */
  const kept = new Set(Object.entries(takenOver?.clips ?? {}).flatMap(([id, { isKept }]) => (isKept ? id : [])));
  const listUses = () => {
    const edited = store.getState();
    const taken = onAir.getState();
    const withinReach = scenesSoon(edited, taken);
    return listClipUses({ edited, onAir: taken, withinReach, keptIds: kept, lastKnown });
  };
  const usesNow = (): Look['uses'] => new Map(listUses().map((use) => [use.source.id, use]));
  const look = (): Look => ({
    system: store.getState().system,
    sceneId: onAir.getState().sceneId,
    uses: usesNow(),
    aside: clipsAside(store.getState()),
  });
  /** A clip that is on air when the Studio opens does not count as arriving. */
  let last = look();
  const sourceOf = (id: string): MediaSource | undefined => last.uses.get(id)?.source;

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

  /** The titles of the notices about clips that have failed on air. */
  const noticed = new Map<string, string>();
  const closeNotice = (id: string) => {
    const title = noticed.get(id);
    if (title) notices.closeNoticeModal(title);
    noticed.delete(id);
  };

  /** If viewers see or hear the clip now, a notice tells the operator, who may not look at its row. */
  const fail = (id: string, error: string, more: Pick<MediaSource, 'missing'> = {}) => {
    const use = last.uses.get(id);
    // Nobody misses a song that waits for Play.
    const isMissed = use?.source.kind === 'video' || transports.getState()[id]?.playing === true;
    stop(id, `: ${error}`);
    change(id, { ...more, error });
    if (use?.audience !== 'everybody' || !isMissed || !isAtWork(store.getState())) return;
    const title = `“${use.source.name}” cannot be played`;
    const text = more.missing ? error : `${error} Press Play to try again.`;
    noticed.set(id, title);
    notices.showNoticeModal({ title, text, isVerbatim: true });
  };

  /** The clip shows its first frame until `due` settles. */
  const carryOut = (source: MediaSource, command: MediaCommand, due?: Promise<void>) => {
    const { id } = source;
    const before = transportOf(source);
    const { state, seekTo, hide } = reduceMediaPlayback(before, command, playableOf(source));
    const player = players.get(id);
    if (command.type === 'ended' && !state.playing) channels.endSoloOf(id);
    note(id, state);
    if (!state.playing) player?.pause(state.positionSec);
    else if (seekTo !== undefined || !before.playing) player?.start(seekTo, due);
    if (hide && source.kind === 'video') eyes.close(source);
  };

  /** Viewers must not see the frame at which a film ended before it starts with this command. */
  const moveToStart = (source: MediaSource, command: MediaCommand) => {
    const { positionSec } = reduceMediaPlayback(transportOf(source), command, playableOf(source)).state;
    carryOut(source, { type: 'seek', positionSec });
  };
  /** Shows a clip that is off before it starts with this command. Returns whether that brings it on Vero. */
  const openEye = (use: ClipUse, command: MediaCommand): boolean => {
    const { source } = use;
    const comesOnVero = eyes.opensOnVero(source);
    moveToStart(source, command);
    // As if Vero had it already: the key says how it starts, and not its Auto Play.
    if (comesOnVero) last = { ...last, uses: new Map(last.uses).set(source.id, { ...use, isHeld: true }) };
    eyes.open(source);
    return comesOnVero;
  };

  /** A film that goes back to its start stands there before it is played, too. */
  const isOver = (film: MediaSource): boolean =>
    hasEnded(transportOf(film), playableOf(film)) &&
    (film.settings?.onEnd !== 'rewind' || transports.getState()[film.id] !== undefined);
  /** A film that holds its last frame must not cover the film or the person that has just come behind it. */
  const clearWay = (layerId: string) => eyes.clearWay(layerId, isOver);

  /** Whether Play shows a clip to viewers that was off until then, without a TAKE. */
  const showsOnVero = (id: string): boolean => {
    const use = last.uses.get(id);
    return use !== undefined && isOff(use) && eyes.opensOnVero(use.source);
  };
  /** `isChosen`: the keys belong to this clip. If it is off, it is visible when it starts. */
  const send = (id: string, command: MediaCommand, isChosen = true) => {
    const use = last.uses.get(id);
    if (!use) return;
    const { source } = use;
    const isStart = command.type === 'play' || command.type === 'restart';
    // Its file could not be read. Try again: the disk may be back.
    if (source.error && !source.missing && isStart) {
      players.reopen(id);
      change(id, { error: undefined });
      openPlayers();
    }
    const comesOnVero = isStart && isChosen && isOff(use) && openEye(use, command);
    carryOut(source, command, comesOnVero ? program.untilShown() : undefined);
    if (isStart && isChosen) clearWay(id);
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
      fail(id, mediaErrorMessage(code, filePath));
    },
    onNotStarted: (id, message) => stop(id, ` could not start: ${message}`),
  });

  let opensNext: ReturnType<typeof setTimeout> | undefined;
  /** Only Play, or an eye, needs its player. */
  const isResting = (use: ClipUse): boolean =>
    isOff(use) && !use.isNext && transports.getState()[use.source.id]?.playing !== true;
  /**
   * Opens a player for every clip in use. Those of waiting scenes open one after the other, the next scene's first. Then
   * follow the clips of the open scene that are off, such as the replays of a long day.
   */
  const openPlayers = () => {
    last = { ...last, uses: usesNow() };
    const uses = [...last.uses.values()];
    const atRest = uses.filter((use) => !use.isWaiting && isResting(use));
    for (const use of [...uses.filter((other) => !isResting(other)), ...atRest]) {
      const { id, filePath, missing, kind } = use.source;
      const isEarly = (use.isWaiting || atRest.includes(use)) && !players.get(id);
      if (!filePath || missing || (isEarly && opensNext)) continue;
      players.ensure({ id, filePath, hasPicture: kind === 'video', hasSound: hasSound(use.source) }, () =>
        transportOf(use.source),
      );
      if (!isEarly) continue;
      opensNext = setTimeout(() => {
        opensNext = undefined;
        prepare();
      }, WAITING_OPEN_APART_MS);
    }
  };

  /** Sets up the players and mixer channels for the way in which the clips are used now. */
  const prepare = () => {
    openPlayers();
    for (const [id, use] of last.uses) {
      const { source, isSeen } = use;
      const player = players.get(id);
      const media = playableOf(source);
      const { endSec } = mediaPlaybackRange(media.settings, media.durationSec);
      player?.setPace({ rate: rateOf(source), endSec: endSec || Number.POSITIVE_INFINITY });
      players.setSeen(id, isSeen);
      player?.setCue(source.missing ? undefined : cueOf(media, transportOf(source), use));
      if (!source.error && transportOf(source).playing) closeNotice(id);
    }
    for (const id of players.ids()) {
      if (last.uses.has(id)) continue;
      // A clip that has not been started yet stays so, and begins with the next show or recording.
      const state = transports.getState()[id];
      const positionSec = players.get(id)?.positionSec() ?? 0;
      if (state) note(id, { playing: state.playing && last.aside.has(id), positionSec });
      players.close(id);
    }
    channels.keep(
      [...last.uses.values()].flatMap(({ source: { id, name }, isActiveHere, isHeld }) => {
        const input = players.get(id)?.input;
        const isWanted = isActiveHere || isHeld || kept.has(id) || transports.getState()[id]?.playing;
        return input && isWanted ? { id, name, input } : [];
      }),
    );
    mixer.reconcile();
  };

  const obey = ({ source, what, commands }: Order, due?: Promise<void>) => {
    const told = commands.length > 0 ? ` - ${commands.map(({ type }) => type).join(', ')}` : '';
    addLog(`[media] ${source.name}: ${what}${told}`);
    for (const command of commands) carryOut(source, command, due);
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
      if (last.uses.has(id) || isInProduction(state, id) || (state.setAside && isInProduction(state.setAside, id)))
        continue;
      lastKnown.delete(id);
      channels.forget(id);
      closeNotice(id);
    }
  };

  const follow = () => {
    // Undo changes only the canvas, so the settings are copied to the other scenes here.
    store.update(withSettingsEverywhere);
    eyes.bringFilmsBack();
    if (isAnotherScene(onAir.getState().sceneId, last.sceneId))
      eyes.leaveScene(last.sceneId, (id) => last.uses.get(id)?.isOnAir === true, isOver);
    for (const source of store.getState().mediaSources) lastKnown.set(source.id, source);
    const before = last;
    last = look();
    const orders = decide(before, last, transports.getState());
    for (const order of orders) if (order.what !== 'on air') obey(order);
    const held = [...before.uses.values(), ...last.uses.values()].filter(({ isHeld }) => isHeld);
    keepPlaying(held.map(({ source }) => source.id));
    openPlayers();
    // Start these clips from their cues before `prepare` replaces the cues.
    const come = orders.filter(({ what }) => what === 'on air');
    for (const order of come) obey(order, program.untilShown());
    for (const { source, commands } of come) if (source.playsOnce && commands.length > 0) clearWay(source.id);
    prepare();
    forgetGone();
  };

  /** A film that was tried before shows where it will begin while viewers wait for the first destination. */
  const awaitShow = () => {
    if (isHoldingWebinar(store.getState())) return;
    for (const { source, isOnAir } of last.uses.values()) {
      const { settings } = playableOf(source);
      const [command] = autoPlayCommands(settings);
      const isStanding = source.kind === 'video' && !isLooping(settings) && !transportOf(source).playing;
      if (isOnAir && isStanding && command) moveToStart(source, command);
    }
    prepare();
  };
  const begin = (event: 'show' | 'recording') => {
    for (const order of decide(last, last, transports.getState(), event)) obey(order);
    prepare();
  };
  /** Off Vero, and no longer at its first picture: somebody has seen it. */
  const isLeftOver = (film: MediaSource): boolean => {
    const { settings, durationSec } = playableOf(film);
    return !last.uses.get(film.id)?.isOnAir && positionOf(film) > mediaPlaybackRange(settings, durationSec).startSec;
  };
  const startShow = () => {
    // The audience of a webinar is there already.
    if (isHoldingWebinar(store.getState())) return;
    eyes.beginShow(isLeftOver);
    begin('show');
  };
  /** The loops that a broadcast has started already go on. */
  const startRecording = (isRunning: boolean) => {
    if (isRunning && !isBroadcasting(store.getState())) begin('recording');
  };

  const takeOver = ({ clips, toldForMs }: TakenOver) => {
    const state = store.getState();
    const waiting = waitingScenes(state).map(({ composition }) => composition);
    const canvases = [...waiting, onAir.getState().composition, state];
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
        [...last.uses.values()]
          .filter(({ source, isHeld }) => isHeld || kept.has(source.id))
          .map(({ source, isHeld }) => [source.id, { ...transportOf(source), isKept: !isHeld }]),
      ),
    /** The films that play on Vero, but for loops: how much of each has played, and how long it is. */
    filmsOnVero: (): { playedSec: number; lengthSec: number }[] =>
      [...last.uses.values()].flatMap(({ source, isOnAir }) => {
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
    showsOnVero,
    clearWay,
    send,
    fail,
    change,
    /** Also works for a clip that only Vero has, e.g. to let it loop. */
    setUp: (id: string, patch: Partial<MediaPlaybackSettings>) => {
      const source = sourceOf(id);
      if (!source) return;
      change(id, { settings: normalizeMediaPlaybackSettings({ ...source.settings, ...patch }) });
      prepare();
    },
    /** The clips that play or could play. */
    sources: (): MediaSource[] => [...last.uses.values()].map(({ source }) => source),
    /** Opens the clip's file again. The clip continues where it was. */
    reopen: (id: string, fields: Partial<MediaSource>) => {
      players.reopen(id);
      change(id, fields);
      prepare();
    },
    dispose: () => {
      for (const end of stops) end();
      clearTimeout(opensNext);
      channels.keep([]);
      for (const id of players.ids()) players.close(id);
    },
  };
};
export type RunningClips = ReturnType<typeof createRunningClips>;
