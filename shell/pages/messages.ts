/** What travels between the host and one page. */
export type FromPage =
  | { kind: 'call'; id: number; channel: string; payload?: unknown }
  | { kind: 'message'; channel: string; payload?: unknown }
  | { kind: 'new-window'; address: string }
  | { kind: 'caught-up' };

export type ToPage =
  | { kind: 'answer'; id: number; value?: unknown }
  | { kind: 'refusal'; id: number; message: string }
  | { kind: 'event'; channel: string; payload?: unknown }
  /** Answered at once. What the page has sent before has then arrived as well. */
  | { kind: 'catch-up' };

/** What a bridge script gets to build its object from; the page itself never sees it. */
export type PageTransport = {
  call: (channel: string, payload?: unknown) => Promise<unknown>;
  send: (channel: string, payload?: unknown) => void;
  listen: (channel: string, listener: (payload: unknown) => void) => () => void;
};

export type PageConfiguration = {
  /** Pages of any other origin get no bridge. */
  origin: string;
  socketAddress: string;
  /** A page that shares its process with others asks nothing: the question would stop them all. */
  asksBeforeClosing: boolean;
  bridge: unknown;
};
