/*
 * Checks that the operator's choices survive a round trip through storage, whichever system was on
 * the canvas. One in-memory storage is opened, written and opened again, which stands for closing
 * Studio and starting it the next day.
 */
import { expect, test } from 'vitest';
import { normalizeVarNeloUser } from '../features/auth/session/studioSession';
import { openWorkspace } from './persistence/openWorkspace';
import { saveWorkspaceState } from './persistence/savedWorkspace';
import { saveWebinarStage, webinarStageOf } from './persistence/webinarStage';
import type { StudioState } from './runtime';
import { stateParts } from './studioState';
import { withSystem } from './systems';

const user = normalizeVarNeloUser({ _id: 'ada' });

/**
 * Gives null for a missing key, as the browser's storage does.
 */
const emptyStorage = (): Storage => {
  const kept = new Map<string, string>();
  return {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  } as unknown as Storage;
};
const open = (storage: Storage): StudioState =>
  openWorkspace({ parts: stateParts, storage, user, offersDeviceSetup: false, setItemAside: () => {} }).state;

/**
 * These have to come back unchanged; the quality is added in the test, on top of the defaults.
 */
const CHOICES: Partial<StudioState> = {
  studioScreenMode: 'single',
  veroSyncTransition: 'cut',
  fadeSeconds: 1.5,
  screenShareMode: 'sideBySide',
  screenShareSound: false,
  streamTitle: 'Final',
  lastShowTitle: 'Semi-final',
  recordLocally: true,
};

test.each(['studio', 'varbinar'] as const)(
  'what was chosen is there the next day, also if %s was on the canvas, and Vero Mode is off',
  (system) => {
    const storage = emptyStorage();
    const { quality, ...fresh } = open(storage);
    const chosen = { ...CHOICES, quality: { ...quality, resolution: '1280x720', videoBitrate: 7000 } };
    // Vero Mode is on when the state is saved, so finding it off later shows that it was not
    // carried over.
    const left = withSystem({ ...fresh, ...chosen, quality: chosen.quality, user, veroSync: true }, system);
    const webinar = webinarStageOf(left);
    // The webinar's stage is saved separately, and only if this state has one.
    if (webinar) saveWebinarStage(storage, webinar, user);
    saveWorkspaceState(storage, stateParts, left);
    expect(withSystem(open(storage), 'studio')).toMatchObject({ ...chosen, veroSync: false });
  },
);
