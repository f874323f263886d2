/*
 * Runs on the audio thread and mixes the streams of one input into a stereo output. Each message
 * from the intake worker brings the ring memory of a new stream, which becomes a playout;
 * `process` then lets every playout add its samples to the same two arrays.
 */
import { PLAYOUT_PROCESSOR, type ProcessorOptions, type ToProcessor } from './messages';
import { createPlayout, type Playout } from './playout';
import { viewRing } from './ring';

declare const sampleRate: number;
declare const registerProcessor: (name: string, processor: unknown) => void;
declare class AudioWorkletProcessor {
  readonly port: MessagePort;
}

/** Plays the sum of all streams of one input, each with its own clock. */
class PlayoutProcessor extends AudioWorkletProcessor {
  private readonly playouts: Playout[] = [];
  private isWanted = true;

  constructor({ processorOptions }: { processorOptions: ProcessorOptions }) {
    super();
    this.port.onmessage = ({ data }: MessageEvent<ToProcessor>) => {
      // Playouts that still hold samples go on; "end" merely says that no further streams will
      // come.
      if (data === 'end') this.isWanted = false;
      else
        this.playouts.push(
          createPlayout({ ...data, ...processorOptions, ring: viewRing(data.memory), outputRate: sampleRate }),
        );
    };
  }

  process(_inputs: unknown, outputs: Float32Array[][]): boolean {
    const left = outputs[0]?.[0];
    const right = outputs[0]?.[1];
    // `Date.now()` is the only clock that this thread shares with the worker.
    const nowMs = Date.now();
    // Counts down, so that removing a finished playout does not shift one that is still to be
    // played.
    for (let index = this.playouts.length - 1; left && right && index >= 0; index -= 1) {
      if (!this.playouts[index]?.(left, right, nowMs)) this.playouts.splice(index, 1);
    }
    // Returning true keeps the node alive while it is silent, such as before the first stream
    // arrives.
    return this.isWanted || this.playouts.length > 0;
  }
}

registerProcessor(PLAYOUT_PROCESSOR, PlayoutProcessor);
