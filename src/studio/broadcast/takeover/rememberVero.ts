import type { Program } from '../../program';
import { type StudioState, watch, watchFields } from '../../runtime';
import type { StudioAccess } from '../studioAccess';
import { type LastShow, NOTED_EVERY_MS } from './lastShow';
import { KEPT_FIELDS, type Moments, type ShowOnAir, showOnAir } from './showOnAir';

/** The moment changes many times a second while a script scrolls, so the host gets it once a second. */
const TOLD_WITHIN_MS = 1000;

type Given = Pick<StudioAccess, 'store' | 'machine' | 'host'> & {
  userId: string;
  onAir: Program['onAir'];
  moments: Moments;
  lastShow: Pick<LastShow, 'note'>;
  /** Whether a broadcast is on air or recovering, and the operator has not asked to end it. */
  isWanted: () => boolean;
  isWebinarOpen: (state: StudioState) => boolean;
};

const broadcastOf = ({ isStartingVero, veroFailure }: StudioState, isRunning: boolean): ShowOnAir['broadcast'] => {
  if (isRunning) return 'running';
  return isStartingVero || veroFailure ? 'undecided' : 'none';
};

/**
 * Tells the host what is on air, recorded or shown to a webinar, so that the next page can resume it if this one dies.
 */
export const rememberVero = ({ store, machine, host, userId, onAir, isWanted, ...given }: Given): (() => void) => {
  let isDue = false;
  let isRemembered = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  const tell = () => {
    // Already told. The moment may have changed since, so its timer has to go on.
    if (!isDue) return;
    isDue = false;
    clearTimeout(timer);
    timer = undefined;
    const state = store.getState();
    const isRunning = isWanted();
    const broadcast = broadcastOf(state, isRunning);
    const isKept = broadcast !== 'none' || state.isRecordingLocal || given.isWebinarOpen(state);
    given.lastShow.note(isRunning ? (state.veroSetup?.streamTitle ?? '') : undefined);
    if (isKept) {
      const now = { broadcast, moment: given.moments.read() };
      host.rememberVero?.({ userId, show: showOnAir(state, onAir.getState(), now) });
    }
    if (!isKept && isRemembered) host.rememberVero?.(null);
    isRemembered = isKept;
  };
  // At once: a source that was just muted or hidden must stay so on the next page.
  const tellSoon = () => {
    isDue = true;
    queueMicrotask(tell);
  };
  const tellLater = () => {
    if (isRemembered) timer ??= setTimeout(tellSoon, TOLD_WITHIN_MS);
  };
  const stops = [
    watchFields(
      store,
      [...KEPT_FIELDS, 'isVero', 'isStartingVero', 'recoveryBanner', 'noticeModal', 'noticesBelow'],
      tellSoon,
    ),
    watch(store, given.isWebinarOpen, tellSoon),
    machine.subscribe(tellSoon),
    onAir.subscribe(tellSoon),
    given.moments.subscribe(tellLater),
  ];
  const noting = setInterval(tellSoon, NOTED_EVERY_MS);
  tellSoon();

  return () => {
    for (const stop of stops) stop();
    clearTimeout(timer);
    clearInterval(noting);
    isDue = false;
    given.lastShow.note(undefined);
    if (isRemembered) host.rememberVero?.(null);
  };
};
