/*
 * Checks that a delayed opening of a gate cannot outlive a later choice. Simulated gain nodes
 * record timed commands against a clock that the test moves by hand, so no sound is played.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Socket, SoundInput } from '../graph/soundInputs';
import { createSoundSwitch } from './soundSwitch';

/** Records the commands of a gain. The command with the latest time decides where it ends, not the last one given. */
class Gate {
  private orders: { to: number; at: number }[] = [];
  readonly gain = {
    setTargetAtTime: (to: number, at: number) => this.orders.push({ to, at }),
    cancelScheduledValues: (from: number) => {
      this.orders = this.orders.filter(({ at }) => at < from);
    },
  };
  constructor(readonly context: unknown) {}
  connect = (to: unknown) => to;
  /**
   * Sorting keeps equal times in the order given, so among those the later command wins.
   */
  endsAt = () => this.orders.toSorted((a, b) => a.at - b.at).at(-1)?.to ?? 0;
}

afterEach(() => void vi.unstubAllGlobals());

test.each([0, 0.03, 0.05, 0.1])('a window in Preview stays silent when two others go on air %d s later', (later) => {
  vi.stubGlobal('GainNode', Gate);
  const context = { currentTime: 1 };
  const origins = createSoundSwitch();
  const gates: Record<string, Gate> = {};
  for (const key of ['private', 'slides', 'film']) {
    const connect = (gate: Gate) => {
      gates[key] = gate;
      return gate;
    };
    origins.add(key, { plugInto: () => ({ node: { connect } }) } as unknown as SoundInput);
  }
  origins.input.plugInto({ context } as Socket);
  origins.choose({ origins: ['private'], isOnAir: false });
  // The first choice opens `private` at 1.06. With `later` at 0.03 the gate is closed from 1.03,
  // so without a cancellation the opening at 1.06 would come last and win. At 0.1 it is already
  // past.
  context.currentTime += later;
  origins.choose({ origins: ['slides', 'film'], isOnAir: true });
  expect(Object.values(gates).map((gate) => gate.endsAt())).toEqual([0, 1, 1]);
});
