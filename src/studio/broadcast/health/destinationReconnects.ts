export const MAX_RECONNECTS = 4;
const RECONNECT_AFTER_MS = [1000, 2000, 4000, 8000];

/** `dueAt` is missing while an attempt runs, and after the last one. */
type Entry = { attempt: number; dueAt?: number; isExhausted?: true };

/** Says when to try each lost destination again. This ends early only if the service reports that it is back. */
export const createDestinationReconnectScheduler = () => {
  const entries = new Map<string, Entry>();
  const schedule = (id: string, attempt: number, now: number) =>
    entries.set(id, { attempt, dueAt: now + (RECONNECT_AFTER_MS[attempt] ?? 0) });
  const isTrying = (id: string): boolean => entries.has(id) && !entries.get(id)?.isExhausted;

  return {
    isTrying,
    markDown: (id: string, now: number) => {
      if (!isTrying(id)) schedule(id, 0, now);
    },
    markUp: (id: string) => {
      entries.delete(id);
    },
    poll: (now: number): { id: string; attempt: number }[] =>
      [...entries]
        .filter(([, { dueAt }]) => dueAt !== undefined && dueAt <= now)
        .map(([id, entry]) => {
          entries.set(id, { attempt: entry.attempt + 1 });
          return { id, attempt: entry.attempt + 1 };
        }),
    settleFailure: (id: string, now: number) => {
      const entry = entries.get(id);
      // The destination came back while the attempt ran, and may have been lost again.
      if (!entry || entry.dueAt !== undefined) return;
      if (entry.attempt < MAX_RECONNECTS) schedule(id, entry.attempt, now);
      else entry.isExhausted = true;
    },
  };
};
