import { type Store, watch } from '../../store';
import { createArea, type StudioState } from '../runtime';

const SUMMARY_EVERY_MS = 1000;
const TICK_MS = 2000;

/** How a shared screen is scaled on the canvas. */
export type ScreenScaleEvent = {
  /** The width of the captured picture; 0 while it is not known. */
  nativeW: number;
  /** In CSS pixels. */
  cssW: number;
  cssH: number;
  /** In pixels of the display. */
  programDestW: number;
  committedToVero: boolean;
};

const toTenths = (value: number): number => Math.round(value * 10) / 10;
const NOTHING = { events: 0, maxDeltaPx: 0, minScale: Infinity, maxScale: 0, committedToVero: false };

type Given = { store: Store<StudioState>; addLog: (line: string) => void; now?: () => number };

/**
 * Logs how shared screens are scaled, while something goes out or a screen is shared. That can explain a blurred
 * broadcast. A drag changes the scale with every frame, so the log gets at most one line a second.
 */
export const createVeroDiagnostics = ({ store, addLog, now = () => performance.now() }: Given) => {
  let timer: ReturnType<typeof setInterval> | undefined;
  let sum = { ...NOTHING };
  let size: { w: number; h: number } | undefined;
  let summedAt: number | undefined;

  const summarize = () => {
    const { events, maxDeltaPx, minScale, maxScale, committedToVero } = sum;
    if (events === 0 || now() - (summedAt ?? 0) < SUMMARY_EVERY_MS) return;
    const finalSize = `${Math.round(size?.w ?? 0)}x${Math.round(size?.h ?? 0)}`;
    const least = Number.isFinite(minScale) ? minScale : 0;
    addLog(
      `[screen-scale:1s] events=${events} maxDeltaPx=${toTenths(maxDeltaPx)} finalSize=${finalSize} ` +
        `minScale=${least} maxScale=${maxScale} committedToVero=${committedToVero}`,
    );
    sum = { ...NOTHING };
    summedAt = now();
  };

  const setActive = (isActive: boolean) => {
    if (isActive === (timer !== undefined)) return;
    clearInterval(timer);
    timer = isActive ? setInterval(summarize, TICK_MS) : undefined;
    addLog(`[diagnostics-test] VERO_TEST_${isActive ? 'STARTED' : 'STOPPED'}`);
  };
  const isWanted = ({ isVero, isStartingVero, screenShares }: StudioState) =>
    isVero || isStartingVero || screenShares.length > 0;
  const stopWatching = watch(store, isWanted, setActive);
  setActive(isWanted(store.getState()));

  return {
    logScreenScale: ({ nativeW, cssW, cssH, programDestW, committedToVero }: ScreenScaleEvent) => {
      if (timer === undefined) return;
      summedAt ??= now();
      const w = toTenths(cssW);
      const h = toTenths(cssH);
      const delta = size ? Math.max(Math.abs(w - size.w), Math.abs(h - size.h)) : 0;
      const scale = nativeW > 0 ? toTenths(programDestW / nativeW) : 0;
      size = { w, h };
      sum = {
        events: sum.events + 1,
        maxDeltaPx: Math.max(sum.maxDeltaPx, delta),
        minScale: scale > 0 ? Math.min(sum.minScale, scale) : sum.minScale,
        maxScale: Math.max(sum.maxScale, scale),
        committedToVero: sum.committedToVero || committedToVero,
      };
      summarize();
    },
    dispose: () => {
      stopWatching();
      clearInterval(timer);
    },
  };
};
export const useVeroDiagnostics = createArea<ReturnType<typeof createVeroDiagnostics>>('veroDiagnostics');
