/**
 * The captures behind the layers of cameras, screens and guests. Other areas open a capture, and end it when no canvas
 * has its layer any more. The canvas only adds and removes layers.
 */
export type Captures = {
  /** Lets another layer show the same picture. Returns false if nothing is captured. */
  share: (ownerId: string, layerId: string) => boolean;
  streamOf: (layerId: string) => MediaStream | null;
};

export type OpenedCamera = { deviceId: string; deviceLabel?: string; devicePort?: string; aspect?: number };
