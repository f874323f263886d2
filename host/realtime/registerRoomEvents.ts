import type { mainWindowBridge } from '../../bridge/mainWindow';
import { guestsDisabled } from '../api/refusals';
import type { BridgeHandlers } from '../ipc/bridgeHandlers';
import { createUserEvents, type UserEvents } from './userEvents';

type Given = {
  bridge: Pick<BridgeHandlers<typeof mainWindowBridge>, 'answer' | 'eventChannel'>;
  /** To the page of the main window. */
  push: (channel: string, payload: unknown) => void;
  userApiAddress: string;
  tokenFromPayload: (payload: unknown) => string;
  /** Whether this installation takes guests at all. */
  isEnabled: boolean;
};

export const registerRoomEvents = ({
  bridge,
  push,
  userApiAddress,
  tokenFromPayload,
  isEnabled,
}: Given): UserEvents => {
  const pushAs = (name: 'onVero' | 'onChanged' | 'onAccount' | 'onTicketReply') => {
    const channel = bridge.eventChannel('roomEvents', name);
    return (payload: unknown) => push(channel, payload);
  };
  const events = createUserEvents({
    address: userApiAddress,
    tell: {
      live: pushAs('onVero'),
      changed: pushAs('onChanged'),
      account: pushAs('onAccount'),
      ticketReply: pushAs('onTicketReply'),
    },
  });
  bridge.answer('roomEvents', 'subscribe', (request) =>
    isEnabled ? events.subscribe(tokenFromPayload(request), request) : guestsDisabled,
  );
  bridge.answer('roomEvents', 'unsubscribe', events.unsubscribe);
  bridge.answer('roomEvents', 'subscribeAccount', (request) => events.subscribeAccount(tokenFromPayload(request)));
  bridge.answer('roomEvents', 'unsubscribeAccount', events.unsubscribeAccount);
  return events;
};
