/**
 * What runs behind the layers of cameras, screens and guests. Whoever captures opens it, and ends it once nothing holds
 * its layer any more; the canvas only knows that a layer came, or went.
 */
export type Captures = {
  /** Another layer shows the same picture. False when nothing is captured. */
  share: (ownerId: string, layerId: string) => boolean;
  streamOf: (layerId: string) => MediaStream | null;
};

export type OpenedCamera = { deviceId: string; deviceLabel?: string; aspect?: number };
