import type { Kind } from '../media/peers';

const VERBS: [Kind, string][] = [
  ['sound', 'hear'],
  ['picture', 'see'],
];

/** Tells when a stream begins to arrive and when it no longer does, as often as it is asked to look. */
export const createArrivals = (what: string, receives: (kind: Kind) => boolean, say: (line: string) => void) => {
  const told = { sound: false, picture: false };
  return (): void => {
    for (const [kind, verb] of VERBS) {
      if (receives(kind) === told[kind]) continue;
      told[kind] = !told[kind];
      say(told[kind] ? `You ${verb} ${what}.` : `You no longer ${verb} ${what}.`);
    }
  };
};
