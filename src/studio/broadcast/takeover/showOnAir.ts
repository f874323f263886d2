import type { InterruptedVero } from '../../../../bridge/broadcast/stream';
import type { VarNeloBridge } from '../../../../bridge/mainWindow';
import type { ClipsOnAir } from '../../media';
import type { OnAir } from '../../program';
import type { StudioState } from '../../runtime';
import { openedScene, reopenedCanvas, withActiveSceneSaved } from '../../scenes';
import { withSoloOver } from '../../sound';
import { withSystem } from '../../systems';
import { RESUMES_WITHIN_MS, withDevicesClosed } from './longGap';

export const KEPT_FIELDS = [
  'system',
  'destinations',
  'veroDestinationIds',
  'receivedDestinationIds',
  'keptDestinationIds',
  'veroSetup',
  'quality',
  'streamTitle',
  // The devices in use may differ from the saved choice, which may be unplugged or the system's default.
  'selectedMicrophoneId',
  'chosenMicrophone',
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
] as const satisfies (keyof StudioState)[];

/**
 * What changes by itself and is not in the state: the clocks of scene and show, the place in the teleprompter's script,
 * and the positions of the clips.
 */
export type Moment = {
  clock: { sceneMs: number; isRunning: boolean; showMs: number | null };
  reading: { place: number; isPlaying: boolean; isOpen: boolean; isPresented: boolean };
  clips: ClipsOnAir;
};
/** Reads the moment. `subscribe` reports changes other than the passing of time. */
export type Moments = { read: () => Moment; subscribe: (changed: () => void) => () => void };

/**
 * Everything that the next page needs to resume a broadcast, a recording or a webinar. It contains stream keys, so keep
 * it in memory only.
 */
export type ShowOnAir = Pick<StudioState, (typeof KEPT_FIELDS)[number]> & {
  program: Pick<OnAir, 'composition' | 'sceneId'>;
  /** `undecided` if it was still starting, or had failed and the operator had not decided whether to restart it. */
  broadcast: 'running' | 'undecided' | 'none';
  moment: Moment;
  /** The page was gone for so long that nothing goes on without a press. */
  isAtRest?: true;
};

/** The host's memory of a page that died on air. */
export type Interrupted = Omit<InterruptedVero, 'show'> & { show: ShowOnAir };

/** After a long gap nothing records, no scene starts by itself, and nobody is heard or seen without a press. */
const atRest = ({ moment, ...show }: ShowOnAir): ShowOnAir => ({
  ...show,
  isAtRest: true,
  isRecordingLocal: false,
  moment: { ...moment, clock: { ...moment.clock, isRunning: false } },
});

export const askForInterrupted = async (host: VarNeloBridge['stream']): Promise<Interrupted | undefined> => {
  const left = (await host?.interruptedVero?.().catch(() => null)) as Interrupted | null | undefined;
  // After an update, a reloaded browser page finds the show of the older version, which lacks fields.
  if (!left?.show.moment?.clips) return undefined;
  if (left.goneForMs <= RESUMES_WITHIN_MS) return left;
  // The operator must always learn of a lost broadcast, and a webinar may still be open.
  const isNeeded = left.show.broadcast !== 'none' || left.show.system === 'varbinar';
  return isNeeded ? { ...left, show: atRest(left.show) } : undefined;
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

/** Each channel keeps its fader and mute until its device is back. A solo is over, and opens no microphone. */
const waiting = (channels: StudioState['channels']): StudioState['channels'] =>
  Object.fromEntries(
    Object.entries(withSoloOver(channels)).map(([name, { error: _told, ...channel }]) => [
      name,
      { ...channel, ...(channel.sourceId && { connected: false }) },
    ]),
  );

/**
 * If the canvas is the program, restore what viewers saw last. The saved canvas may be a moment older, and show another
 * scene.
 */
const withCanvasOnAir = (state: StudioState, { composition, sceneId }: ShowOnAir['program']): StudioState => ({
  ...openedScene(withActiveSceneSaved(state), sceneId),
  ...reopenedCanvas(composition),
});

/** The saved production, with what was on air restored in it. */
export const withShowOnAir = (saved: StudioState, show: ShowOnAir): StudioState => {
  const state = withSystem(saved, show.system);
  const {
    program,
    broadcast: _ended,
    veroStartedAt: _atThatTime,
    // A recording ends with its page.
    isRecordingLocal: _recorded,
    moment: _moment,
    isAtRest = false,
    channels,
    destinations,
    ...kept
  } = show;
  const isCanvasOnAir = show.studioScreenMode === 'single' || show.veroSync;
  const next: StudioState = {
    ...(isCanvasOnAir ? withCanvasOnAir(state, program) : state),
    ...kept,
    // Nothing is going out yet, so no destination is on air.
    destinations: destinations.map(({ veroStatus: _status, ...destination }) =>
      destination.status === 'VERO' ? { ...destination, status: 'Ready' } : destination,
    ),
    channels: waiting(channels),
  };
  return isAtRest ? withDevicesClosed(next) : next;
};
