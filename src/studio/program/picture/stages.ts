/*
 * Starts the workers of one bus, wires them to each other and keeps the wiring whole when one is
 * lost. Neighbours talk over message channels, so what they exchange does not pass through the
 * page. The current workers are in four variables that a replacement overwrites; a new worker is
 * then joined again, and `onReplaced` lets the caller repeat what the lost one knew. The
 * compositor needs no such call, as its sources are followed anew when it starts.
 */
import { clockZero } from '../../../clockZero';
import { watchLife } from '../../../workerLife';
import type { Feeds } from '../../feeds';
import type { FromCompositor, FromOutlet, ToCompositor, ToOutlet, ToPacer, ToPainter, ViewCounts } from './messages';
import { followSources } from './sourceConnections';

type Given = {
  sources: Feeds['sources'];
  onReport: (report: FromCompositor) => void;
  onCounts: (id: number, counts: ViewCounts) => void;
  /** The new worker knows nothing that the lost one had been told. */
  onReplaced: Record<'painter' | 'outlet' | 'pacer', () => void>;
  addLog: (line: string) => void;
};

/**
 * The workers that make the picture of one bus: painter → compositor → outlet → pacer. A lost worker is replaced and
 * joined to its neighbours, which keep running.
 */
export const startStages = ({ sources, onReport, onCounts, onReplaced, addLog }: Given) => {
  let lastError = '';

  // An error in a worker may come back with every frame.
  const logError = ({ message = 'a worker could not be loaded' }: ErrorEvent) => {
    // Compares with the last message only: A, A, B, A is logged as A, B, A.
    if (message !== lastError) addLog(`[program-renderer] ${message}`);
    lastError = message;
  };

  const openStage = <Message>(name: string, worker: Worker, replace: () => void) => {
    const stopWatching = watchLife(worker, () => {
      addLog(`[program-renderer] the ${name} has stopped and is replaced.`);
      replace();
    });
    worker.onerror = logError;
    return {
      worker,
      tell: (message: Message, transfer: Transferable[] = []) => worker.postMessage(message, transfer),
      end: () => {
        // Before the worker is terminated, so that an intended end is not taken for a loss and
        // answered with a replacement.
        stopWatching();
        worker.terminate();
      },
    };
  };

  const startPainter = () => {
    const worker = new Worker(new URL('./painterWorker.ts', import.meta.url), { type: 'module', name: 'painter' });
    return openStage<ToPainter>('painter', worker, () => {
      // Assigned first, because both the join and the caller's messages go to whatever `painter`
      // holds.
      painter = startPainter();
      joinPainter();
      onReplaced.painter();
    });
  };

  const startCompositor = () => {
    const worker = new Worker(new URL('./compositorWorker.ts', import.meta.url), {
      type: 'module',
      name: 'compositor',
    });
    const stage = openStage<ToCompositor>('compositor', worker, replaceCompositor);
    worker.onmessage = ({ data }: MessageEvent<FromCompositor>) => onReport(data);
    // Connect the sources before the first state: a compositor does not wait for a source that it does not know.
    const leaveSources = followSources(sources, stage.tell);
    return {
      ...stage,
      // Takes the place of the stage's own `end`, which it calls after the sources are let go, so
      // that no source change is posted to an ended worker.
      end: () => {
        leaveSources();
        stage.end();
      },
    };
  };
  // Reached from the life watch and from the outlet's report. Ending the old compositor first also
  // ends its watch, so one loss does not lead to two replacements. Both neighbours need new
  // channels, as the old ones led to the old worker.
  const replaceCompositor = () => {
    compositor.end();
    compositor = startCompositor();
    joinOutlet();
    joinPainter();
  };

  const startOutlet = () => {
    const worker = new Worker(new URL('./outletWorker.ts', import.meta.url), { type: 'module', name: 'outlet' });
    const stage = openStage<ToOutlet>('outlet', worker, () => {
      outlet = startOutlet();
      joinOutlet();
      onReplaced.outlet();
    });
    worker.onmessage = ({ data }: MessageEvent<FromOutlet>) => {
      if (data.kind === 'counts') return onCounts(data.id, data.counts);
      addLog('[program-renderer] the compositor stopped answering and is replaced; the last picture stays on air.');
      replaceCompositor();
    };
    return stage;
  };

  const startPacer = () => {
    const worker = new Worker(new URL('./pacerWorker.ts', import.meta.url), { type: 'module', name: 'pacer' });
    // Nothing is joined here: the pacer gets its ports from the caller, one for each track.
    return openStage<ToPacer>('pacer', worker, () => {
      pacer = startPacer();
      onReplaced.pacer();
    });
  };

  const joinPainter = () => {
    const { port1, port2 } = new MessageChannel();
    painter.tell({ kind: 'compositor', port: port1 }, [port1]);
    compositor.tell({ kind: 'painter', port: port2 }, [port2]);
  };
  const joinOutlet = () => {
    const { port1, port2 } = new MessageChannel();
    // Read once, so that both ends are given the same epoch.
    const epoch = clockZero();
    compositor.tell({ kind: 'outlet', port: port1, epoch }, [port1]);
    outlet.tell({ kind: 'compositor', port: port2, epoch }, [port2]);
  };

  // The workers are started before any join, since a join posts to two of them. The functions
  // above use these variables only when called, which is why they can be defined earlier.
  let painter = startPainter();
  let compositor = startCompositor();
  let outlet = startOutlet();
  let pacer = startPacer();
  joinOutlet();
  joinPainter();

  return {
    // Looks up the worker at each call, so a caller that keeps this function reaches the
    // replacement too.
    tellPainter: (message: ToPainter, transfer?: Transferable[]) => painter.tell(message, transfer),
    tellOutlet: (message: ToOutlet, transfer?: Transferable[]) => outlet.tell(message, transfer),
    tellPacer: (message: ToPacer, transfer?: Transferable[]) => pacer.tell(message, transfer),
    end: () => {
      for (const stage of [painter, compositor, outlet, pacer]) stage.end();
    },
  };
};
