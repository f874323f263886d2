import type { Store } from '../../store';
import type { CameraSource } from '../composition';
import type { Program } from '../program';
import { createArea, isBroadcasting, type StudioState, type StudioSystem } from '../runtime';
import { withSystem } from './exchange';

const NAMES = { studio: 'VarNelo', varbinar: 'Webinar' };

/** Why the system cannot be switched now: a broadcast or a recording would change its picture, sound and format. */
export const switchBlockerOf = (state: StudioState): string | undefined => {
  if (isBroadcasting(state)) return 'End the live broadcast before switching.';
  return state.isRecordingLocal ? 'Stop the recording before switching.' : undefined;
};

const countWithout = (cameras: readonly CameraSource[], others: readonly CameraSource[]): number =>
  cameras.filter(({ id }) => !others.some((other) => other.id === id)).length;

type Given = {
  store: Store<StudioState>;
  program: Pick<Program, 'onAir'>;
  addLog: (line: string) => void;
};

/**
 * Switches between two productions in one window: the Studio's own and the webinar. One is on the canvas. The other is
 * set aside, and comes back as it was.
 */
export const createSystems = ({ store, program, addLog }: Given) => ({
  actions: {
    /** Returns whether the wanted production is now on the canvas. */
    switchSystem: (system: StudioSystem): boolean => {
      const before = store.getState();
      if (before.system === system) return true;
      const reason = switchBlockerOf(before);
      if (reason) {
        addLog(`[system] not switching to ${NAMES[system]}: ${reason}`);
        return false;
      }
      const { composition, sceneId } = program.onAir.getState();
      store.update((state) => withSystem(state, system, { composition, sceneId }));
      const { cameraSources, orientation } = store.getState();
      const closed = countWithout(before.cameraSources, cameraSources);
      const opened = countWithout(cameraSources, before.cameraSources);
      const shape = orientation === 'portrait' ? '9:16' : '16:9';
      addLog(
        `[system] ${NAMES[system]}: its own stage, scenes, Sources, ${shape} and mixer (closed ${closed} camera(s), reopening ${opened} camera(s)).`,
      );
      return true;
    },
  },
});
export const useSystems = createArea<ReturnType<typeof createSystems>>('systems');
