import type { CreatedInvite } from '../../../bridge/guests/production';
import type { InviteLinks } from '../remote';

const KEY = 'varnelo:invite-links:v1';
const MOST = 40;

type Entry = InviteLinks & { id: string; expiresAt: string };
type Entries = Record<string, Entry>;

const isValid = (entry: Partial<Entry> | null | undefined): entry is Entry =>
  Date.parse(entry?.expiresAt ?? '') > Date.now();

/** Warns of an address that means "this computer", wherever it is opened. Other links get an empty text. */
export const linkWarning = (link = ''): string =>
  /^(localhost|127\..*|\[::1\])$/.test(URL.parse(link)?.hostname ?? '')
    ? 'Only for trying out: nobody on another computer can join.'
    : '';

/** Stores the links of invitations until they expire, because the service sends them only once. */
export const createInviteLinks = (storage: Pick<Storage, 'getItem' | 'setItem'>) => {
  const read = (): Entries => {
    try {
      const stored: unknown = JSON.parse(storage.getItem(KEY) ?? '{}');
      const entries = Object.entries((stored ?? {}) as Partial<Entries>);
      return Object.fromEntries(entries.filter((entry): entry is [string, Entry] => isValid(entry[1])));
    } catch {
      return {};
    }
  };
  const write = (entries: Entries) => {
    const newest = Object.entries(entries)
      .sort(([, a], [, b]) => Date.parse(b.expiresAt) - Date.parse(a.expiresAt))
      .slice(0, MOST);
    try {
      storage.setItem(KEY, JSON.stringify(Object.fromEntries(newest)));
    } catch {
      // Without storage, the link is known only until Studio closes.
    }
  };
  return {
    remember: ({ id, expiresAt, universalLink, deepLink, code, webinarRole }: CreatedInvite) => {
      const links = { universalLink, deepLink, code, ...(webinarRole && { webinarRole }) };
      if (expiresAt && (universalLink || deepLink)) write({ ...read(), [id]: { id, ...links, expiresAt } });
    },
    read: (id: string): InviteLinks | undefined => read()[id],
    forget: (id: string) => {
      const { [id]: known, ...others } = read();
      if (known) write(others);
    },
  };
};
export type InviteLinksStore = ReturnType<typeof createInviteLinks>;
