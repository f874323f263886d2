import { type Readable, watchFields } from '../../store';
import { isContributing, isInAnothersShow } from './contributorMode';
import type { StudioState } from './state';

/** The reports of a broadcast's end use these codes for a loss. */
export type LossCode = 'INGEST_CONNECTION_LOST' | 'DESTINATION_FAILURE' | 'MEDIA_SERVER_FAILURE';
const LOSSES: readonly string[] = [
  'INGEST_CONNECTION_LOST',
  'DESTINATION_FAILURE',
  'MEDIA_SERVER_FAILURE',
] satisfies LossCode[];

/**
 * The last broadcast broke off, and Studio has given up. In the room the show goes on, and "Restart Broadcast" continues
 * it. GO VERO begins another one.
 */
export const wasLostForGood = (state: StudioState): boolean =>
  !state.isVero && state.recoveryBanner?.phase !== 'recovering' && LOSSES.includes(state.veroEndReason);

/** On air or about to be, including the pauses between two attempts of a recovery, when nothing is sent. */
export const isBroadcasting = (state: Pick<StudioState, 'isVero' | 'isStartingVero' | 'recoveryBanner'>): boolean =>
  state.isVero || state.isStartingVero || state.recoveryBanner?.phase === 'recovering';

/** An audience sees Vero: in a broadcast of this Studio, or as a guest in another show, unless the line is lost. */
export const isOnAir = ({ isVero, contributorSession }: Pick<StudioState, 'isVero' | 'contributorSession'>): boolean =>
  isVero || (contributorSession.phase === 'vero' && contributorSession.tallyState === 'program');

/** The canvas goes to Vero without a TAKE. */
export const isCanvasOnVero = (
  state: Pick<StudioState, 'studioScreenMode' | 'veroSync' | 'contributorSession'>,
): boolean => state.studioScreenMode === 'single' || state.veroSync || isInAnothersShow(state);

/**
 * A broadcast or recording uses the current quality settings, or a failed broadcast waits for the operator's decision.
 */
export const isOutputRunning = (state: StudioState): boolean =>
  isBroadcasting(state) || isContributing(state) || state.isRecordingLocal || state.veroFailure !== null;

/**
 * The webinar of this Studio is open: people watch it or may come in at any moment. Another Studio of the account may
 * hold it, and this one only looks in.
 */
export const isHoldingWebinar = ({ system, remoteProduction }: StudioState): boolean =>
  system === 'varbinar' &&
  remoteProduction?.status !== 'ended' &&
  remoteProduction?.webinar?.state === 'open' &&
  remoteProduction.isLeading !== false;

/** People watch, or are about to. A recording may be a test. */
export const hasAudience = (state: StudioState): boolean =>
  isBroadcasting(state) || isContributing(state) || isHoldingWebinar(state);

/** The operator must not be taken out of the Studio now. */
export const isAtWork = (state: StudioState): boolean => isOutputRunning(state) || isHoldingWebinar(state);

/** For the question before something ends: what people still see and hear of this Studio afterwards. */
export const whatGoesOn = (state: StudioState, ending: 'broadcast' | 'webinar'): string =>
  [
    ending === 'broadcast' && isHoldingWebinar(state) && 'The webinar stays open: people in it still see and hear you.',
    ending === 'webinar' &&
      isBroadcasting(state) &&
      'Going live to your destinations is separate - it keeps running until you end it in Destinations.',
    state.isRecordingLocal && 'The local recording continues until you stop it.',
  ]
    .filter(Boolean)
    .join(' ');

/** A show that reaches nobody this long after GO VERO begins all the same: the service may not say who receives it. */
const BEGINS_WITHIN_MS = 10_000;

const hasReachedSomebody = ({ isVero, receivedDestinationIds }: StudioState): boolean =>
  isVero && receivedDestinationIds.length > 0;

type ShowStart = {
  /** GO VERO was pressed. */
  onPress?: () => void;
  /** The first destination receives the show. */
  onStart?: () => void;
};

/**
 * Calls `onPress` and `onStart` once for each show. A recovery and "Restart Broadcast" go on with the same show, and so
 * does a page that takes it over (`hasBegun`). Returns a function that ends the watch.
 */
export const watchShowStart = (
  store: Readable<StudioState>,
  { onPress, onStart }: ShowStart,
  hasBegun = false,
): (() => void) => {
  let isPressed = hasBegun;
  let isStarted = hasBegun;
  let isStopped = false;
  let isDue = false;
  let latest: ReturnType<typeof setTimeout> | undefined;

  const forgetLatest = () => {
    clearTimeout(latest);
    latest = undefined;
  };
  const start = () => {
    forgetLatest();
    isStarted = true;
    onStart?.();
  };
  const look = () => {
    isDue = false;
    if (isStopped) return;
    const state = store.getState();
    if (!isBroadcasting(state) && !state.veroFailure) {
      forgetLatest();
      isPressed = false;
      isStarted = false;
      return;
    }
    if (!isPressed) {
      isPressed = true;
      onPress?.();
    }
    if (isStarted) return;
    if (hasReachedSomebody(state)) start();
    else if (!state.isVero) forgetLatest();
    else latest ??= setTimeout(start, BEGINS_WITHIN_MS);
  };
  // Between a failure and the next attempt there is no broadcast for a moment, which does not end the show.
  const lookSoon = () => {
    if (isDue) return;
    isDue = true;
    queueMicrotask(look);
  };

  const unwatch = watchFields(
    store,
    ['isVero', 'isStartingVero', 'recoveryBanner', 'veroFailure', 'receivedDestinationIds'],
    lookSoon,
  );
  lookSoon();
  return () => {
    isStopped = true;
    unwatch();
    forgetLatest();
  };
};
