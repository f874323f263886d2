import type { InterruptedVero } from '../../../../bridge/broadcast/stream';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import type { ClipsOnAir } from '../../media';
import type { OnAir } from '../../program';
import type { StudioState } from '../../runtime';
import { reopenedCanvas, withActiveSceneSaved } from '../../scenes';
import { withSystem } from '../../systems';

export const KEPT_FIELDS = [
  'system',
  ...(['destinations', 'veroDestinationIds', 'receivedDestinationIds', 'veroSetup', 'quality', 'streamTitle'] as const),
  ...([
    // What is chosen is not always what is saved: the saved choice may have been away, or the system's default.
    'selectedMicrophoneId',
    'selectedSpeakerId',
    'channels',
    'restingChannels',
    'veroStartedAt',
    'veroFailure',
    'studioScreenMode',
    'veroSync',
    'veroSyncTransition',
    'fadeSeconds',
    'isRecordingLocal',
    'recordLocally',
    'chatHidden',
    'stagePlan',
  ] as const),
] as const satisfies (keyof StudioState)[];

/**
 * What goes on by itself, and stands in no state: how long the scene and the show run, where the speaker reads, and
 * where the clips are.
 */
export type Moment = {
  clock: { sceneMs: number; isRunning: boolean; showMs: number | null };
  reading: { place: number; isPlaying: boolean; isOpen: boolean };
  clips: ClipsOnAir;
};
/** How to read it, and to hear that it has changed otherwise than by time. */
export type Moments = { read: () => Moment; subscribe: (changed: () => void) => () => void };

/**
 * All that another page needs to go on with a broadcast, a recording or a webinar: what the audience saw and heard, and
 * where it went. With its stream keys, so it may be held in memory only.
 */
export type ShowOnAir = Pick<StudioState, (typeof KEPT_FIELDS)[number]> & {
  program: Pick<OnAir, 'composition' | 'sceneId'>;
  /** "undecided" while it was still starting, or had failed and the operator had not said yet whether it goes on. */
  broadcast: 'running' | 'undecided' | 'none';
  moment: Moment;
};

/** What the host has kept of a page that died on air. */
export type Interrupted = Omit<InterruptedVero, 'show'> & { show: ShowOnAir };

/** Longer ago, somebody may have taken the silence for the end. */
export const GOES_ON_WITHIN_MS = 60_000;

export const askForInterrupted = async (host: VarNeloBridge['stream']): Promise<Interrupted | undefined> => {
  const left = (await host?.interruptedVero?.().catch(() => null)) as Interrupted | null | undefined;
  // Of a broadcast the operator must learn at any time. A recording or a webinar opens no microphone after a pause.
  const isForgotten = left?.show.broadcast === 'none' && left.goneForMs > GOES_ON_WITHIN_MS;
  return isForgotten ? undefined : (left ?? undefined);
};

export const showOnAir = (
  state: StudioState,
  { composition, sceneId }: OnAir,
  now: Pick<ShowOnAir, 'broadcast' | 'moment'>,
): ShowOnAir => ({
  ...(Object.fromEntries(KEPT_FIELDS.map((field) => [field, state[field]])) as Pick<
    StudioState,
    (typeof KEPT_FIELDS)[number]
  >),
  program: { composition, sceneId },
  ...now,
});

/** Each keeps its fader and its mute for the device that comes back. A solo stays on: the audience hears nobody new. */
const waiting = (channels: StudioState['channels']): StudioState['channels'] =>
  Object.fromEntries(
    Object.entries(channels).map(([name, { error: _told, ...channel }]) => [
      name,
      { ...channel, ...(channel.sourceId && { connected: false }) },
    ]),
  );

/** Where the canvas is the program, it must be what the audience saw last, and not what was saved a moment earlier. */
const withCanvasOnAir = (state: StudioState, { composition, sceneId }: ShowOnAir['program']): StudioState => ({
  ...withActiveSceneSaved(state),
  ...reopenedCanvas(composition),
  activeScene: state.scenes.some(({ id }) => id === sceneId) ? sceneId : state.activeScene,
});

/** The production as it was saved, with what was on air laid over it. */
export const withShowOnAir = (saved: StudioState, show: ShowOnAir): StudioState => {
  const state = withSystem(saved, show.system);
  const {
    program,
    broadcast: _ended,
    veroStartedAt: _atThatTime,
    // A recording ends with its page.
    isRecordingLocal: _recorded,
    moment: _moment,
    channels,
    destinations,
    ...kept
  } = show;
  const isCanvasOnAir = show.studioScreenMode === 'single' || show.veroSync;
  return {
    ...(isCanvasOnAir ? withCanvasOnAir(state, program) : state),
    ...kept,
    // Nothing goes out at this moment.
    destinations: destinations.map(({ veroStatus: _status, ...destination }) =>
      destination.status === 'VERO' ? { ...destination, status: 'Ready' } : destination,
    ),
    channels: waiting(channels),
  };
};
