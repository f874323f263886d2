import { type Readable, watch } from '../../../store';
import type { StudioState } from '../../runtime';

/** Calls `onNew` when a screen is added to the stage. Another scene brings its own screens, which are not new. */
export const watchNewShares = (store: Readable<StudioState>, onNew: () => void): (() => void) =>
  watch(
    store,
    (state) => state,
    (now, before) => {
      if (now.screenShares === before.screenShares || now.system !== 'varbinar') return;
      if (now.system !== before.system || now.activeScene !== before.activeScene) return;
      const known = new Set(before.screenShares.map(({ id }) => id));
      if (now.screenShares.some(({ id }) => !known.has(id))) onNew();
    },
  );
