import { type Account, newId } from '../accounts/accounts';
import { asNumber } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Contribution, Message } from './records';
import type { Store } from './store';

const LONGEST_MESSAGE = 2000;
const LARGEST_PAGE = 100;

const tooLong = () => new Refusal(400, 'Backstage messages are limited to 2,000 characters.');

const readBody = (given: unknown): string => {
  const text = typeof given === 'string' ? given : '';
  // The normal form of 240 KB of accents on one letter takes ten seconds.
  if (text.length > 4 * LONGEST_MESSAGE) throw tooLong();
  const body = text.replace(/\r\n?/g, '\n').normalize('NFC').trim();
  if (!body) throw new Refusal(400, 'Backstage message text is required.');
  if (body.length > LONGEST_MESSAGE) throw tooLong();
  return body;
};

/** The conversation between host and guests, which the audience never sees. */
export const createBackstage = (store: Store) => {
  /**
   * From when on a guest reads the messages: from their arrival, or, if they have come by a link for the audience, since
   * the host has brought them on stage. Empty while the chat is not open to them.
   */
  const readsSince = ({ inviteId, webinar, createdAt, backSince = createdAt }: Contribution): string => {
    const invite = store.find('invites', inviteId);
    if (!invite?.allowBackstageChat || webinar?.role === 'attendee') return '';
    return invite.webinarRole === 'attendee' ? (webinar?.onStageSince ?? '') : backSince;
  };
  const isInside = (contribution: Contribution): boolean =>
    contribution.admissionStatus === 'approved' && !contribution.endReason;

  return {
    mayRead: (contribution: Contribution): boolean => isInside(contribution) && readsSince(contribution) !== '',
    checkGuest: (contribution: Contribution): void => {
      if (!isInside(contribution)) throw new Refusal(403, 'Backstage chat opens when the host lets you in.');
      if (!readsSince(contribution)) throw new Refusal(403, 'The host has not opened the backstage chat to you.');
    },
    /** A production may last for several shows, so a guest (`reader`) does not read all of it. */
    list: (productionId: string, query: URLSearchParams, reader?: Contribution) => {
      const limit = query.has('limit') ? asNumber(query.get('limit')) : 50;
      if (!limit || !Number.isInteger(limit) || limit < 1 || limit > LARGEST_PAGE)
        throw new Refusal(400, 'limit must be an integer between 1 and 100.');
      const since = reader ? readsSince(reader) : '';
      const before = query.get('before');
      const after = query.get('after');
      const all = store
        .all('messages')
        .filter((message) => message.productionId === productionId && message.createdAt >= since);
      const indexOf = (id: string): number => {
        const index = all.findIndex((message) => message.id === id);
        if (index < 0) throw new Refusal(400, 'This place in the conversation is not known.');
        return index;
      };
      const end = before ? indexOf(before) : after ? indexOf(after) + 1 + limit : all.length;
      const start = after && !before ? indexOf(after) + 1 : Math.max(0, end - limit);
      const messages = all.slice(start, end);
      const page = {
        limit,
        before: messages.at(0)?.id ?? null,
        after: messages.at(-1)?.id ?? null,
        hasMoreBefore: start > 0,
        hasMoreAfter: end < all.length,
      };
      return { messages, page };
    },
    /** The host is the sender, unless a contribution is given. */
    send: (productionId: string, account: Account, given: unknown, contribution?: Contribution): Message =>
      store.put('messages', {
        id: newId(),
        productionId,
        body: readBody(given),
        createdAt: new Date().toISOString(),
        sender: {
          userId: account.id,
          role: contribution ? 'contributor' : 'owner',
          name: contribution?.label ?? (account.fullName || account.nickname || account.email),
          contributionId: contribution?.id ?? null,
        },
      }),
  };
};
