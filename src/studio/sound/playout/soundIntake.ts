import { type FromIntake, type Origin, PLAYOUT_PROCESSOR, type ProcessorOptions, type ToIntake } from './messages';
import { GAPS, SKIPS } from './playout';
import workletAddress from './playoutWorklet.ts?worker&url';

/**
 * With 30 ms, a device had four gaps in an hour on a busy computer, and another program had one every three minutes.
 */
const MARGIN_MS = 60;

export type Plugged = {
  node: AudioNode;
  /** The same sound without the delay, for guests in a conversation. */
  quick?: AudioNode;
  /** What the operator hears, if that is ahead of the broadcast. */
  ahead?: AudioNode;
  unplug: () => void;
};

/** Plays samples that run on another clock in an audio graph. */
export const createSoundIntake = (context: AudioContext) => {
  const counts = new Int32Array(new SharedArrayBuffer(8));
  const loaded = context.audioWorklet.addModule(workletAddress);
  const worker = new Worker(new URL('./intakeWorker.ts', import.meta.url), { type: 'module', name: 'sound intake' });
  const enders = new Map<number, () => void>();
  let lastId = 0;

  const tell = (message: ToIntake, transfer: Transferable[] = []) => worker.postMessage(message, transfer);
  worker.onmessage = ({ data }: MessageEvent<FromIntake>) => enders.get(data.endedId)?.();

  return {
    /** `onEnded`: the origin has ended by itself, or could not be played. */
    open: (origin: Origin, onEnded = () => {}): Plugged => {
      const id = ++lastId;
      const node = new GainNode(context);
      enders.set(id, onEnded);
      loaded
        .then(() => {
          if (!enders.has(id)) return;
          const playout = new AudioWorkletNode(context, PLAYOUT_PROCESSOR, {
            numberOfInputs: 0,
            outputChannelCount: [2],
            processorOptions: {
              counts,
              burstMs: context.baseLatency * 1000,
              leastMarginMs: MARGIN_MS,
            } satisfies ProcessorOptions,
          });
          playout.connect(node);
          const { port } = playout;
          const transfer = 'frames' in origin ? [port, origin.frames] : [port];
          tell({ kind: 'open', id, origin, port, outputRate: context.sampleRate }, transfer);
        })
        .catch(() => enders.get(id)?.());
      return {
        node,
        unplug: () => {
          enders.delete(id);
          tell({ kind: 'close', id });
          node.disconnect();
        },
      };
    },
    counts: () => ({ gaps: Atomics.load(counts, GAPS), skips: Atomics.load(counts, SKIPS) }),
    dispose: () => {
      enders.clear();
      worker.terminate();
    },
  };
};
export type SoundIntake = ReturnType<typeof createSoundIntake>;
