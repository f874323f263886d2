import type { Rectangle } from '../x11/displays';

/** The messages between the host and its capture helper. The pictures of a running capture are not sent this way. */

export type Size = { width: number; height: number };
/** A window, or the part of the desktop that one display shows. */
export type Target = { window: number } | { area: Rectangle };
/** A picture as a data URL. */
export type Still = Size & { dataUrl: string };

/**
 * Wait for the answer before you send the next one. An answer omits pictures that an earlier one has already contained.
 */
export type StillsJob = { kind: 'stills'; targets: Target[]; size: Size };
export type StillsAnswer = { thumbnail?: Still; icon?: Still }[];

export type StreamJob = { kind: 'stream'; target: Target; origin: string; secret: string };
export type StreamAnswer = { port: number };
/** The display of a running capture has moved or changed its size. Without an area, it is gone. */
export type AreaChange = { area?: Rectangle };
