/*
 * Shows a notification about waiting guests and passes the operator's decision to the page. A
 * request comes in over the bridge, is cleaned, and goes to the system's notifications; the
 * decision returns through `onButton` or, where buttons are links, through `route`. Both ways
 * clear the notification first and then push the same event. No list of guests is kept between
 * calls: the pressed button or the link carries the ids.
 */
import type { AdmissionAnswer, AdmissionNotice } from '../../bridge/guests/admission';
import type { Notifications } from '../../shell/index';
import type { HostLog } from '../hostLog/hostLog';
import type { Shared } from '../shared';
import { printable } from '../system/printable';
import type { MainWindow } from '../windows/mainWindow';
import { type AdmissionLinks, validIds } from './admissionLinks';
import { toastDocument } from './toastDocument';

const MOST_BUTTONS = 5;

/** Cleans a page's request. `undefined` when it names no valid guest. */
const cleanNotice = ({ ids: given, title, body, buttons }: AdmissionNotice): AdmissionNotice | undefined => {
  const ids = validIds(given);
  if (ids.length === 0) return undefined;
  // The cut comes before the filter, so a useless button uses up a place: of six buttons with a
  // blank first one, four remain. Ids are compared with the cleaned list, so a guest beyond its
  // limit of 50 disappears from the buttons too.
  const useful = buttons
    .slice(0, MOST_BUTTONS)
    .map((button) => ({ ...button, label: printable(button.label), ids: button.ids.filter((id) => ids.includes(id)) }))
    .filter((button) => button.label && button.ids.length > 0);
  const usual: AdmissionNotice['buttons'] = [
    { label: 'Decline', action: 'decline', style: 'critical', ids },
    { label: 'Approve', action: 'approve', style: 'success', ids },
  ];
  const shown = useful.length > 0 ? useful : usual;
  return { ids, title: printable(title) || 'People are waiting to join', body: printable(body), buttons: shown };
};

type Given = Pick<Shared, 'bridge'> & {
  account: Pick<Shared['account'], 'onSignedOut'>;
  mainWindow: Pick<MainWindow, 'push' | 'focus' | 'onPageNavigated'>;
  log: Pick<HostLog, 'info'>;
  notifications: Notifications;
  links: AdmissionLinks;
};

/**
 * Notifies the operator of waiting guests while another program is in front. The operator can answer in the
 * notification.
 */
export const registerAdmissionNotifier = ({ bridge, account, mainWindow, log, notifications, links }: Given) => {
  const note = (line: string) => log.info('admission', `[admission] ${line}`);
  // Picks out two fields, because a pressed button also carries its label and style.
  const answer = ({ action, ids }: AdmissionAnswer) => {
    note(`${action} ${ids.length} from the notification`);
    mainWindow.push(bridge.eventChannel('admission', 'onAction'), { action, ids });
  };
  // Nobody waits for the removal, and its rejection is ignored, so it cannot hold up an answer.
  const clear = () => void notifications.clear().catch(() => {});

  bridge.answer('admission', 'notify', async (given) => {
    const notice = cleanNotice(given);
    if (!notice) return { ok: false };
    const { ids, title, body, buttons } = notice;
    try {
      await notifications.show({
        title,
        body,
        buttons: buttons.map(({ label }) => label),
        document: () => toastDocument(links, notice),
        // The index counts the labels passed above, which keep the order of `buttons`. An index
        // outside that list does nothing.
        onButton: (index) => {
          const pressed = buttons[index];
          if (!pressed) return;
          clear();
          answer(pressed);
        },
        onClick: mainWindow.focus,
      });
    } catch (error) {
      note(`no notice can be shown: ${(error as Error).message}`);
      return { ok: false };
    }
    note(`notice shown for ${ids.length} waiting`);
    return { ok: true };
  });
  bridge.answer('admission', 'clear', () => {
    clear();
    return { ok: true } as const;
  });

  // The page that asked for the notification is gone and cannot receive the answer.
  mainWindow.onPageNavigated(clear);
  account.onSignedOut(clear);

  return {
    releases: { admission: notifications.end },
    /** Handles links from a notification's buttons. Returns false for every other link. */
    route: (link: string): boolean => {
      if (link.startsWith(links.open)) return true;
      const given = links.read(link);
      if (!given) return false;
      // Needed here as well, because a link does not pass through `onButton`.
      clear();
      answer(given);
      return true;
    },
  };
};
