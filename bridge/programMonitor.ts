import { event, message, type Namespace, type OfferedNamespace } from './declaration';

/** A picture for the monitor, under the first of `bytes`, `buffer` and `base64` that is there. */
export type ProgramMonitorFrame = {
  bytes?: Uint8Array | string;
  buffer?: Uint8Array;
  base64?: string;
  byteLength?: number;
  /** RGBA pixels, not an encoded image. They need their size. */
  raw?: boolean;
  width?: number;
  height?: number;
  /** JPEG when it is left out. */
  mimeType?: string;
};

export type ForwardedFrame = { buffer: Uint8Array; raw: boolean; width?: number; height?: number; mimeType: string };

/** All that the monitor's page can do: `window.programMonitor`. */
export const programMonitorBridge = {
  programMonitor: {
    domain: 'program-monitor',
    members: {
      onFrame: event<ForwardedFrame>(),
      close: message<undefined>(),
      toggleFullscreen: message<undefined>(),
      fit: message<undefined>(),
      /** While its bar is dragged. A page may not move its window beyond the display on which it stands. */
      moveTo: message<{ x: number; y: number }>(),
    },
  },
} as const satisfies Record<string, Namespace>;

export type ProgramMonitorBridge = OfferedNamespace<typeof programMonitorBridge.programMonitor>;
