import { createQueue } from '../queue';
import { connectToSessionBus, type SessionBus } from './sessionBus';

const SERVICE = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};
/** The action for a click on the notification itself. */
const CLICK = 'default';
/** The desktop decides how long the notification stays. */
const USUAL_TIME = -1;

export type Notification = {
  title: string;
  body: string;
  buttons: readonly string[];
  /**
   * The whole notification as a document, for systems that need one and answer with links. Here, `onButton` is called
   * instead.
   */
  document: () => string;
  onButton: (index: number) => void;
  onClick: () => void;
};
export type Notifications = {
  /** Replaces the current notification. Rejects when the desktop shows none. */
  show: (notification: Notification) => Promise<void>;
  clear: () => Promise<void>;
  end: () => void;
};

/** The body is read as markup, and a name in it may look like that. The title is always plain text. */
const escapeMarkup = (text: string): string => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;');

type Given = {
  /** The name under which the desktop shows them. */
  name: string;
  /** An absolute path. */
  icon: string;
};

/**
 * Shows the desktop's notifications, one at a time. Their buttons work here even when the program's window is not
 * visible.
 */
export const createNotifications = ({ name, icon }: Given): Notifications => {
  let bus: SessionBus | undefined;
  let shownId = 0;
  /** By id: a button may be pressed while its notification is being replaced. */
  let pressable = new Map<unknown, Notification>();
  /** Keeps showing and clearing in order. Otherwise an outdated notification could stay. */
  const queue = createQueue();

  const press = async ([id, key]: unknown[]) => {
    // A notification that is being shown gets its id only afterwards.
    await queue.settled();
    const notification = pressable.get(id);
    if (key === CLICK) notification?.onClick();
    else notification?.onButton(Number(key));
  };
  const connected = (): SessionBus => {
    if (bus?.isOpen()) return bus;
    bus = connectToSessionBus();
    bus.listen({ ...SERVICE, member: 'ActionInvoked' }, press);
    return bus;
  };
  const close = async () => {
    const id = shownId;
    shownId = 0;
    if (!id || !bus?.isOpen()) return;
    // The notification may have disappeared by itself.
    await bus.call({ ...SERVICE, member: 'CloseNotification', signature: 'u', body: [id] }).catch(() => undefined);
  };
  return {
    show: (notification) =>
      queue.run(async () => {
        await close();
        const { title, body, buttons } = notification;
        const service = connected();
        const offers = await service.call({ ...SERVICE, member: 'GetCapabilities' });
        const readsMarkup = Array.isArray(offers) && offers.includes('body-markup');
        const actions = [CLICK, '', ...buttons.flatMap((label, index) => [String(index), label])];
        const hints = [['suppress-sound', ['b', true]]];
        const text = readsMarkup ? escapeMarkup(body) : body;
        const given = await service.call({
          ...SERVICE,
          member: 'Notify',
          signature: 'susssasa{sv}i',
          body: [name, 0, icon, title, text, actions, hints, USUAL_TIME],
        });
        shownId = Number(given);
        pressable = new Map([...pressable].slice(-1)).set(shownId, notification);
      }),
    clear: () => queue.run(close),
    end: () => {
      // Not awaited, because the program is ending. Messages are sent in order, so this one still goes out before the
      // connection closes.
      void close();
      bus?.end();
    },
  };
};
