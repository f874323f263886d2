import type { AdmissionAnswer } from '../../bridge/guests/admission';

const MOST_IDS = 50;
const ID_PATTERN = /^[A-Za-z0-9:_.-]{1,160}$/;

/** The ids that may stand in a notification and in its links. */
export const validIds = (ids: readonly unknown[]): string[] =>
  ids.filter((id): id is string => typeof id === 'string' && ID_PATTERN.test(id)).slice(0, MOST_IDS);

/**
 * Where the system answers a notification by opening a link, anybody may open one: a page that a waiting guest has made
 * knows their id as well. So each link carries a key that only this run of the program knows.
 */
export const createAdmissionLinks = (scheme: string, key: string) => ({
  /** Brings the Studio to the front, and answers nothing. */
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
