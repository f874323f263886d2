import { watchLife } from '../../workerLife';
import type { Size } from '../composition';
import type { PersonModel } from '../filters';
import type { FrameReport, FromIntake, SurfaceShape, ToIntake } from './messages';

/** A worker that has not closed itself by then is stuck. */
const ENDS_WITHIN_MS = 2000;

type Given = {
  track: MediaStreamTrack;
  onFrame: (report: FrameReport) => void;
  onError: (message: string) => void;
  /** A filter of one of its layers is left out. */
  onFilterFailed: (message: string) => void;
  person: PersonModel;
  onLost: () => void;
};

/** The page's side of the worker that reads a track. It does not stop the track: its owner does. */
export const startIntake = ({ track, onFrame, onError, onFilterFailed, person, onLost }: Given) => {
  const worker = new Worker(new URL('./intakeWorker.ts', import.meta.url), { type: 'module', name: 'intake' });
  const pixelAnswers = new Map<number, (pixels?: ImageData) => void>();
  let lastId = 0;
  let leavePerson = () => {};
  const answerNothing = () => {
    for (const answer of pixelAnswers.values()) answer();
  };
  const stopWatching = watchLife(worker, () => {
    answerNothing();
    leavePerson();
    onLost();
  });

  const tell = (message: ToIntake, transfer: Transferable[] = []) => worker.postMessage(message, transfer);
  // Hand over the track only when the worker runs: the browser never frees a track that is stopped before it is read.
  const handOver = () => {
    if (track.readyState !== 'live') return;
    const frames = new MediaStreamTrackProcessor({ track, maxBufferSize: 1 }).readable;
    tell({ kind: 'read', frames }, [frames]);
  };
  worker.onerror = ({ message }) => onError(message || 'it could not be loaded');
  worker.onmessage = ({ data }: MessageEvent<FromIntake>) => {
    if (data.kind === 'ready') return handOver();
    if (data.kind === 'frame') return onFrame(data);
    if (data.kind === 'filter-failed') return onFilterFailed(data.message);
    if (data.kind === 'needs-person') {
      leavePerson = person.connect((port) => tell({ kind: 'person', port }, port ? [port] : []));
      return;
    }
    pixelAnswers.get(data.id)?.(data.pixels);
    pixelAnswers.delete(data.id);
  };

  return {
    setRate: (fps: number) => tell({ kind: 'rate', fps }),
    setResting: (isResting: boolean) => tell({ kind: 'rest', isResting }),
    /** For a compositor: it sends its orders into the port, and gets deliveries. */
    connect: () => {
      const id = ++lastId;
      const { port1, port2 } = new MessageChannel();
      tell({ kind: 'connect', id, port: port1 }, [port1]);
      return { port: port2, close: () => tell({ kind: 'leave', id }) };
    },
    /** From now on, the worker draws into the canvas. `hasAlpha` cannot change later. */
    addSurface: (element: HTMLCanvasElement, hasAlpha: boolean) => {
      const id = ++lastId;
      const canvas = element.transferControlToOffscreen();
      tell({ kind: 'surface', id, canvas, hasAlpha }, [canvas]);
      return {
        reshape: (shape: SurfaceShape) => tell({ kind: 'shape', id, shape }),
        close: () => tell({ kind: 'leave', id }),
      };
    },
    readPixels: (size?: Size) =>
      new Promise<ImageData | undefined>((answer) => {
        const id = ++lastId;
        pixelAnswers.set(id, answer);
        tell({ kind: 'pixels', id, size });
      }),
    /** The worker returns its frame first: a camera lends out only a few. */
    end: () => {
      stopWatching();
      leavePerson();
      worker.onmessage = null;
      tell({ kind: 'end' });
      setTimeout(() => worker.terminate(), ENDS_WITHIN_MS);
      answerNothing();
    },
  };
};
export type Intake = ReturnType<typeof startIntake>;
