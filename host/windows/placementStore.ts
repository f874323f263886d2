import { mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { isRecord } from '../../bridge/reading';
import { writeFileAtomically } from '../files/writing';
import type { PlacedWindow } from './windowPlacement';

const VERSION = 1;
/** While a window is being dragged, it moves many times a second. */
const WRITE_AFTER_MS = 250;

const readPlaces = (file: string): Map<string, Partial<PlacedWindow>> => {
  try {
    const { version, windows }: Record<string, unknown> = JSON.parse(readFileSync(file, 'utf8'));
    if (version === VERSION && isRecord(windows))
      return new Map(Object.entries(windows).flatMap(([key, at]) => (isRecord(at) ? [[key, at]] : [])));
  } catch {
    // As at the first start, windows open in their usual size.
  }
  return new Map();
};

/** Remembers the last position of each window, even after it was closed. */
export const createPlacementStore = (file: string, warn: (message: string) => void) => {
  const places = readPlaces(file);
  let timer: NodeJS.Timeout | undefined;

  const flush = () => {
    if (!timer) return;
    clearTimeout(timer);
    timer = undefined;
    try {
      mkdirSync(dirname(file), { recursive: true });
      writeFileAtomically(file, JSON.stringify({ version: VERSION, windows: Object.fromEntries(places) }, null, 2));
    } catch (error) {
      warn(`state persistence failed: ${(error as Error).message}`);
    }
  };
  return {
    get: (key: string) => places.get(key),
    set: (key: string, { displayId, bounds, mode, alwaysOnTop }: PlacedWindow) => {
      places.set(key, { displayId, bounds, mode, alwaysOnTop });
      clearTimeout(timer);
      timer = setTimeout(flush, WRITE_AFTER_MS);
      timer.unref();
    },
    flush,
  };
};
export type PlacementStore = ReturnType<typeof createPlacementStore>;
