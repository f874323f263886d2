import type { Contribution } from './records';

const SILENT_AFTER_MS = 10_000;
const AWAY_AFTER_MS = 60_000;

export const REPORTED = ['connecting', 'vero', 'muted', 'disconnected'] as const;
export type Sign = { status: (typeof REPORTED)[number]; metrics: Record<string, number> };

/**
 * Knows which guests were heard from lately. Heartbeats come every two seconds, so they are not written to the disk.
 */
export const createPresence = () => {
  // After a restart, everybody gets the time to report again.
  const startedAt = performance.now();
  const signs = new Map<string, Sign & { at: number; since: number }>();
  /** Until when nobody could miss them. */
  const excused = new Map<string, number>();
  const lastSeenAt = (id: string): number => signs.get(id)?.at ?? startedAt;
  const isSilent = ({ id }: Contribution): boolean => performance.now() - lastSeenAt(id) > SILENT_AFTER_MS;

  return {
    see: (id: string, sign: Sign): void => {
      const now = performance.now();
      signs.set(id, { ...sign, at: now, since: signs.get(id)?.since ?? now });
    },
    forget: (id: string): void => {
      signs.delete(id);
      excused.delete(id);
    },
    /** The host is away, too: the same line may have failed for both. */
    excuse: ({ id }: Contribution): void => {
      excused.set(id, performance.now());
    },
    isSilent,
    /** How long they have been here. */
    hereForMs: ({ id }: Contribution): number => performance.now() - (signs.get(id)?.since ?? startedAt),
    isAway: ({ id }: Contribution): boolean =>
      performance.now() - Math.max(lastSeenAt(id), excused.get(id) ?? 0) > AWAY_AFTER_MS,
    statusOf: (contribution: Contribution): Sign['status'] | 'revoked' => {
      if (contribution.endReason === 'revoked') return 'revoked';
      if (contribution.endReason || isSilent(contribution)) return 'disconnected';
      return signs.get(contribution.id)?.status ?? 'connecting';
    },
    lastSign: ({ id }: Contribution) => {
      const at = new Date(Date.now() - performance.now() + lastSeenAt(id)).toISOString();
      return { lastSeenAt: at, metrics: { ...signs.get(id)?.metrics, updatedAt: at } };
    },
  };
};
export type Presence = ReturnType<typeof createPresence>;
