/*
 * Opens a connection to the X server named by DISPLAY and turns the client's callback answers into
 * promises. Connecting also selects events on the root window, and the events that the client
 * reports pass through one signal to the listeners of onEvent. Reading a property and messaging
 * the window manager both take names, which are first resolved to the server's numbers through the
 * same atom lookup.
 */
import x11, { type Display, type Property, type XClient, type XEvent } from 'x11';
import { createSignal, type Listen } from '../signal';

/** The connection to the X server. Its answers are promises. */
export type XConnection = {
  client: XClient;
  root: number;
  atom: (name: string) => Promise<number>;
  property: (window: number, name: string, longestWords?: number) => Promise<Property>;
  extension: <Extension>(name: string) => Promise<Extension>;
  /** Sends a message to the window manager. */
  tellWindowManager: (window: number, message: string, values: number[]) => Promise<void>;
  onEvent: Listen<[event: XEvent]>;
  close: () => void;
};

const ANY_TYPE = 0;
const LONGEST_PROPERTY = 1024;

/**
 * The caller gets the callback and places it in its own request. Only a truthy error rejects, so
 * an answer of 0 or false still resolves.
 */
export const answerOf = <Value>(ask: (answer: (error: Error | null, value: Value) => void) => void): Promise<Value> =>
  new Promise((resolve, reject) => ask((error, value) => (error ? reject(error) : resolve(value))));

/**
 * An X event is exactly 32 bytes, and the values start at byte 12, so five fit: the fifth fills
 * bytes 28 to 31 and a sixth would throw. Negative values throw too, so callers convert them with
 * >>> 0 first. Values left out stay 0.
 */
const clientMessage = (window: number, type: number, values: number[]): Buffer => {
  const event = Buffer.alloc(32);
  event[0] = 33;
  event[1] = 32;
  event.writeUInt32LE(window, 4);
  event.writeUInt32LE(type, 8);
  values.forEach((value, index) => {
    event.writeUInt32LE(value, 12 + index * 4);
  });
  return event;
};

const NO_DISPLAY = 'Studio needs an X11 display (DISPLAY).';

export const connectToDisplay = async (): Promise<XConnection> => {
  // Without this check, the client would use the computer's first display, which may belong to somebody else.
  if (!process.env.DISPLAY) throw new Error(`There is no display. ${NO_DISPLAY}`);
  const { client, screen } = await answerOf<Display>((answer) => x11.createClient({}, answer)).catch((error) => {
    throw new Error(`The display is not responding: ${error.message}. ${NO_DISPLAY}`);
  });
  const root = screen[0]?.root ?? 0;
  const events = createSignal<[XEvent]>();
  client.on('event', events.emit);
  const { SubstructureNotify, PropertyChange } = x11.eventMask;
  // The root reports new top-level windows through the first mask and changes of properties such
  // as _NET_WORKAREA through the second. A later call for the root on this connection would
  // replace both.
  client.ChangeWindowAttributes(root, { eventMask: SubstructureNotify | PropertyChange });
  // A window may be gone before a request about it arrives. That is not an error.
  client.on('error', () => {});

  // Passing false makes the server create a name it does not know yet.
  const atom = async (name: string) =>
    client.atoms[name] ?? answerOf<number>((answer) => client.InternAtom(false, name, answer));

  return {
    client,
    root,
    atom,
    // The length counts words of four bytes, so the default of 1024 reads at most 4096 bytes and
    // leaves out the rest. A missing property gives empty data, not an error.
    property: async (window, name, longestWords = LONGEST_PROPERTY) => {
      const wanted = await atom(name);
      return answerOf((answer) => client.GetProperty(0, window, wanted, ANY_TYPE, 0, longestWords, answer));
    },
    extension: (name) => answerOf((answer) => client.require(name, answer)),
    tellWindowManager: async (window, message, values) => {
      const { SubstructureNotify, SubstructureRedirect } = x11.eventMask;
      const event = clientMessage(window, await atom(message), values);
      // The window manager receives this because it listens on the root with these masks. The
      // promise resolves once the message is handed to the client, not when the manager has acted.
      client.SendEvent(root, false, SubstructureNotify | SubstructureRedirect, event);
    },
    onEvent: events.listen,
    close: () => client.terminate(),
  };
};
