import { freeBuffer } from '../../../freeBuffer';
import { watchLife } from '../../../workerLife';
import type { Size } from '../../composition';
import type { SentVideo } from './bitrateFiller';
import type { ToViewer, ViewCounts, ViewerTask, ViewShape } from './messages';
import { type Pipeline, type PipelineGiven, startPipeline } from './pipeline';

const STILL_WITHIN_MS = 10_000;

/** Counted where frames leave, once a second. `frames` is the total since the view began. */
export type ProgramRendererMetrics = ViewCounts & { canvas: string; updatedAt: number };

/** A view of the shared picture, as a track. */
export type ProgramRenderer = {
  track: MediaStreamTrack;
  /** If the worker that writes into the track dies, the track ends, and the picture continues in a new one. */
  onTrackReplaced: (listener: (track: MediaStreamTrack) => void) => void;
  getMetrics: () => ProgramRendererMetrics;
  stop: () => void;
};

/** The published view. Only this one gets grain, when the sender's statistics show that its encoder is starving. */
export type BroadcastRenderer = ProgramRenderer & { recordSent: (entry: SentVideo, maxKbps: number) => void };

/** One picture, shared by all its views. Nothing runs while there are none. */
export const createBus = (given: PipelineGiven) => {
  let running: Pipeline | undefined;

  const addView: Pipeline['addView'] = (...asked) => {
    running ??= startPipeline(given);
    const pipeline = running;
    const view = pipeline.addView(...asked);
    return {
      ...view,
      remove: () => {
        view.remove();
        if (pipeline !== running || pipeline.hasViews()) return;
        pipeline.end();
        running = undefined;
      },
    };
  };

  const openTrack = (
    { width, height, fps }: ViewShape,
    published?: { onMetrics: (metrics: ProgramRendererMetrics) => void },
  ): BroadcastRenderer => {
    if (typeof MediaStreamTrackGenerator === 'undefined') throw new Error('Vero renderer canvas is not available.');
    const stamped = (counts: ViewCounts) => ({ ...counts, canvas: `${width}x${height}`, updatedAt: performance.now() });
    let metrics = stamped({ renderFps: 0, drawMs: 0, sourceCount: 0, frames: 0 });
    let tellReplaced = (_track: MediaStreamTrack) => {};

    const open = () => {
      const track = new MediaStreamTrackGenerator({ kind: 'video' });
      const onLost = () => {
        track.stop();
        current = open();
        tellReplaced(current.track);
      };
      const target = { role: published ? 'published' : 'local', frames: track.writable, onLost } as const;
      const view = addView({ width, height, fps }, target, (counts) => {
        metrics = stamped(counts);
        if (counts.renderFps > 0) published?.onMetrics(metrics);
      });
      return { track, view };
    };
    let current = open();

    return {
      get track() {
        return current.track;
      },
      onTrackReplaced: (listener) => {
        tellReplaced = listener;
      },
      getMetrics: () => metrics,
      recordSent: ({ timestamp, bytesSent, targetBitrate, qualityLimitationReason }, maxKbps) =>
        current.view.recordSent({ timestamp, bytesSent, targetBitrate, qualityLimitationReason }, maxKbps),
      stop: () => {
        current.view.remove();
        current.track.stop();
      },
    };
  };

  /** `onLost` tells that the viewer's worker has ended. To keep watching, open another viewer. */
  const openViewer = (
    shape: ViewShape,
    task: ViewerTask,
    { onImage, onLost }: { onImage?: (image: ArrayBuffer) => void; onLost: () => void },
  ) => {
    const worker = new Worker(new URL('./viewerWorker.ts', import.meta.url), { type: 'module', name: 'viewer' });
    const tell = (message: ToViewer, transfer: Transferable[]) => worker.postMessage(message, transfer);
    const openPort = () => {
      const { port1, port2 } = new MessageChannel();
      tell({ kind: 'frames', port: port1 }, [port1]);
      return port2;
    };
    const stopWatching = watchLife(worker, () => {
      view.remove();
      onLost();
    });
    tell({ kind: 'task', ...task }, task.canvas ? [task.canvas] : []);
    worker.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
      onImage?.(data);
      freeBuffer(data);
    };
    const view = addView(shape, { role: 'viewer', openPort });
    return {
      reshape: view.reshape,
      stop: () => {
        view.remove();
        stopWatching();
        worker.onmessage = null;
        worker.terminate();
      },
    };
  };

  return {
    isSeen: (): boolean => running !== undefined,
    /** Resolves when the latest change is in the picture, or at once while there are no views. */
    untilShown: async () => running?.untilShown(),
    openTrack,
    /** The canvas belongs to a worker from now on. */
    showIn: (element: HTMLCanvasElement, shape: ViewShape, onLost: () => void) =>
      openViewer(shape, { canvas: element.transferControlToOffscreen() }, { onLost }),
    /** A PNG of the picture, composed in this size. */
    captureStill: ({ width, height }: Size) =>
      new Promise<Blob>((resolve, reject) => {
        const type = 'image/png';
        const end = () => {
          clearTimeout(limit);
          viewer.stop();
        };
        const fail = () => {
          end();
          reject(new Error('Studio could not capture the current Vero image.'));
        };
        const onImage = (image: ArrayBuffer) => {
          end();
          resolve(new Blob([image], { type }));
        };
        const limit = setTimeout(fail, STILL_WITHIN_MS);
        const viewer = openViewer({ width, height, fps: 1 }, { encoding: { type } }, { onImage, onLost: fail });
      }),
    dispose: () => {
      running?.end();
      running = undefined;
    },
  };
};
