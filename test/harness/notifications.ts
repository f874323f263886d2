/*
 * Claims the desktop notification name on a given session bus and keeps what programs post in one
 * map, which a test can list or act on. A `Notify` call adds an entry; `press` waits for an entry
 * with the wanted button, signals the choice and then closes it. Closing by the program and by a
 * press share one helper, so removal and its signal stay together.
 */
import dbus from '@homebridge/dbus-native';
import { eventually } from './studio';

export type Notice = { id: number; program: string; icon: string; title: string; body: string; buttons: string[] };

type Client = {
  connection: { end: () => void; on: (event: string, listener: () => void) => void };
  requestName: (name: string, flags: number, done: (error: unknown) => void) => void;
  exportInterface: (implementation: object, path: string, declared: object) => void;
  sendSignal: (path: string, from: string, name: string, signature: string, body: unknown[]) => void;
};
/** The types of this library are incomplete. */
const { sessionBus } = dbus as unknown as { sessionBus: (options: { busAddress: string }) => Client };

const NAME = 'org.freedesktop.Notifications';
const PATH = '/org/freedesktop/Notifications';

/** Stands in for the desktop's notifications, on the session bus of a test's computer. */
export const startNotifications = async (busAddress: string) => {
  const shown = new Map<number, Notice & { keys: string[] }>();
  // Raised before use, so the first id is 1. In the notification protocol, 0 stands for no notice.
  let lastId = 0;
  const client = sessionBus({ busAddress });
  // Node throws an `error` event that has no listener, so a broken connection would otherwise end
  // the test process.
  client.connection.on('error', () => {});

  const tell = (signal: string, signature: string, ...body: unknown[]) =>
    client.sendSignal(PATH, NAME, signal, signature, body);
  const close = (id: number, reason: number) => {
    // `delete` returns false for an unknown id, so a notice that is closed twice is signalled
    // once.
    if (shown.delete(id)) tell('NotificationClosed', 'uu', id, reason);
  };
  client.exportInterface(
    {
      GetCapabilities: () => ['actions', 'body', 'body-markup'],
      Notify: (program: string, _replaces: number, icon: string, title: string, body: string, actions: string[]) => {
        lastId += 1;
        // Keys and labels alternate: `['open', 'Open file', 'later', 'Not now']` gives the keys
        // `open` and `later`, and the buttons `Open file` and `Not now`. Equal indexes belong
        // together, which `press` relies on.
        const keys = actions.filter((_key, index) => index % 2 === 0);
        const buttons = actions.filter((_label, index) => index % 2 === 1);
        shown.set(lastId, { id: lastId, program, icon, title, body, buttons, keys });
        return lastId;
      },
      CloseNotification: (id: number) => close(id, 3),
    },
    PATH,
    {
      name: NAME,
      methods: { GetCapabilities: ['', 'as'], Notify: ['susssasa{sv}i', 'u'], CloseNotification: ['u', ''] },
      signals: {},
    },
  );
  await new Promise<void>((taken, failed) =>
    client.requestName(NAME, 0, (error) => (error ? failed(new Error(JSON.stringify(error))) : taken())),
  );

  return {
    shown: (): Notice[] => [...shown.values()],
    /** Waits for a notice with this button, and presses it. */
    press: async (label: string): Promise<Notice> => {
      const notice = await eventually(() => [...shown.values()].find(({ buttons }) => buttons.includes(label)));
      // The program hears of the press before the closing, since it may forget a notice once that
      // is closed.
      tell('ActionInvoked', 'us', notice.id, notice.keys[notice.buttons.indexOf(label)]);
      close(notice.id, 2);
      return notice;
    },
    end: () => client.connection.end(),
  };
};
