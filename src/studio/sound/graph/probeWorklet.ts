/*
 * Runs on the audio thread and writes the power of its inputs, block by block, into shared memory,
 * so no messages pass to the page.
 */
import { noteBlock, PROBE_PROCESSOR } from './probeMemory';

declare const registerProcessor: (name: string, processor: unknown) => void;
declare class AudioWorkletProcessor {}

class ProbeProcessor extends AudioWorkletProcessor {
  private readonly memory: Float32Array;
  private block = 0;

  constructor({ processorOptions }: { processorOptions: { memory: Float32Array } }) {
    super();
    this.memory = processorOptions.memory;
  }

  process(inputs: Float32Array[][]): boolean {
    noteBlock(this.memory, this.block, inputs);
    this.block += 1;
    // Keeps the processor alive while nothing is connected.
    return true;
  }
}

registerProcessor(PROBE_PROCESSOR, ProbeProcessor);
