export const DISPLAY_MEDIA_LOOKUP_DEADLINE_MS = 8000;

export type CaptureLog = { info: (line: string) => void; warn: (line: string) => void };

export class LookupTimeout extends Error {}

/** Limits the wait, not the lookup. A hanging lookup is abandoned, and the next one starts from the beginning. */
export const withLookupDeadline = <Found>(lookup: Promise<Found>, message: string): Promise<Found> =>
  new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new LookupTimeout(message)), DISPLAY_MEDIA_LOOKUP_DEADLINE_MS);
    lookup.then(resolve, reject).finally(() => clearTimeout(timer));
  });

/** Marks that a lookup is running. After a `reset`, the end of an old lookup does not clear the mark of a newer one. */
export const createFlight = () => {
  let owner: object | undefined;
  return {
    inFlight: () => owner !== undefined,
    during: async <Found>(lookup: () => Promise<Found>): Promise<Found> => {
      const own = {};
      owner = own;
      try {
        return await lookup();
      } finally {
        if (owner === own) owner = undefined;
      }
    },
    reset: () => {
      owner = undefined;
    },
  };
};
