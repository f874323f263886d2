import { afterEach, expect, test, vi } from 'vitest';
import { createSend } from './nodes';

afterEach(() => void vi.unstubAllGlobals());

test('a send opens only after the change that made it is complete', async () => {
  const done: string[] = [];
  class Gain {
    readonly context = { currentTime: 0 };
    readonly gain = {
      value: 0,
      cancelScheduledValues: () => this.gain,
      setValueAtTime: () => this.gain,
      setTargetAtTime: () => done.push('is heard'),
    };
    connect = (to: unknown) => to;
  }
  vi.stubGlobal('GainNode', Gain);
  const take = () => {
    createSend(new Gain() as unknown as AudioNode, new Gain() as unknown as AudioNode);
    done.push('leaves its place');
  };
  take();
  // Lets the queued fade run. Without this, the list would hold only `leaves its place`.
  await Promise.resolve();
  expect(done).toEqual(['leaves its place', 'is heard']);
});
