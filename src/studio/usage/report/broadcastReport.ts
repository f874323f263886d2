/*
 * Builds the usage figures of one stream from two inputs: samples of the studio state and counted
 * events. `sample` first credits the elapsed time to what the previous sample saw, then records
 * peaks and remembers the new state; `count` tallies events between samples. `usage` closes the
 * open span and turns the totals into the tree. All of them share the sums and sets of one
 * closure, which are not reset, so separate figures need a new report.
 */
import type { UsageTree } from '../../../../bridge/app/analytics';
import type { Composition } from '../../composition';
import { findRtmpInput } from '../../remote';
import type { StudioState } from '../../runtime';
import type { SourceKind, UsageHappening } from '../events';
import { FEATURES, type Feature, type ProgramUsage, programUsageOf, soundUsageOf } from './programUsage';

/** After a longer pause of the page, nobody knows what was on air, so only this much counts. */
const LONGEST_SAMPLE_MS = 5000;
/**
 * These three limits bound distinct entries, not totals. Once 200 guest ids are known, further ids
 * are ignored, so the `added` figure of guests stops at 200.
 */
const MOST_GUESTS = 200;
const MOST_HOTKEYS = 40;
const MOST_PLATFORMS = 20;
const FILTERS = ['backgroundBlur', 'chromaKey', 'colorCorrection', 'sharpen', 'lut', 'imageMask'] as const;
const OVERLAYS = { chatBox: 'chatBox', alertBox: 'alertBox', logo: 'logoOverlay' } as const;

/**
 * Game capture shares a name with screen sharing, so both add to one figure. A kind without an
 * entry is counted under the name of its event.
 */
const ADDED_TO: Partial<Record<SourceKind, Feature>> = {
  camera: 'cameras',
  screenShare: 'screenShares',
  gameCapture: 'screenShares',
  image: 'images',
  video: 'videos',
  audio: 'audioFiles',
  webOverlay: 'webOverlays',
  text: 'texts',
};

/** Sums by name, 0 until something is added. */
const createSums = () => {
  const sums = new Map<string, number>();
  return {
    of: (name: string) => sums.get(name) ?? 0,
    add: (name: string, value = 1) => void sums.set(name, (sums.get(name) ?? 0) + value),
    // Keeps the peak: raising to 3 and later to 2 leaves 3.
    raise: (name: string, value: number) => void sums.set(name, Math.max(sums.get(name) ?? 0, value)),
    names: () => [...sums.keys()],
  };
};

/**
 * `state` and `program` hold from `at` until the next sample, which is when their time is added.
 */
type Sample = { at: number; program: ProgramUsage; state: StudioState; sound: ReturnType<typeof soundUsageOf> };

/** Collects what one stream has shown, and how the operator worked meanwhile. Sampled once a second. */
export const createBroadcastReport = (quality: StudioState['quality'], hasLoadedPreset: boolean) => {
  // `times` holds milliseconds, `counts` events and `most` peaks. Hotkeys have sums of their own,
  // because their ids come from events and could equal another counted name.
  const times = createSums();
  const counts = createSums();
  const most = createSums();
  const hotkeys = createSums();
  const guests = new Set<string>();
  const platforms = new Set<string>();
  let isPresetLoaded = hasLoadedPreset;
  let wasAutomatic = false;
  let hostApp = '';
  let last: Sample | undefined;
  // Cached by the identity of the composition, so a composition changed in place would not be read
  // again.
  let seen: { composition: Composition; usage: ProgramUsage } | undefined;

  const accrue = (now: number) => {
    if (!last) return;
    const { program, state, sound, at } = last;
    // Samples at 1000 and 2000 add 1000 ms, a gap of a minute adds 5000, and a clock set back adds
    // 0.
    const ms = Math.min(LONGEST_SAMPLE_MS, Math.max(0, now - at));
    // The presence of a key is what counts: two cameras at once add the span to `cameras` one
    // time. A feature with nothing on air must therefore have no key at all.
    const running = [
      ...Object.keys(program.ids),
      ...Object.keys(program.filters),
      ...program.overlays,
      ...(program.drawing ? ['drawing'] : []),
      ...(state.studioScreenMode === 'studio' ? ['twoScreens'] : []),
      ...(state.isRecordingLocal ? ['recording'] : []),
      ...(sound.areMuted ? ['muted'] : []),
      ...(sound.hasDaw ? ['daw'] : []),
    ];
    for (const name of running) times.add(name, ms);
  };

  const sample = (composition: Composition, state: StudioState, now: number) => {
    // Must run before `last` is replaced, or the span would be credited to the new state.
    accrue(now);
    // The program often stays the same for minutes, so it is read only when it changes.
    if (seen?.composition !== composition) seen = { composition, usage: programUsageOf(composition) };
    const encoderId = findRtmpInput(state.relays)?.id;
    const isEncoder = (id: string) =>
      encoderId !== undefined && composition.remoteSources.some((one) => one.id === id && one.relayId === encoderId);
    // The encoder arrives among the remote sources but is no guest. With remote ids a and b, where
    // b uses the encoder's relay, `encoder` is raised to 1 and a remains as guest. This split is
    // repeated for each sample, since relays can change while the composition stays the same.
    const remote = seen.usage.ids.guestsOnScreen ?? [];
    if (remote.some(isEncoder)) most.raise('encoder', 1);
    const guestsOnScreen = remote.filter((id) => !isEncoder(id));
    const { guestsOnScreen: _all, ...others } = seen.usage.ids;
    // A copy, because `seen.usage` is reused by later samples. `guestsOnScreen` is left out when
    // empty, so that no time accrues to it.
    const program = {
      ...seen.usage,
      ids: { ...others, ...(guestsOnScreen.length > 0 && { guestsOnScreen }) },
    };
    const sound = soundUsageOf(state);
    for (const [feature, ids] of Object.entries(program.ids)) most.raise(feature, ids.length);
    for (const [kind, count] of Object.entries(program.filters)) most.raise(kind, count);
    for (const id of program.ids.guestsOnScreen ?? []) if (guests.size < MOST_GUESTS) guests.add(id);
    most.raise('bytes', state.recordingBytes);
    most.raise('microphones', sound.microphones);
    wasAutomatic ||= state.veroSync && state.studioScreenMode === 'studio';
    // Keeps the last name that was not empty, even after the audio source has gone.
    hostApp = sound.hostApp || hostApp;
    last = { at: now, program, state, sound };
  };

  // Takes count by their type, which is how `cut` and `fade` get their figures. Destination events
  // count only while `isVero` is set; other events count regardless.
  const count = ({ name, props }: UsageHappening, isVero: boolean) => {
    if (name === 'source.added') counts.add(ADDED_TO[props.kind] ?? name);
    else if (name === 'program.take') counts.add(props.type);
    else if (name === 'preset.loaded') isPresetLoaded = true;
    else if (name === 'hotkey.run') {
      // An id that is already known keeps counting after the limit of 40 is reached; only new ids
      // are turned away.
      if (hotkeys.of(props.actionId) > 0 || hotkeys.names().length < MOST_HOTKEYS) hotkeys.add(props.actionId);
    } else if (isVero || !name.startsWith('destination.')) counts.add(name);
  };

  const seconds = (name: string) => Math.round(times.of(name) / 1000);
  const onAir = (name: string) => ({ onAirSeconds: seconds(name) });
  const usage = (): UsageTree => ({
    ...Object.fromEntries(
      FEATURES.map((feature) => {
        // Guests count by distinct id, so one who leaves and returns is still one. Other features
        // count their added events, so a source that was there before can show 0 added and 1 at
        // once.
        const added = feature === 'guestsOnScreen' ? guests.size : counts.of(feature);
        return [feature, { added, maxAtOnce: most.of(feature), ...onAir(feature) }];
      }),
    ),
    drawing: { strokes: counts.of('drawing.stroke'), ...onAir('drawing') },
    filters: Object.fromEntries(FILTERS.map((kind) => [kind, { sources: most.of(kind), ...onAir(kind) }])),
    overlays: Object.fromEntries(Object.entries(OVERLAYS).map(([name, key]) => [name, onAir(key)])),
    twoScreens: {
      onSeconds: seconds('twoScreens'),
      takes: { cut: counts.of('cut'), fade: counts.of('fade') },
      autoMode: wasAutomatic,
    },
    scenes: { used: counts.of('scene.switched') > 0, switches: counts.of('scene.switched') },
    presetLoaded: isPresetLoaded,
    recording: { seconds: seconds('recording'), bytes: Math.round(most.of('bytes')) },
    replayClips: counts.of('replay.saved'),
    snapshots: counts.of('snapshot.captured'),
    audio: {
      microphones: most.of('microphones'),
      muteToggles: counts.of('audio.muteToggled'),
      mutedSeconds: seconds('muted'),
      dawAudio: { seconds: seconds('daw'), hostApp: hostApp || null },
      mediaAudio: seconds('audioFiles'),
    },
    destinations: {
      platforms: [...platforms],
      count: platforms.size,
      addedVero: counts.of('destination.added'),
      removedVero: counts.of('destination.removed'),
      restarted: counts.of('vero.restarted'),
    },
    quality: {
      resolution: quality.resolution,
      fps: quality.fps,
      videoBitrate: quality.videoBitrate,
      encoder: quality.encoder,
      orientation: quality.orientation,
    },
    comments: { sent: counts.of('comment.sent') },
    hotkeys: Object.fromEntries(hotkeys.names().map((id) => [id, hotkeys.of(id)])),
    reconnects: counts.of('vero.reconnecting'),
  });

  return {
    sample,
    count,
    addPlatforms: (given: readonly string[]) => {
      for (const platform of given) if (platforms.size < MOST_PLATFORMS) platforms.add(platform);
    },
    hasEncoder: () => most.of('encoder') > 0,
    // Decided by peaks of the whole stream, not by the current picture. The encoder outranks
    // cameras and guests, and these outrank screen shares; with none of them the answer is null.
    inputType: () => {
      if (most.of('encoder') > 0) return 'rtmp';
      if (most.of('cameras') + most.of('guestsOnScreen') > 0) return 'camera';
      return most.of('screenShares') > 0 ? 'screen' : null;
    },
    /** The report up to this moment. */
    usage: (now: number): UsageTree => {
      accrue(now);
      // Moves the start of the open span, so that it is not counted twice. After a sample at 0, a
      // report at 400 adds 400 ms and the next sample at 1000 adds 600.
      if (last) last = { ...last, at: now };
      return usage();
    },
  };
};
