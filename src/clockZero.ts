/**
 * The time of day at which this thread's `performance.now()` was zero. Two threads that call this at the same moment can
 * then compare their times. `performance.timeOrigin` does not allow that: each thread sets it when it starts, and between
 * two starts the computer may have slept, or its clock may have been set.
 */
export const clockZero = (): number => Date.now() - performance.now();
