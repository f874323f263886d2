/*
 * Keeps one mixer channel supplied with the sound of the shared screens and windows. Changes of
 * the store, the composition on air, the captures and the inputs lead to `followSoon`, which
 * merges them into one sync: it reads the shares anew, opens and drops origins, chooses those that
 * are heard and writes the channel. Captures open in their own time and do not touch the channel;
 * they change the origins and their marks, then ask for another sync. The sets `opening`, `failed`
 * and `lost` are shared by the sync and the retries, so that a sync does not open an origin that
 * is already being dealt with.
 */
import { WHOLE_COMPUTER } from '../../../../bridge/devices/processAudio';
import { type Store, watch, watchFields } from '../../../store';
import { mediaOwnerIdOf } from '../../composition';
import type { OnAir } from '../../program';
import type { StudioState } from '../../runtime';
import { canvasesOf } from '../../scenes';
import { SYSTEM_AUDIO_CHANNEL as CHANNEL, COMPUTER_SOUND_CHANNEL, createMixerChannelRecord } from '../channels';
import { deviceInput } from '../graph/soundInputs';
import type { InputTools } from '../inputs/inputTools';
import { keepTrying } from '../inputs/keepTrying';
import { INPUT_STOPPED, readFailure } from '../inputs/openDevice';
import type { CaptureProcessAudio } from '../inputs/processAudio';
import type { RouteGuard } from '../inputs/routeGuard';
import { createAssignedLoopback } from './assignedLoopback';
import {
  type Heard,
  LOOPBACK,
  listShares,
  originOf,
  pickHeard,
  type Share,
  type SoundOfShare,
  SYSTEM_LOOPBACK,
} from './shares';
import { createSoundSwitch } from './soundSwitch';

type Watched<State> = Pick<Store<State>, 'getState' | 'subscribe'>;
type Given = InputTools & {
  guard: RouteGuard;
  capture: CaptureProcessAudio | undefined;
  onAir: Watched<OnAir>;
  /** The sources whose pictures arrive, by id. */
  captured: Watched<Readonly<Record<string, unknown>>>;
  soundOfShare: SoundOfShare;
  reconcile: () => void;
};

/** True even while computer sound has stopped by itself. */
const hasComputerSound = ({ channels }: StudioState): boolean => channels[COMPUTER_SOUND_CHANNEL]?.connected === true;

/** The sound of the shared screens and windows. It follows the shares by itself. */
export const createScreenSound = (given: Given) => {
  const { store, channels, inputs, addLog, onAir, captured, soundOfShare } = given;
  const origins = createSoundSwitch();
  // Origins with a capture pending. A sync starts no second one for them, and `removeChannel`
  // waits for them.
  const opening = new Set<string>();
  /** Origins that could not be opened, and are tried again. */
  const failed = new Set<string>();
  /** Origins that have stopped by themselves and are being opened again. */
  const lost = new Set<string>();
  /** The program of each origin, as the host reports it. */
  const programs = new Map<string, number | undefined>();
  let shares: Share[] = [];
  let isDue = false;

  /** Uses the sound that a browser delivers with a share. The track belongs to the share, and ends with it. */
  const takeFromBrowser: CaptureProcessAudio = async (origin, onEnded) => {
    // Several shares can have one origin, such as two whole screens. The first of them that has a
    // track supplies it.
    const ids = shares.flatMap((share) => (share.origin === origin ? share.id : []));
    const track = ids.map((id) => soundOfShare(id)?.track).find((one) => one !== undefined);
    if (!track) throw new Error('This share has no sound.');
    track.addEventListener('ended', onEnded);
    return { ...deviceInput(track), stop: () => track.removeEventListener('ended', onEnded) };
  };
  const capture = given.capture ?? takeFromBrowser;

  const readShares = (): Share[] => {
    const running = captured.getState();
    return listShares({
      edited: canvasesOf(store.getState()),
      shown: [onAir.getState().composition],
      isCaptured: (layer) => layer.id in running || mediaOwnerIdOf(layer) in running,
      soundOfShare,
    });
  };

  /** Resolves to false if the origin did not open. */
  const open = async (origin: string): Promise<boolean> => {
    const isShared = origin === SYSTEM_LOOPBACK;
    opening.add(origin);
    try {
      // The host's capture takes its own name for the whole computer, while `takeFromBrowser`
      // needs the origin itself to find the share.
      const source = isShared && given.capture ? WHOLE_COMPUTER : origin;
      const input = await capture(source, () => lose(origin));
      lost.delete(origin);
      failed.delete(origin);
      programs.set(origin, input.processId);
      // The end may come while the capture is still opening. Such an input never enters the
      // switch, so it has to be stopped here.
      if (given.ended.aborted) input.stop();
      else origins.add(origin, input);
      if (isShared) addLog(`[system-audio] acquired system loopback. trackId=${input.id}`);
      return true;
    } catch (error) {
      // Only the first failure is logged, as a marked origin is already known. If a sync has
      // cleared the mark during the attempt, it is set again here, which keeps a running retry
      // alive.
      if (!lost.has(origin) && !failed.has(origin)) {
        failed.add(origin);
        addLog(
          isShared
            ? `[system-audio] system loopback acquire FAILED: ${readFailure(error).message}`
            : '[audio] window audio unavailable - the share continues video-only.',
        );
      }
      return false;
    } finally {
      // Both outcomes need a sync: after a success the origin can be heard, and after a failure a
      // channel that was waiting for it can go.
      opening.delete(origin);
      followSoon();
    }
  };

  // Goes on only while the origin is marked. Success clears the marks, and so does `keepOrigins`
  // once no share wants the origin.
  const openAgain = (origin: string) =>
    keepTrying(
      () => open(origin),
      () => (lost.has(origin) || failed.has(origin)) && !given.ended.aborted,
    );

  const lose = (origin: string) => {
    origins.remove(origin);
    // In a browser, the sound ends together with the share.
    if (!given.capture) return followSoon();
    // The mark lets the origin keep its place in `pickHeard`, so that the channel shows an error
    // instead of moving to another sound.
    lost.add(origin);
    addLog(
      origin === SYSTEM_LOOPBACK
        ? '[system-audio] system loopback track ended - opening it again.'
        : '[audio] window audio has stopped - opening it again; nothing else is heard in its place.',
    );
    followSoon();
    void openAgain(origin);
  };

  const keepOrigins = (wanted: ReadonlySet<string | undefined>) => {
    for (const missing of [lost, failed]) for (const origin of missing) if (!wanted.has(origin)) missing.delete(origin);
    for (const origin of origins.keys()) {
      // In a browser, a replaced share has a new track. The old one was stopped, which causes no event.
      const isReplaced = !given.capture && origin !== LOOPBACK && origins.get(origin)?.track?.readyState === 'ended';
      if (wanted.has(origin) && !isReplaced) continue;
      origins.remove(origin);
      if (shares.length > 0) continue;
      if (origin === SYSTEM_LOOPBACK)
        addLog('[system-audio] released system loopback (no active Screen Share remains).');
      if (origin === LOOPBACK)
        addLog(
          '[system-audio] device-loopback owner released - last Screen Share removed; saved selection kept for re-add.',
        );
    }
    // An origin dropped above as replaced is missing from the switch by now, so it is opened again
    // in the same pass.
    for (const origin of wanted) {
      if (!origin || origin === LOOPBACK || origins.get(origin)) continue;
      // A marked origin has a retry of its own, and `open` adds to `opening` before it first
      // waits, so quick syncs cannot start two captures.
      if ([opening, failed, lost].some((some) => some.has(origin))) continue;
      void open(origin).then((isOpen) => {
        if (!isOpen) void openAgain(origin);
      });
    }
  };

  // Makes the channel's `sourceId` name what is heard: three windows with the ids 1, 2 and 3 give
  // `1 2 3`. A system loopback that is opened again with another id changes the name, and so
  // renews the channel.
  const ownerKeyOf = (origin: string): string => {
    if (origin === LOOPBACK) return `${origin}:${assigned.deviceInUse()}`;
    if (origin === SYSTEM_LOOPBACK) return `${origin}:${origins.get(origin)?.id}`;
    return shares.find((share) => share.origin === origin)?.id ?? origin;
  };

  const pointChannelAt = (heard: Heard) => {
    const known = channels.get(CHANNEL);
    const error = heard.origins.some((origin) => lost.has(origin)) ? INPUT_STOPPED : undefined;
    // During an error the name stays as it was. A lost system loopback has no id to read, which
    // would make the channel look changed.
    const sourceId = error ? known?.sourceId : heard.origins.map(ownerKeyOf).join(' ');
    origins.choose(heard);
    if (known?.error !== error) channels.update(CHANNEL, { error });
    if (known?.sourceId !== sourceId || !known?.connected) {
      const running = { type: 'screen-audio', sourceId, connected: true, ownership: 'device-manager' } as const;
      // `running` is spread last, so recalled settings cannot override the present source or
      // connection.
      channels.put(CHANNEL, createMixerChannelRecord({ ...channels.recall(CHANNEL), ...running }));
      addLog(
        `[audio-source] action=added channelType=screen-audio channel="${CHANNEL}" ${known ? 'reused' : 'created'} audioOwnerId=${sourceId} origins=${heard.origins.join(',')} (independent of Mic).`,
      );
    }
    inputs.set(CHANNEL, origins.input);
    given.reconcile();
  };

  const removeChannel = () => {
    inputs.set(CHANNEL, null);
    // While another origin is opening, the channel waits for it with its fader and mute.
    if (opening.size > 0 || !channels.get(CHANNEL)) return;
    channels.remove(CHANNEL);
    if (shares.length === 0)
      addLog(
        `[audio-source] action=removed channelType=screen-audio channels="${CHANNEL}" reason=last-screen-share-deleted`,
      );
  };

  // Sets `hasAudio` from the origins. A window whose capture fails loses the flag, and gets it
  // back once its origin is in the switch.
  const markWindowsWithSound = () =>
    store.update((state) => {
      const screenShares = state.screenShares.map((layer) => {
        const origin = originOf(layer, soundOfShare);
        const isOwn = origin !== undefined && origin !== SYSTEM_LOOPBACK;
        // A window still counts as having sound while computer sound carries it, and while changing back from there.
        const hasAudio =
          isOwn && ((layer.hasAudio === true && !failed.has(origin)) || origins.get(origin) !== undefined);
        if (hasAudio === Boolean(layer.hasAudio)) return layer;
        return { ...layer, hasAudio, audioChannel: hasAudio ? CHANNEL : undefined };
      });
      // Without a difference the old state is returned. A new array each time would wake the
      // watcher of `screenShares` and so schedule sync after sync.
      return screenShares.every((layer, index) => layer === state.screenShares[index])
        ? state
        : { ...state, screenShares };
    });

  // Remembers the previous sync, so that the saved device is restored when the need begins and not
  // on every sync.
  let hadNeed = false;
  const syncScreenAudioChannel = () => {
    if (given.ended.aborted) return;
    shares = readShares();
    // Computer sound already includes all shares. In a browser, it is only one tab, usually another one.
    const isCarried = given.capture !== undefined && hasComputerSound(store.getState());
    const hasNeed = shares.length > 0 && !isCarried;
    if (hasNeed && !hadNeed) assigned.restoreSaved();
    hadNeed = hasNeed;
    // `LOOPBACK` is listed whenever there is a need, so that `keepOrigins` does not drop an
    // assigned device.
    const wanted = new Set(hasNeed ? [LOOPBACK, ...shares.map(({ origin }) => origin)] : []);
    // An assigned device takes the place of the whole computer's capture, even while it is lost.
    // The windows' own captures stay open behind it.
    if (origins.get(LOOPBACK) || lost.has(LOOPBACK)) wanted.delete(SYSTEM_LOOPBACK);
    // Has to come before the choice, which must not count origins that are being dropped.
    keepOrigins(wanted);
    // Until a program is known, the origin stands for itself. Three windows on air with the
    // process ids 5, 5 and 8 are heard as the first and the third.
    const heard = pickHeard(
      shares,
      (origin) => origins.get(origin) !== undefined || lost.has(origin),
      (origin) => programs.get(origin) ?? origin,
    );
    if (heard) pointChannelAt(heard);
    else removeChannel();
    markWindowsWithSound();
  };

  // An operation may change the state in several steps, e.g. a layer and then its capture. Only the result counts.
  const followSoon = () => {
    if (isDue) return;
    isDue = true;
    queueMicrotask(() => {
      // Cleared first, so that a change made by the sync itself schedules another sync instead of
      // getting lost.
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
    followDevices: assigned.followDevices,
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
