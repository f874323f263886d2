import { freeBuffer } from '../../../freeBuffer';
import type { Size } from '../../composition';
import type { SentVideo } from './bitrateFiller';
import type { ToViewer, ViewCounts, ViewShape } from './messages';
import { type Pipeline, type PipelineGiven, startPipeline } from './pipeline';

const STILL_WITHIN_MS = 10_000;

/** Counted where frames leave, once a second. `frames` is the total since the view began. */
export type ProgramRendererMetrics = ViewCounts & { canvas: string; updatedAt: number };

/** A view on the shared picture, as a track. */
export type ProgramRenderer = {
  track: MediaStreamTrack;
  getMetrics: () => ProgramRendererMetrics;
  stop: () => void;
};

/** The copy that is published. Only it gets grain, when the sender's statistics say that the encoder starves. */
export type BroadcastRenderer = ProgramRenderer & { recordSent: (entry: SentVideo, maxKbps: number) => void };

/** One picture for all who look at it. While nobody does, nothing runs. */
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
    const track = new MediaStreamTrackGenerator({ kind: 'video' });
    const stamped = (counts: ViewCounts) => ({ ...counts, canvas: `${width}x${height}`, updatedAt: Date.now() });
    let metrics = stamped({ renderFps: 0, drawMs: 0, sourceCount: 0, frames: 0 });
    const target = { role: published ? 'published' : 'local', frames: track.writable } as const;
    const view = addView({ width, height, fps }, target, (counts) => {
      metrics = stamped(counts);
      if (counts.renderFps > 0) published?.onMetrics(metrics);
    });
    return {
      track,
      getMetrics: () => metrics,
      recordSent: ({ timestamp, bytesSent, targetBitrate, qualityLimitationReason }, maxKbps) =>
        view.recordSent({ timestamp, bytesSent, targetBitrate, qualityLimitationReason }, maxKbps),
      stop: () => {
        view.remove();
        track.stop();
      },
    };
  };

  const openViewer = (shape: ViewShape, task: Omit<ToViewer, 'port'>, onImage?: (image: ArrayBuffer) => void) => {
    const worker = new Worker(new URL('./viewerWorker.ts', import.meta.url), { type: 'module', name: 'viewer' });
    const { port1, port2 } = new MessageChannel();
    const start: ToViewer = { ...task, port: port1 };
    worker.postMessage(start, task.canvas ? [port1, task.canvas] : [port1]);
    worker.onmessage = ({ data }: MessageEvent<ArrayBuffer>) => {
      onImage?.(data);
      freeBuffer(data);
    };
    const view = addView(shape, { role: 'viewer', port: port2 });
    return {
      reshape: view.reshape,
      stop: () => {
        view.remove();
        worker.onmessage = null;
        worker.terminate();
      },
    };
  };

  return {
    openTrack,
    /** The canvas belongs to a worker from now on. */
    showIn: (element: HTMLCanvasElement, shape: ViewShape) =>
      openViewer(shape, { canvas: element.transferControlToOffscreen() }),
    /** One image at a time, valid during the call. Pictures that come while one is being encoded are left out. */
    encode: (shape: ViewShape, encoding: ImageEncodeOptions, onImage: (image: ArrayBuffer) => void) =>
      openViewer(shape, { encoding }, onImage),
    /** A PNG of the picture, composed in this size. */
    captureStill: ({ width, height }: Size) =>
      new Promise<Blob>((resolve, reject) => {
        const type = 'image/png';
        const viewer = openViewer({ width, height, fps: 1 }, { encoding: { type } }, (image) => {
          clearTimeout(limit);
          viewer.stop();
          resolve(new Blob([image], { type }));
        });
        const limit = setTimeout(() => {
          viewer.stop();
          reject(new Error('Studio could not capture the current Vero image.'));
        }, STILL_WITHIN_MS);
      }),
    dispose: () => {
      running?.end();
      running = undefined;
    },
  };
};
export type Bus = ReturnType<typeof createBus>;
