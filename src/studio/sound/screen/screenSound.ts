import { WHOLE_COMPUTER } from '../../../../bridge/processAudio';
import { type Store, watchFields } from '../../../store';
import { mediaOwnerIdOf } from '../../composition';
import type { OnAir } from '../../program';
import { SYSTEM_AUDIO_CHANNEL as CHANNEL, COMPUTER_SOUND_CHANNEL, createMixerChannelRecord } from '../channels';
import { heardCompositions } from '../graph/routes';
import type { Desk } from '../inputs/desk';
import { readFailure } from '../inputs/openDevice';
import type { CaptureProcessAudio } from '../inputs/processAudio';
import type { RouteGuard } from '../inputs/routeGuard';
import { createAssignedLoopback } from './assignedLoopback';
import {
  LOOPBACK,
  listShares,
  type Owner,
  pickSystemAudioOwner,
  type SoundingShare,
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

/** The sound of the shared screens and windows. It follows the shares; nobody has to tell it of one. */
export const createScreenSound = (given: Given) => {
  const { store, channels, inputs, addLog, capture, onAir, captured } = given;
  const origins = createSoundSwitch();
  /** For each screen or window, whether the operator wanted its sound when they shared it. */
  const wishes = new Map<string, boolean>();
  const opening = new Set<string>();
  /** Not asked for again until the next share begins. */
  const failed = new Set<string>();
  let shares: SoundingShare[] = [];
  let isDue = false;

  const originOf = (desktopSourceId: string) => {
    if (!wishes.get(desktopSourceId)) return undefined;
    return desktopSourceId.startsWith('window:') && !failed.has(desktopSourceId) ? desktopSourceId : SYSTEM_LOOPBACK;
  };

  const readShares = (): SoundingShare[] => {
    const state = store.getState();
    const waiting = state.scenes.filter(({ id }) => id !== state.activeScene).map(({ composition }) => composition);
    const running = captured.getState();
    const found = listShares(
      [state, ...waiting],
      heardCompositions(onAir.getState()),
      (layer) => layer.id in running || mediaOwnerIdOf(layer) in running,
    );
    for (const source of wishes.keys())
      if (!found.some((share) => share.desktopSourceId === source)) wishes.delete(source);
    for (const { desktopSourceId } of found) {
      if (wishes.has(desktopSourceId)) continue;
      wishes.set(desktopSourceId, state.screenShareSound);
      failed.delete(desktopSourceId);
      failed.delete(SYSTEM_LOOPBACK);
    }
    return found.map((share) => ({ ...share, origin: originOf(share.desktopSourceId) }));
  };

  const open = async (origin: string, start: CaptureProcessAudio) => {
    const isShared = origin === SYSTEM_LOOPBACK;
    const giveUp = (line: string) => {
      addLog(line);
      failed.add(origin);
      origins.remove(origin);
      followSoon();
    };
    const windowIsSilent =
      '[audio] window audio unavailable - the share continues video-only; System Audio falls back to the shared loopback.';
    opening.add(origin);
    try {
      const input = await start(isShared ? WHOLE_COMPUTER : origin, () =>
        giveUp(isShared ? '[system-audio] system loopback track ended - System Audio disconnected.' : windowIsSilent),
      );
      if (given.ended.aborted) return input.stop();
      origins.add(origin, input);
      if (isShared) addLog(`[system-audio] acquired system loopback. trackId=${input.id}`);
      followSoon();
    } catch (error) {
      giveUp(
        isShared ? `[system-audio] system loopback acquire FAILED: ${readFailure(error).message}` : windowIsSilent,
      );
    } finally {
      opening.delete(origin);
    }
  };

  const keepOrigins = (wanted: ReadonlySet<string | undefined>) => {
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
      if (!origin || origin === LOOPBACK || !capture) continue;
      if (!origins.get(origin) && !opening.has(origin) && !failed.has(origin)) void open(origin, capture);
    }
  };

  const ownerKeyOf = ({ origin, kind }: Owner): string => {
    if (kind === 'bundled') return shares.find((share) => share.origin === origin)?.id ?? origin;
    return `${origin}:${(kind === 'loopback' && assigned.deviceInUse()) || origins.get(origin)?.id}`;
  };

  const pointChannelAt = (owner: Owner) => {
    const [known, sourceId] = [channels.get(CHANNEL), ownerKeyOf(owner)];
    origins.choose(owner);
    if (known?.sourceId !== sourceId || !known.connected) {
      const running = { type: 'screen-audio', sourceId, connected: true, ownership: 'device-manager' } as const;
      channels.put(CHANNEL, createMixerChannelRecord({ ...known, ...running }));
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
        const source = layer.desktopSourceId ?? '';
        // It keeps its sound while Computer Sound carries it, and on the way back from there.
        const hasAudio = originOf(source) === source && (layer.hasAudio === true || origins.get(source) !== undefined);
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
    const hasNeed = shares.length > 0 && !inputs.get(COMPUTER_SOUND_CHANNEL);
    if (hasNeed && !hadNeed) assigned.restoreSaved();
    hadNeed = hasNeed;
    const wanted = new Set(hasNeed ? [LOOPBACK, ...shares.map(({ origin }) => origin)] : []);
    if (origins.get(LOOPBACK)) wanted.delete(SYSTEM_LOOPBACK);
    keepOrigins(wanted);
    const owner = pickSystemAudioOwner(shares, (origin) => origins.get(origin) !== undefined);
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
    hasShares: () => shares.length > 0,
    changed: followSoon,
  });
  const stops = [
    watchFields(store, ['screenShares', 'scenes', 'activeScene'], followSoon),
    onAir.subscribe(followSoon),
    captured.subscribe(followSoon),
    inputs.subscribe(followSoon),
  ];

  return {
    assignScreenShareAudioLoopback: assigned.assign,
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
