import { WHOLE_COMPUTER } from '../../../../bridge/processAudio';
import { type Store, watch, watchFields } from '../../../store';
import { mediaOwnerIdOf } from '../../composition';
import type { OnAir } from '../../program';
import type { StudioState } from '../../runtime';
import { SYSTEM_AUDIO_CHANNEL as CHANNEL, COMPUTER_SOUND_CHANNEL, createMixerChannelRecord } from '../channels';
import { heardCompositions } from '../graph/routes';
import type { Desk } from '../inputs/desk';
import { keepTrying } from '../inputs/keepTrying';
import { INPUT_STOPPED, readFailure } from '../inputs/openDevice';
import type { CaptureProcessAudio } from '../inputs/processAudio';
import type { RouteGuard } from '../inputs/routeGuard';
import { createAssignedLoopback } from './assignedLoopback';
import {
  LOOPBACK,
  listShares,
  type Owner,
  originOf,
  pickSystemAudioOwner,
  type Share,
  SYSTEM_LOOPBACK,
} from './screenSoundOwner';
import { createSoundSwitch } from './soundSwitch';

type Watched<State> = Pick<Store<State>, 'getState' | 'subscribe'>;
type Given = Desk & {
  guard: RouteGuard;
  capture: CaptureProcessAudio | undefined;
  onAir: Watched<OnAir>;
  /** The sources whose pictures arrive, by their ids. */
  captured: Watched<Readonly<Record<string, unknown>>>;
  reconcile: () => void;
};

/** Also while it has stopped by itself. */
const hasComputerSound = ({ channels }: StudioState): boolean => channels[COMPUTER_SOUND_CHANNEL]?.connected === true;

/** The sound of the shared screens and windows. It follows the shares; nobody has to tell it of one. */
export const createScreenSound = (given: Given) => {
  const { store, channels, inputs, addLog, capture, onAir, captured } = given;
  const origins = createSoundSwitch();
  const opening = new Set<string>();
  /** Not asked for again until another share begins or the devices have changed. */
  const failed = new Set<string>();
  /** They have stopped by themselves, and come back. */
  const lost = new Set<string>();
  let shares: Share[] = [];
  let isDue = false;

  const readShares = (): Share[] => {
    const state = store.getState();
    const waiting = state.scenes.filter(({ id }) => id !== state.activeScene).map(({ composition }) => composition);
    const running = captured.getState();
    const found = listShares(
      [state, ...waiting],
      heardCompositions(onAir.getState()),
      (layer) => layer.id in running || mediaOwnerIdOf(layer) in running,
    );
    if (found.some(({ id }) => !shares.some((share) => share.id === id))) failed.clear();
    return found;
  };

  /** True when it runs, or nobody waits for it any more. */
  const open = async (origin: string, start: CaptureProcessAudio): Promise<boolean> => {
    const isShared = origin === SYSTEM_LOOPBACK;
    opening.add(origin);
    try {
      const input = await start(isShared ? WHOLE_COMPUTER : origin, () => lose(origin, start));
      lost.delete(origin);
      if (given.ended.aborted) input.stop();
      else origins.add(origin, input);
      if (isShared) addLog(`[system-audio] acquired system loopback. trackId=${input.id}`);
      return true;
    } catch (error) {
      if (!lost.has(origin)) {
        failed.add(origin);
        addLog(
          isShared
            ? `[system-audio] system loopback acquire FAILED: ${readFailure(error).message}`
            : '[audio] window audio unavailable - the share continues video-only.',
        );
      }
      return false;
    } finally {
      opening.delete(origin);
      followSoon();
    }
  };

  const lose = (origin: string, start: CaptureProcessAudio) => {
    lost.add(origin);
    origins.remove(origin);
    addLog(
      origin === SYSTEM_LOOPBACK
        ? '[system-audio] system loopback track ended - opening it again.'
        : '[audio] window audio has stopped - opening it again; nothing else is heard in its place.',
    );
    followSoon();
    void keepTrying(
      () => open(origin, start),
      () => lost.has(origin) && !given.ended.aborted,
    );
  };

  const keepOrigins = (wanted: ReadonlySet<string | undefined>) => {
    for (const origin of lost) if (!wanted.has(origin)) lost.delete(origin);
    for (const origin of origins.keys()) {
      if (wanted.has(origin)) continue;
      origins.remove(origin);
      if (shares.length > 0) continue;
      if (origin === SYSTEM_LOOPBACK)
        addLog('[system-audio] released system loopback (no active Screen Share remains).');
      if (origin === LOOPBACK)
        addLog(
          '[system-audio] device-loopback owner released - last Screen Share removed; saved selection kept for re-add.',
        );
    }
    for (const origin of wanted) {
      if (!origin || origin === LOOPBACK || !capture || origins.get(origin)) continue;
      if (![opening, failed, lost].some((some) => some.has(origin))) void open(origin, capture);
    }
  };

  const ownerKeyOf = ({ origin, kind }: Owner): string => {
    if (kind === 'bundled') return shares.find((share) => share.origin === origin)?.id ?? origin;
    return `${origin}:${(kind === 'loopback' && assigned.deviceInUse()) || origins.get(origin)?.id}`;
  };

  const pointChannelAt = (owner: Owner) => {
    const known = channels.get(CHANNEL);
    const error = lost.has(owner.origin) ? INPUT_STOPPED : undefined;
    const sourceId = error ? known?.sourceId : ownerKeyOf(owner);
    origins.choose(owner);
    if (known?.error !== error) channels.update(CHANNEL, { error });
    if (known?.sourceId !== sourceId || !known?.connected) {
      const running = { type: 'screen-audio', sourceId, connected: true, ownership: 'device-manager' } as const;
      channels.put(CHANNEL, createMixerChannelRecord({ ...channels.recall(CHANNEL), ...running }));
      addLog(
        `[audio-source] action=added channelType=screen-audio channel="${CHANNEL}" ${known ? 'reused' : 'created'} audioOwnerId=${sourceId} ownerKind=${owner.kind} trackId=${origins.get(owner.origin)?.id} (independent of Mic).`,
      );
    }
    inputs.set(CHANNEL, origins.input);
    given.reconcile();
  };

  const removeChannel = () => {
    inputs.set(CHANNEL, null);
    // While another origin is on its way the channel waits for it, with the fader and the mute that it has.
    if (opening.size > 0 || !channels.get(CHANNEL)) return;
    channels.remove(CHANNEL);
    if (shares.length === 0)
      addLog(
        `[audio-source] action=removed channelType=screen-audio channels="${CHANNEL}" reason=last-screen-share-deleted`,
      );
  };

  const markWindowsWithSound = () =>
    store.update((state) => {
      const screenShares = state.screenShares.map((layer) => {
        const { desktopSourceId: source = '' } = layer;
        // It keeps its sound while Computer Sound carries it, and on the way back from there.
        const isHeard = (layer.hasAudio === true && !failed.has(source)) || origins.get(source) !== undefined;
        const hasAudio = originOf(layer) === source && isHeard;
        if (hasAudio === Boolean(layer.hasAudio)) return layer;
        return { ...layer, hasAudio, audioChannel: hasAudio ? CHANNEL : undefined };
      });
      return screenShares.every((layer, index) => layer === state.screenShares[index])
        ? state
        : { ...state, screenShares };
    });

  let hadNeed = false;
  const syncScreenAudioChannel = () => {
    if (given.ended.aborted) return;
    shares = readShares();
    // Computer Sound already carries all of it.
    const hasNeed = shares.length > 0 && !hasComputerSound(store.getState());
    if (hasNeed && !hadNeed) assigned.restoreSaved();
    hadNeed = hasNeed;
    const wanted = new Set(hasNeed ? [LOOPBACK, ...shares.map(({ origin }) => origin)] : []);
    if (origins.get(LOOPBACK) || lost.has(LOOPBACK)) wanted.delete(SYSTEM_LOOPBACK);
    keepOrigins(wanted);
    const owner = pickSystemAudioOwner(shares, (origin) => origins.get(origin) !== undefined || lost.has(origin));
    if (owner) pointChannelAt(owner);
    else removeChannel();
    markWindowsWithSound();
  };

  // An operation may take several steps, as a layer and then its capture. Only its result counts.
  const followSoon = () => {
    if (isDue) return;
    isDue = true;
    queueMicrotask(() => {
      isDue = false;
      syncScreenAudioChannel();
    });
  };

  const assigned = createAssignedLoopback({
    ...given,
    origins,
    lost,
    hasShares: () => shares.length > 0,
    changed: followSoon,
  });
  const stops = [
    watchFields(store, ['screenShares', 'scenes', 'activeScene'], followSoon),
    onAir.subscribe(followSoon),
    captured.subscribe(followSoon),
    inputs.subscribe(followSoon),
    watch(store, hasComputerSound, followSoon),
  ];

  return {
    assignScreenShareAudioLoopback: assigned.assign,
    /** A device may have come that was away, or a sound server that was not there before. */
    followDevices: () => {
      assigned.followDevices();
      failed.clear();
      followSoon();
    },
    describe: () => ({
      activeScreenShares: shares.length,
      loopbackDeviceId: assigned.deviceInUse(),
      loopbackTrack: origins.get(LOOPBACK)?.track,
    }),
    dispose: () => {
      for (const stop of stops) stop();
      origins.input.stop();
    },
  };
};
export type ScreenSound = ReturnType<typeof createScreenSound>;
