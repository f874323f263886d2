import type { Kind } from '../media/peers';

const VERBS: [Kind, string][] = [
  ['sound', 'hear'],
  ['picture', 'see'],
];

/** The returned function checks whether a stream arrives, and reports each change. */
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
