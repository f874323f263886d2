/** The messages between the host and one page. */
export type FromPage =
  | { kind: 'call'; id: number; channel: string; payload?: unknown }
  | { kind: 'message'; channel: string; payload?: unknown }
  | { kind: 'new-window'; address: string }
  | { kind: 'caught-up' };

export type ToPage =
  | { kind: 'answer'; id: number; value?: unknown }
  | { kind: 'refusal'; id: number; message: string }
  | { kind: 'event'; channel: string; payload?: unknown }
  /** The page answers immediately. By then, everything that it sent earlier has arrived, too. */
  | { kind: 'catch-up' };

/** The connection from which a bridge script builds its object. The page itself never sees it. */
export type PageTransport = {
  call: (channel: string, payload?: unknown) => Promise<unknown>;
  send: (channel: string, payload?: unknown) => void;
  listen: (channel: string, listener: (payload: unknown) => void) => () => void;
};

export type PageConfiguration = {
  /** Pages of any other origin get no bridge. */
  origin: string;
  socketAddress: string;
  /** A page that shares its process with others does not ask, because the question would block them all. */
  asksBeforeClosing: boolean;
  bridge: unknown;
};
