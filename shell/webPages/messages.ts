/** What the host and the helper that steers the second browser say to each other. No picture is among it. */

export type PageSize = { width: number; height: number };

/** What a hand does, with places in the page's own pixels. */
export type PageInput = {
  type: string;
  x?: number;
  y?: number;
  button?: string;
  clickCount?: number;
  deltaX?: number;
  deltaY?: number;
  /** The name of a key, as "Enter" or "Left"; of a "char" the character itself. */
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

/** `unloaded`: the address could not be loaded, and what the page has shown goes on. `crashed`: its process has gone. */
export type PageFailure = { kind: 'unloaded' | 'crashed'; reason: string };

export type HelperNews =
  { kind: 'ready'; port: number } | { kind: 'painted'; id: string } | ({ id: string } & PageFailure);
