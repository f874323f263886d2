import { connectToSessionBus, type SessionBus } from './sessionBus';

const SERVICE = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};
/** The press on the notification itself. */
const CLICK = 'default';
/** How long it stays is the desktop's own affair. */
const USUAL_TIME = -1;

export type Notification = {
  title: string;
  body: string;
  buttons: readonly string[];
  /** All of it, where the system takes a document and answers by links. Here buttons answer by themselves. */
  document: () => string;
  onButton: (index: number) => void;
  onClick: () => void;
};
export type Notifications = {
  /** In the place of the one that is shown. Fails where the desktop shows none. */
  show: (notification: Notification) => Promise<void>;
  clear: () => Promise<void>;
  end: () => void;
};

/** A name may look like markup, and the body is read as such. The title never is. */
const escapeMarkup = (text: string): string => text.replace(/&/g, '&amp;').replace(/</g, '&lt;').replace(/>/g, '&gt;');

type Given = {
  /** Under which the desktop shows them. */
  name: string;
  /** An absolute path. */
  icon: string;
};

/** The desktop's notifications, one at a time. Their buttons answer here, wherever the program's window is. */
export const createNotifications = ({ name, icon }: Given): Notifications => {
  let bus: SessionBus | undefined;
  let shownId = 0;
  /** By their ids: a press may arrive while the notification is being replaced. */
  let pressable = new Map<unknown, Notification>();
  /** Showing and clearing keep their order, or a notice that nobody needs any more would stay. */
  let last: Promise<unknown> = Promise.resolve();

  const press = async ([id, key]: unknown[]) => {
    // The id of one that is being shown is on its way, too.
    await last;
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
    // It may have gone by itself.
    await bus.call({ ...SERVICE, member: 'CloseNotification', signature: 'u', body: [id] }).catch(() => undefined);
  };
  const inTurn = <Result>(work: () => Promise<Result>): Promise<Result> => {
    const done = last.then(work);
    last = done.catch(() => undefined);
    return done;
  };

  return {
    show: (notification) =>
      inTurn(async () => {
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
    clear: () => inTurn(close),
    end: () => {
      // Without waiting: the program is on its way out, and its last words are sent in order.
      void close();
      bus?.end();
    },
  };
};
