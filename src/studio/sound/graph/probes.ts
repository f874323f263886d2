import { clearProbe, createProbeMemory, PROBE_PROCESSOR, PROBES_IN_A_BANK, readProbe, type Sides } from './probeMemory';
import workletAddress from './probeWorklet.ts?worker&url';

export type Probe = { measure: () => Sides; end: () => void };

/** Creates probes, which measure the signals of one context for as long as it lives. */
export const createProbes = (context: AudioContext) => {
  const loaded = context.audioWorklet.addModule(workletAddress);
  // Loading fails if the context is closed at once. Any other failure is reported when a probe is created.
  loaded.catch(() => {});

  const createBank = () => {
    const memory = createProbeMemory();
    const options: AudioWorkletNodeOptions = {
      numberOfInputs: PROBES_IN_A_BANK,
      numberOfOutputs: 0,
      channelCount: 2,
      channelCountMode: 'clamped-max',
      processorOptions: { memory },
    };
    const node = loaded
      .then(() => new AudioWorkletNode(context, PROBE_PROCESSOR, options))
      .catch((error: unknown) => {
        if (context.state !== 'closed') console.error('[audio] Levels cannot be measured.', error);
      });
    return { memory, node, free: Array.from({ length: PROBES_IN_A_BANK }, (_, place) => place) };
  };
  const banks = new Set<ReturnType<typeof createBank>>();

  return (from: AudioNode): Probe => {
    const bank = [...banks].find(({ free }) => free.length > 0) ?? createBank();
    banks.add(bank);
    const place = bank.free.shift() ?? 0;
    clearProbe(bank.memory, place);
    bank.node.then((node) => node && from.connect(node, 0, place));
    return {
      measure: () => readProbe(bank.memory, place),
      end: () => {
        bank.node.then((node) => node && from.disconnect(node, 0, place));
        bank.free.push(place);
      },
    };
  };
};
