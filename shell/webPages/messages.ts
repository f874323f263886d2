/** The messages between the host and the helper that controls the second browser. Pictures are not sent this way. */

export type PageSize = { width: number; height: number };

/** A mouse or keyboard event. Positions are in the page's own pixels. */
export type PageInput = {
  type: string;
  x?: number;
  y?: number;
  button?: string;
  clickCount?: number;
  deltaX?: number;
  deltaY?: number;
  /** The name of a key, such as "Enter" or "Left". For a "char" event, the character itself. */
  keyCode?: string;
  modifiers?: readonly string[];
};

/** The first message. Only pages of `origin` that know the secret get pictures. */
export type HelperStart = { origin: string; secret: string };

export type PageOrder =
  | { kind: 'open'; id: string; address: string; size: PageSize }
  | { kind: 'reload'; id: string }
  | { kind: 'input'; id: string; events: PageInput[] }
  | { kind: 'let-go'; id: string }
  | { kind: 'close'; id: string };

/**
 * `unloaded`: the address could not be loaded, and the previous page stays. `crashed`: the page's process has ended.
 */
export type PageFailure = { kind: 'unloaded' | 'crashed'; reason: string };

export type HelperNews =
  { kind: 'ready'; port: number } | { kind: 'painted'; id: string } | ({ id: string } & PageFailure);
