import type { AdmissionAnswer } from '../../bridge/guests/admission';

const MOST_IDS = 50;
const ID_PATTERN = /^[A-Za-z0-9:_.-]{1,160}$/;

/** Keeps the ids that are allowed in a notification and its links. */
export const validIds = (ids: readonly unknown[]): string[] =>
  ids.filter((id): id is string => typeof id === 'string' && ID_PATTERN.test(id)).slice(0, MOST_IDS);

/**
 * On some systems, the buttons of a notification open links. Any program could open such a link, and a waiting guest
 * knows their own id. So each link contains a key that only this run of the program knows.
 */
export const createAdmissionLinks = (scheme: string, key: string) => ({
  /** Brings the Studio to the front without answering anything. */
  open: `${scheme}://admission/open`,
  addressOf: ({ action, ids }: AdmissionAnswer): string =>
    `${scheme}://admission/${action}?ids=${encodeURIComponent(ids.join(','))}&key=${encodeURIComponent(key)}`,
  read: (link: string): AdmissionAnswer | undefined => {
    if (!URL.canParse(link)) return undefined;
    const { protocol, host, pathname, searchParams } = new URL(link);
    if (protocol !== `${scheme}:` || host !== 'admission' || searchParams.get('key') !== key) return undefined;
    const action = (['approve', 'decline'] as const).find((known) => pathname === `/${known}`);
    const ids = validIds((searchParams.get('ids') ?? '').split(','));
    return action && ids.length > 0 ? { action, ids } : undefined;
  },
});
export type AdmissionLinks = ReturnType<typeof createAdmissionLinks>;
