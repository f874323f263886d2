import type { Rectangle } from '../x11/displays';

/** What the host and its capture helper say to each other. No picture of a running capture is among it. */

export type Size = { width: number; height: number };
/** A window, or the part of the desktop that one display shows. */
export type Target = { window: number } | { area: Rectangle };
/** A picture as a data address. */
export type Still = Size & { dataUrl: string };

/** The next may follow once it is answered. An answer leaves out the pictures that an earlier one has brought. */
export type StillsJob = { kind: 'stills'; targets: Target[]; size: Size };
export type StillsAnswer = { thumbnail?: Still; icon?: Still }[];

export type StreamJob = { kind: 'stream'; target: Target; origin: string; secret: string };
export type StreamAnswer = { port: number };
/** The display of a running capture has moved or changed its size; without an area it is gone. */
export type AreaChange = { area?: Rectangle };
