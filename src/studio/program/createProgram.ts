import type { Store } from '../../store';
import type { Feeds } from '../feeds';
import type { StudioState } from '../runtime';
import type { CanvasPreviews } from '../scenes';
import { startAutomaticTakes } from './automaticTakes';
import { createTakes } from './takes';
import { createTakeTrace } from './takeTrace';

type Given = {
  store: Store<StudioState>;
  feeds: Feeds;
  previews: CanvasPreviews;
  page: Window;
  masterLevel: () => number;
  addLog: (line: string) => void;
};

/** What is on air, and the picture of it. */
export const createProgram = ({ store, feeds, previews, page, masterLevel, addLog }: Given) => {
  const takeTrace = createTakeTrace({ feeds, masterLevel, addLog });
  const takes = createTakes({ store, trace: takeTrace.trace, addLog });
  const stopAutomaticTakes = startAutomaticTakes({ store, previews, page, take: takes.takeSilently });

  return {
    onAir: takes.onAir,
    /** Preview becomes Program at once, and without a word in the log. */
    seedProgram: takes.seedProgram,
    actions: takes.actions,
    dispose: () => {
      stopAutomaticTakes();
      takes.dispose();
      takeTrace.dispose();
    },
  };
};
export type Program = ReturnType<typeof createProgram>;
