import type { Notifications } from '../../shell/index';
import { readTicketReply } from '../realtime/userEvents';
import type { Shared } from '../shared';
import type { AtQuit } from '../shutdown/shutdown';
import { printable } from '../system/printable';
import type { MainWindow } from '../windows/mainWindow';

type Given = Pick<Shared, 'bridge'> & {
  account: Pick<Shared['account'], 'onSignedOut'>;
  mainWindow: Pick<MainWindow, 'push' | 'focus'>;
  /** A separate instance, so that a reply does not replace the notification about waiting guests. */
  notifications: Notifications;
};

/** Notifies the operator of an answer from the support team. A click opens the conversation. */
export const registerReplyNotifier = ({ bridge, account, mainWindow, notifications }: Given): AtQuit => {
  bridge.answer('contactTickets', 'notifyReply', async (given) => {
    const reply = readTicketReply(given);
    if (!reply) return { ok: false };
    const reference = printable(reply.reference);
    const title = reference ? `New reply on ticket ${reference}` : 'New reply on your ticket';
    const body = `${printable(reply.authorName) || 'VarNelo team'} answered. Click to open it.`;
    try {
      await notifications.show({
        title,
        body,
        buttons: [],
        document: () => '',
        onButton: () => {},
        onClick: () => {
          mainWindow.focus();
          mainWindow.push(bridge.eventChannel('contactTickets', 'onOpenTicket'), { ticketId: reply.ticketId });
        },
      });
      return { ok: true };
    } catch {
      return { ok: false };
    }
  });
  // The ticket does not belong to the next account.
  account.onSignedOut(() => void notifications.clear().catch(() => {}));
  return { releases: { ticketReplies: notifications.end } };
};
