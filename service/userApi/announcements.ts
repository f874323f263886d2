/*
 * Stores messages in one data file and gives an account the newest one it has not seen, one per
 * request. Fetching a message does not mark it: the client must report it as shown, or the same
 * message comes again. New messages go through the team sign-in and are appended, and the search
 * for the next one relies on that order.
 */
import { newId } from '../accounts/accounts';
import { signedInTeam } from '../accounts/team';
import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Call, Routes } from '../http/routes';
import type { UserServices } from './services';

type Announcement = { id: string; title: string; body: string; shownTo: string[]; pressedBy: string[] };

/** Messages for everybody. Each account sees a message once, the newest first. */
export const announcementRoutes = ({ signIns, dataFile }: UserServices): Routes => {
  const announcements = dataFile<{ list: Announcement[] }>('announcements', { list: [] });

  // Makes the handler for either list, so both reports check the sign-in and the message alike.
  const note = (list: 'shownTo' | 'pressedBy') => (call: Call) => {
    const { account } = signIns.signedIn(call);
    if (!announcements.read().list.some(({ id }) => id === call.params.id))
      throw new Refusal(404, 'There is no such message.');
    // The Set keeps an account once per list: ["x"] stays ["x"] when x reports again.
    announcements.update((content) => ({
      list: content.list.map((one) =>
        one.id === call.params.id ? { ...one, [list]: [...new Set([...one[list], account.id])] } : one,
      ),
    }));
  };

  return {
    'GET announcements/next': (call) => {
      const { account } = signIns.signedIn(call);
      const next = announcements.read().list.findLast(({ shownTo }) => !shownTo.includes(account.id));
      // Leaves out the two lists, which hold the ids of other accounts.
      return { announcement: next ? { id: next.id, title: next.title, body: next.body } : null };
    },
    'POST announcements/:id/shown': note('shownTo'),
    'POST announcements/:id/clicked': note('pressedBy'),
    'POST announcements': (call) => {
      signedInTeam(signIns, call);
      const title = asText(call.body.title);
      const body = asText(call.body.body);
      if (!title) throw new Refusal(400, 'A message needs a title.');
      const one = { id: newId(), title, body, shownTo: [], pressedBy: [] };
      announcements.update(({ list }) => ({ list: [...list, one] }));
    },
  };
};
