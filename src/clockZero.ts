/**
 * The time of day at which this thread's `performance.now()` was zero, as the clock stands at this moment. Two threads that
 * ask at the same moment can compare their times from then on. `performance.timeOrigin` cannot be compared: a thread
 * takes it when it begins, and the computer may have slept or got another time of day between two beginnings.
 */
export const clockZero = (): number => Date.now() - performance.now();
