import { createStore, type Store, watchFields } from '../../../store';
import {
  type MediaMetadata,
  type MediaSource,
  normalizeMediaMetadata,
  normalizeMediaPlaybackSettings,
} from '../../composition';
import type { Feeds } from '../../feeds';
import type { Program } from '../../program';
import type { StudioState } from '../../runtime';
import { patchRecord } from '../../scenes';
import type { Sound } from '../../sound';
import { mediaErrorMessage } from '../files/mediaFiles';
import { type ClipPlayer, createClipPlayer } from '../player/clipPlayer';
import { addressOf } from '../reader/readFile';
import {
  autoPlayCommands,
  inactiveCommands,
  type MediaCommand,
  mediaPlaybackRange,
  type Playable,
  rateOf,
  reduceMediaPlayback,
  type Transport,
} from '../transport/playback';
import { createClipChannels } from './clipChannels';
import { changeClipEverywhere, isInProduction } from './clipRecords';
import { type ClipUse, listClipUses } from './clipUses';
import { cueOf } from './cues';

type Given = {
  store: Store<StudioState>;
  program: Pick<Program, 'onAir' | 'takeOffAir' | 'untilShown'>;
  feeds: Pick<Feeds, 'setTrack'>;
  desk: Sound['desk'];
  addLog: (line: string) => void;
  /** A file that cannot be read may have gone. */
  isThere: (filePath: string) => Promise<boolean>;
};

type Running = { player: ClipPlayer; filePath: string; openedAtMs: number };

/** A disk that has hung for a moment is worth another try, a file that is damaged is not. */
const TRIES_AGAIN_AFTER_MS = 5000;

const metadataOf = ({ metadata }: MediaSource): MediaMetadata => normalizeMediaMetadata(metadata);
const hasSound = (source: MediaSource): boolean => source.kind === 'audio' || metadataOf(source).hasAudio;
const playableOf = (source: MediaSource): Playable => ({
  durationSec: metadataOf(source).durationSec,
  settings: normalizeMediaPlaybackSettings(source.settings),
});

/**
 * The clips that play or could. They follow the state and what is on air, so nobody tells them that a scene has changed.
 * Where a clip stands is kept here and not in the state: in Vero Mode every change of a layer is a TAKE.
 */
export const createRunningClips = ({ store, program, feeds, desk, addLog, isThere }: Given) => {
  const { onAir } = program;
  const transports = createStore<Readonly<Record<string, Transport>>>({});
  const channels = createClipChannels({ desk, addLog });
  const running = new Map<string, Running>();
  const lastKnown = new Map<string, MediaSource>();
  /** Plays on when Vero leaves it, for as long as a scene has it. */
  const kept = new Set<string>();
  let uses = new Map<string, ClipUse>();
  /** None before the first look: what is on air when the Studio opens does not arrive then. */
  let heldBefore: ReadonlySet<string> | undefined;

  const positionOf = ({ id, positionSec = 0 }: MediaSource): number =>
    running.get(id)?.player.positionSec() ?? transports.getState()[id]?.positionSec ?? positionSec;
  const transportOf = (source: MediaSource): Transport => ({
    playing: transports.getState()[source.id]?.playing ?? false,
    positionSec: positionOf(source),
  });
  const note = (id: string, state: Transport) =>
    transports.update((all) => {
      const noted = patchRecord(all[id] ?? state, state);
      return noted === all[id] ? all : { ...all, [id]: noted };
    });

  const listUses = () => listClipUses({ edited: store.getState(), onAir: onAir.getState(), keptIds: kept, lastKnown });

  const hide = (id: string) => {
    program.takeOffAir(id);
    store.update((state) => changeClipEverywhere(state, id, (source) => patchRecord(source, { visible: false })));
  };

  const carryOut = (source: MediaSource, command: MediaCommand, isDue?: Promise<void>) => {
    const { id } = source;
    const before = transportOf(source);
    const { state, seekTo, hide: hides } = reduceMediaPlayback(before, command, playableOf(source));
    const player = running.get(id)?.player;
    note(id, state);
    if (!state.playing) player?.stand(state.positionSec);
    else if (seekTo !== undefined || !before.playing) player?.start(seekTo, isDue);
    if (hides) hide(id);
  };

  const stopWith = (source: MediaSource, message?: string) => {
    if (message) addLog(message);
    note(source.id, { playing: false, positionSec: positionOf(source) });
    running.get(source.id)?.player.stand();
  };
  const fail = async (source: MediaSource, code: number) => {
    const { id, name, filePath = '' } = source;
    // Whoever looks for the file says that it is gone.
    if (!(await isThere(filePath)) || running.get(id)?.filePath !== filePath) return;
    if (performance.now() - (running.get(id)?.openedAtMs ?? 0) > TRIES_AGAIN_AFTER_MS)
      return openPlayer(source, filePath);
    const error = mediaErrorMessage(code, filePath);
    stopWith(source, `[media] ${name}: ${error}`);
    store.update((state) => changeClipEverywhere(state, id, (one) => patchRecord(one, { error })));
  };

  const openPlayer = (source: MediaSource, filePath: string) => {
    const { id, kind } = source;
    const before = running.get(id)?.player;
    const { playing, positionSec } = transportOf(source);
    const player = createClipPlayer({
      id,
      address: addressOf(filePath),
      hasPicture: kind === 'video',
      hasSound: hasSound(source),
      isReplacing: before !== undefined,
      audience: () => listUses().find((use) => use.source.id === id)?.audience ?? 'nobody',
      onTrack: (track) => {
        feeds.setTrack(id, track);
        before?.close();
      },
      onCuedTrack: (track) => feeds.setTrack(`${id}:cue`, track),
      onFailed: () => void fail(source, 3),
      onEnded: () => send(id, { type: 'ended' }),
      onError: (code) => void fail(source, code),
      onNotStarted: (message) => stopWith(source, `[media] ${source.name} could not start: ${message}`),
    });
    running.set(id, { player, filePath, openedAtMs: performance.now() });
    if (kind === 'audio') before?.close();
    if (playing) player.start(positionSec);
    else player.stand(positionSec);
  };

  const closePlayer = (id: string) => {
    const player = running.get(id)?.player;
    if (!player) return;
    note(id, { playing: false, positionSec: player.positionSec() });
    running.delete(id);
    player.close();
    feeds.setTrack(id, null);
  };

  const look = () => {
    uses = new Map(listUses().map((use) => [use.source.id, use]));
    for (const [id, { source }] of uses) {
      const { filePath = '', missing } = source;
      if (filePath && !missing && running.get(id)?.filePath !== filePath) openPlayer(source, filePath);
    }
  };

  /** Everything that follows from how the clips are used now. */
  const prepare = () => {
    look();
    for (const [id, use] of uses) {
      const { source } = use;
      const player = running.get(id)?.player;
      const media = playableOf(source);
      player?.setPace({
        rate: rateOf(source),
        endSec: mediaPlaybackRange(media.settings, media.durationSec).endSec || Number.POSITIVE_INFINITY,
      });
      player?.setSeen(use.isSeen);
      player?.setCue(source.missing ? undefined : cueOf(media, transportOf(source), use));
    }
    for (const id of [...running.keys()]) if (!uses.has(id)) closePlayer(id);
    channels.keep(
      [...uses.values()].flatMap(({ source: { id, name }, isActiveHere, isHeld }) => {
        const input = running.get(id)?.player.input;
        const isWanted = isActiveHere || isHeld || kept.has(id) || transports.getState()[id]?.playing;
        return input && isWanted ? { id, name, input } : [];
      }),
    );
    desk.reconcile();
  };

  const obey = (source: MediaSource, where: string, commands: readonly MediaCommand[], isDue?: Promise<void>) => {
    const told = commands.length > 0 ? ` - ${commands.map(({ type }) => type).join(', ')}` : '';
    addLog(`[media] ${source.name} ${where}${told}`);
    for (const command of commands) carryOut(source, command, isDue);
  };

  const follow = () => {
    const state = store.getState();
    for (const source of state.mediaSources) lastKnown.set(source.id, source);
    const before = uses;
    const next = listUses();
    const held = new Set(next.flatMap(({ source, isHeld }) => (isHeld ? source.id : [])));
    const left = [...(heldBefore ?? [])].flatMap((id) => (held.has(id) ? [] : (before.get(id)?.source ?? [])));
    const arrived = heldBefore ? next.filter(({ source, isOnAir }) => isOnAir && !heldBefore?.has(source.id)) : [];
    heldBefore = held;

    // Before its player would be closed.
    for (const source of left) obey(source, 'off air', inactiveCommands(playableOf(source).settings));
    for (const id of new Set([...held, ...kept, ...left.map((source) => source.id)])) {
      const source = lastKnown.get(id);
      const goesOn = source && playableOf(source).settings.onInactive === 'keep' && transportOf(source).playing;
      if (goesOn && isInProduction(state, id)) kept.add(id);
      else kept.delete(id);
    }
    look();
    // What stands ready for them is used now, and something else prepared afterwards.
    for (const { source, isEdited } of arrived) {
      const goesOn = isEdited && before.get(source.id)?.isEdited && transportOf(source).playing;
      obey(source, 'on air', goesOn ? [] : autoPlayCommands(playableOf(source).settings), program.untilShown());
    }
    prepare();
    for (const id of lastKnown.keys()) {
      if (uses.has(id) || isInProduction(state, id)) continue;
      lastKnown.delete(id);
      channels.forget(id);
    }
  };

  const send = (id: string, command: MediaCommand) => {
    const source = uses.get(id)?.source;
    if (!source) return;
    carryOut(source, command);
    prepare();
  };

  const stops = [watchFields(store, ['mediaSources', 'scenes', 'activeScene'], follow), onAir.subscribe(follow)];
  follow();

  return {
    transports,
    positionOf,
    /** As the production is written down. */
    withPositions: (state: StudioState): StudioState => ({
      ...state,
      mediaSources: state.mediaSources.map((source) => ({ ...source, positionSec: positionOf(source) })),
    }),
    send,
    sources: (): MediaSource[] => [...uses.values()].map(({ source }) => source),
    files: (): string[] => [...uses.values()].flatMap(({ source }) => source.filePath ?? []),
    /** Its file has come back: what could not be read is opened anew with the next change. */
    reopen: (id: string) => {
      const one = running.get(id);
      if (one) running.set(id, { ...one, filePath: '' });
    },
    stop: (id: string, message?: string) => {
      const source = uses.get(id)?.source;
      if (source) stopWith(source, message);
    },
    dispose: () => {
      for (const stop of stops) stop();
      channels.keep([]);
      for (const id of [...running.keys()]) closePlayer(id);
    },
  };
};
export type RunningClips = ReturnType<typeof createRunningClips>;
