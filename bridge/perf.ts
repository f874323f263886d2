/*
 * Declares the calls of the `perf` domain; `write` puts a single value into a list, so that
 * `lines` is an array either way.
 */
import { openCall, shapedAcknowledged } from './declaration';

const profileLines = (lines: unknown) => ({ lines: Array.isArray(lines) ? lines : [lines] });

export const perf = {
  domain: 'perf',
  members: {
    begin: openCall(),
    sample: openCall(),
    end: openCall(),
    reveal: openCall(),
    write: shapedAcknowledged(profileLines),
  },
};
