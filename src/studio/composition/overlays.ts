/*
 * Holds the starting boxes of the overlays for each orientation, in pixels of a 960 by 540 or 540
 * by 960 frame, and the sizes they are drawn at. An alert box 300 wide thus shrinks to about 0.79
 * in its default width of 236.
 */
import type { Box, Orientation, Size } from './frame';

/**
 * Turning a canvas rebuilds its overlay boxes from this list alone, so a box under any other key
 * is dropped there.
 */
export const OVERLAY_BOX_KEYS = ['screenShare', 'alertBox', 'chatBox', 'logoOverlay'] as const;
export type OverlayKey = (typeof OVERLAY_BOX_KEYS)[number];

/** `screenShare` belongs to old workspaces, which had a single one. Nothing draws it. */
export const DEFAULT_OVERLAY_BOXES: Readonly<Record<Orientation, Readonly<Record<OverlayKey, Readonly<Box>>>>> = {
  landscape: {
    screenShare: { x: 0, y: 0, w: 960, h: 540 },
    alertBox: { x: 18, y: 18, w: 236, h: 88 },
    chatBox: { x: 632, y: 21, w: 307, h: 135 },
    logoOverlay: { x: 18, y: 471, w: 317, h: 51 },
  },
  portrait: {
    screenShare: { x: 0, y: 0, w: 540, h: 960 },
    alertBox: { x: 16, y: 20, w: 236, h: 88 },
    chatBox: { x: 16, y: 110, w: 320, h: 141 },
    logoOverlay: { x: 16, y: 892, w: 300, h: 56 },
  },
};

/**
 * Copies each box, because turning a canvas compares boxes with the shared defaults by exact
 * numbers, and a changed default would break that.
 */
export const defaultOverlayBoxes = (orientation: Orientation): Record<OverlayKey, Box> => {
  const { screenShare, alertBox, chatBox, logoOverlay } = DEFAULT_OVERLAY_BOXES[orientation];
  return {
    screenShare: { ...screenShare },
    alertBox: { ...alertBox },
    chatBox: { ...chatBox },
    logoOverlay: { ...logoOverlay },
  };
};

/** The size at which each overlay is drawn before it is scaled into its box. */
export const OVERLAY_DESIGN_SIZES = {
  alertBox: { width: 300, height: 112 },
  chatBox: { width: 340, height: 150 },
  logoOverlay: { width: 422, height: 68 },
} as const satisfies Partial<Record<OverlayKey, Size>>;

/**
 * Follows from the sizes above: an overlay that gets a size must get a name below, too, or the
 * types fail.
 */
export type DrawnOverlayKey = keyof typeof OVERLAY_DESIGN_SIZES;

export const OVERLAY_NAMES: Record<DrawnOverlayKey, string> = {
  alertBox: 'Alert box',
  logoOverlay: 'Logo overlay',
  chatBox: 'Chat box',
};
