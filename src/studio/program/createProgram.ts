import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { Store } from '../../store';
import type { Feeds } from '../feeds';
import { createArea, type StudioState } from '../runtime';
import type { CanvasPreviews } from '../scenes';
import { startAutomaticTakes } from './automaticTakes';
import { previewContent, programContent } from './busContent';
import { type BroadcastRenderer, createBus, type ProgramRenderer } from './picture/bus';
import type { ViewShape } from './picture/messages';
import { createMetricsSampler } from './rendererMetrics';
import type { Taken } from './takeModel';
import { createTakes } from './takes';
import { createTakeTrace } from './takeTrace';

type Given = {
  store: Store<StudioState>;
  bridge: VarNeloBridge;
  feeds: Feeds;
  previews: CanvasPreviews;
  page: Window;
  /** What the previous page had on air. */
  takenOver?: Taken;
  masterLevel: () => number;
  addLog: (line: string) => void;
};

/** If the picture hangs, the sound waits no longer than this. */
const SHOWN_WITHIN_MS = 2000;

/** Keeps what is on air, and makes the picture of it. */
export const createProgram = ({ store, bridge, feeds, previews, page, takenOver, masterLevel, addLog }: Given) => {
  const takeTrace = createTakeTrace({ feeds, masterLevel, addLog });
  const isSeen = (): boolean => buses.program.isSeen();
  const takes = createTakes({ store, takenOver, isSeen, trace: takeTrace.trace, addLog });
  const stopAutomaticTakes = startAutomaticTakes({ store, previews, page, take: takes.takeSilently });
  const edit = { store, previews: previews.store };
  const buses = {
    program: createBus({
      ...programContent({ ...edit, onAir: takes.onAir }),
      sources: feeds.sources,
      onReport: (report) => {
        if (report.kind === 'settled') takes.settle(report.take);
        else bridge.logs?.event?.('info', 'transition', report.line);
      },
      addLog,
    }),
    preview: createBus({ ...previewContent(edit), sources: feeds.sources, onReport: () => {}, addLog }),
  };
  const sampleMetrics = createMetricsSampler({ store, addLog });

  return {
    onAir: takes.onAir,
    change: takes.change,
    takeOffAir: takes.takeOffAir,
    takeScene: takes.takeScene,
    /** Resolves when the latest change is in the picture, for a sound that must not be heard before that. */
    untilShown: () =>
      new Promise<void>((settled) => {
        setTimeout(settled, SHOWN_WITHIN_MS);
        void buses.program.untilShown().then(settled);
      }),
    createProgramRenderer: ({ bus = 'program', ...shape }: ViewShape & { bus?: keyof typeof buses }): ProgramRenderer =>
      buses[bus].openTrack(shape),
    /**
     * The picture that guests get of the show. While it stands still, grain keeps its encoder fed, as in the broadcast.
     */
    createReturnRenderer: ({ bus, ...shape }: ViewShape & { bus: keyof typeof buses }): BroadcastRenderer =>
      buses[bus].openTrack(shape, { onMetrics: () => {} }),
    createBroadcastRenderer: (shape: ViewShape): BroadcastRenderer =>
      buses.program.openTrack(shape, { onMetrics: sampleMetrics }),
    captureStill: buses.program.captureStill,
    attachProgramPaneCanvas: buses.program.showIn,
    attachPreviewPaneCanvas: buses.preview.showIn,
    actions: takes.actions,
    dispose: () => {
      buses.preview.dispose();
      buses.program.dispose();
      stopAutomaticTakes();
      takes.dispose();
      takeTrace.dispose();
    },
  };
};
export type Program = ReturnType<typeof createProgram>;
export const useProgram = createArea<Program>('program');
