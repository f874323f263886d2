/*
 * Links the page's requests for room and account events to the event connection, and sends what
 * the connection reports back to the page. A request comes in over the bridge, its token is read
 * from the payload, and the result of the subscription is the answer. Notices take the other way,
 * each over its own push channel of the main window. Navigation, sign-out and quitting all run the
 * same `closeAll`.
 */
import { guestsDisabled } from '../api/refusals';
import type { Shared } from '../shared';
import type { AtQuit } from '../shutdown/shutdown';
import { createUserEvents } from './userEvents';

type Given = Pick<Shared, 'bridge' | 'account' | 'clients'> & {
  mainWindow: Pick<Shared['mainWindow'], 'push' | 'onPageNavigated'>;
  urls: Pick<Shared['urls'], 'serverUrlUser' | 'FEATURE_REMOTE_GUESTS'>;
};

/** Tells the page about changes at the service. Subscriptions end with their page and their account. */
export const registerRoomEvents = ({ bridge, mainWindow, account, clients, urls }: Given): AtQuit => {
  const pushAs = (name: 'onVero' | 'onChanged' | 'onAccount' | 'onTicketReply') => (payload: unknown) =>
    mainWindow.push(bridge.eventChannel('roomEvents', name), payload);
  const events = createUserEvents({
    address: urls.serverUrlUser,
    client: clients.getDesktopClientMetadata().registrationSource,
    tell: {
      live: pushAs('onVero'),
      changed: pushAs('onChanged'),
      account: pushAs('onAccount'),
      ticketReply: pushAs('onTicketReply'),
    },
  });
  // The flag blocks room subscriptions alone. Account events below are subscribed without it.
  bridge.answer('roomEvents', 'subscribe', (request) =>
    urls.FEATURE_REMOTE_GUESTS ? events.subscribe(account.tokenFromPayload(request), request) : guestsDisabled,
  );
  bridge.answer('roomEvents', 'unsubscribe', events.unsubscribe);
  bridge.answer('roomEvents', 'subscribeAccount', (request) =>
    events.subscribeAccount(account.tokenFromPayload(request)),
  );
  bridge.answer('roomEvents', 'unsubscribeAccount', events.unsubscribeAccount);
  mainWindow.onPageNavigated(events.closeAll);
  account.onSignedOut(events.closeAll);
  return { releases: { roomEvents: events.closeAll } };
};
