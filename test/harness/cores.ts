import { availableParallelism } from 'node:os';

/** A Studio on air needs four cores, with everything that measures it. */
export const hasCoresForTwo = availableParallelism() >= 8;
