/**
 * What runs behind the layers of cameras, screens and guests. Whoever captures opens it, shares it between duplicates
 * and ends it; the canvas only knows that a layer came, or went.
 */
export type Captures = {
  /** Tells the operator itself why a camera cannot be opened. */
  openCamera: (deviceId: string, layerId: string) => Promise<OpenedCamera | undefined>;
  /** Another layer shows the same picture. False when nothing is captured. */
  share: (ownerId: string, layerId: string) => boolean;
  /** The layer has left the canvas; Vero may still show it. */
  release: (layerId: string) => void;
  streamOf: (layerId: string) => MediaStream | null;
};

export type OpenedCamera = { deviceId: string; deviceLabel?: string; aspect?: number };
