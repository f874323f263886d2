export const DISPLAY_MEDIA_LOOKUP_DEADLINE_MS = 8000;

export type CaptureLog = { info: (line: string) => void; warn: (line: string) => void };

export class LookupTimeout extends Error {}

/** Only the wait ends: a lookup that hangs is left behind, and the next one starts afresh. */
export const withLookupDeadline = <Found>(lookup: Promise<Found>, message: string): Promise<Found> =>
  new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(new LookupTimeout(message)), DISPLAY_MEDIA_LOOKUP_DEADLINE_MS);
    lookup.then(resolve, reject).finally(() => clearTimeout(timer));
  });

/** One lookup at a time. The mark belongs to who set it: one that ends after a reset leaves a newer one's alone. */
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
