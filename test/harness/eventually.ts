import { setTimeout as sleep } from 'node:timers/promises';

/** The limit is long enough for a busy computer. A test that passes does not wait for it. */
export const eventually = async <Value>(
  read: () => Value | Promise<Value>,
  isRight: (value: Value) => unknown = Boolean,
  withinMs = 30_000,
): Promise<NonNullable<Value>> => {
  const until = Date.now() + withinMs;
  for (;;) {
    const began = performance.now();
    const value = await read();
    if (isRight(value)) return value as NonNullable<Value>;
    if (Date.now() > until) throw new Error(`Not within ${withinMs} ms; the last value was ${JSON.stringify(value)}.`);
    // A program that is started for each look must not keep the computer busy.
    await sleep(Math.min(200, Math.max(25, 2 * (performance.now() - began))));
  }
};
