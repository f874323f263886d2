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
  /** A webinar's public link allows the chat too, but only to people on stage. */
  const allowsChat = ({ inviteId, webinar }: Contribution): boolean =>
    webinar?.role !== 'attendee' && store.find('invites', inviteId)?.allowBackstageChat === true;
  const isInside = (contribution: Contribution): boolean =>
    contribution.admissionStatus === 'approved' && !contribution.endReason;

  return {
    mayRead: (contribution: Contribution): boolean => isInside(contribution) && allowsChat(contribution),
    checkGuest: (contribution: Contribution): void => {
      if (!isInside(contribution)) throw new Refusal(403, 'Backstage chat opens when the host lets you in.');
      if (!allowsChat(contribution)) throw new Refusal(403, 'The host has not opened the backstage chat to you.');
    },
    /** `since`: a guest reads nothing from before their arrival, because a production may last for several shows. */
    list: (productionId: string, query: URLSearchParams, since = '') => {
      const limit = query.has('limit') ? asNumber(query.get('limit')) : 50;
      if (!limit || !Number.isInteger(limit) || limit < 1 || limit > LARGEST_PAGE)
        throw new Refusal(400, 'limit must be an integer between 1 and 100.');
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
