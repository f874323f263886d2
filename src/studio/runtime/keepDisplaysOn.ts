import type { StudioWindowRegistry } from '../../../bridge/app/studioWindows';
import { type Readable, watch } from '../../store';
import { isAtWork } from './broadcasting';
import type { StudioState } from './state';

/** A projector that nobody needs any more may go dark. */
const PROJECTS_FOR_MS = 2 * 60 * 60 * 1000;
/** Somebody is at the computer. */
const PRESSES = ['pointerdown', 'keydown'] as const;

const fillsDisplay = ({ windows }: StudioWindowRegistry): boolean => windows.some(({ mode }) => mode === 'fullscreen');

type Windows = {
  registry: Readable<StudioWindowRegistry>;
  /** The number of presses in all Studio windows. */
  presses: Readable<number>;
  notePress: () => void;
};

/**
 * Keeps the displays on while the Studio is at work, even if nobody touches the computer. A dark display would hide the
 * speaker's text and a shared screen, and a locked one would keep the operator from TAKE. They also stay on while a
 * window fills a display, which the audience of a hall sees, until two hours after the last press or change of scene.
 *
 * Every Studio window calls this: a browser listens only to pages that are visible, and each window may be minimized.
 */
export const keepDisplaysOn = (
  store: Readable<StudioState>,
  { registry, presses, notePress }: Windows,
  { navigator, document }: Pick<Window, 'navigator' | 'document'>,
) => {
  let lock: Promise<WakeLockSentinel | undefined> | undefined;
  let isLeftAlone = false;
  let leaving: ReturnType<typeof setTimeout> | undefined;

  const letGo = () => {
    void lock?.then((held) => held?.release());
    lock = undefined;
  };
  const follow = () => {
    letGo();
    const isNeeded = isAtWork(store.getState()) || (fillsDisplay(registry.getState()) && !isLeftAlone);
    if (isNeeded) lock = navigator.wakeLock?.request('screen').catch(() => undefined);
  };
  // The browser releases the lock when the page is hidden.
  const followAgain = () => {
    if (document.visibilityState === 'visible') follow();
  };
  const setLeftAlone = (isLeft: boolean) => {
    if (isLeft === isLeftAlone) return;
    isLeftAlone = isLeft;
    follow();
  };
  const startAgain = () => {
    clearTimeout(leaving);
    leaving = setTimeout(setLeftAlone, PROJECTS_FOR_MS, true);
    setLeftAlone(false);
  };

  startAgain();
  follow();
  const stops = [
    watch(store, isAtWork, follow),
    watch(registry, fillsDisplay, follow),
    presses.subscribe(startAgain),
    // "Auto" leads a hall through the afternoon without a press.
    watch(store, ({ programTakeEpoch }) => programTakeEpoch, startAgain),
  ];
  document.addEventListener('visibilitychange', followAgain);
  for (const press of PRESSES) document.addEventListener(press, notePress, true);
  return () => {
    for (const stop of stops) stop();
    clearTimeout(leaving);
    document.removeEventListener('visibilitychange', followAgain);
    for (const press of PRESSES) document.removeEventListener(press, notePress, true);
    letGo();
  };
};
