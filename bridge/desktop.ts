export type DesktopSourceName = { id: string; name: string; type: 'screen' | 'window' };
/** The pictures are data addresses, empty where the source gives none, or no new one. */
export type PickerSource = DesktopSourceName & { thumbnail: string; appIcon: string };

type Refusal = { ok: false; reason: string };
export type CaptureRequest = { sourceId: string; requestId: string; generation: number };
export type PreparedCapture = { ok: true } | Refusal;
export type CaptureReset = { ok: true; wasInFlight: boolean } | Refusal;
export type StillRequest = { sourceId: string; width: number; height: number };
export type DesktopStill = { ok: true; dataUrl: string; width: number; height: number } | Refusal;
/** The page collects the pictures at `address`, from the capture helper itself. */
export type DisplayMedia = { ok: true; address: string } | Refusal;

export type DesktopRectangle = { x: number; y: number; width: number; height: number };
/** Where the Studio's page lies on the desktop, and where the displays of the shares that show it. */
export type MirrorGeometry = { content: DesktopRectangle; displays: Record<string, DesktopRectangle> };
export type MirroredScreens = { sourceIds: string[]; geometry: MirrorGeometry | null };
export type CaptureExclusion = { ok: boolean; excluded: boolean; mirrored: string[] };

export const isScreenId = (sourceId: string | undefined): boolean => sourceId?.startsWith('screen:') === true;
export const sourceTypeOf = (sourceId: string): DesktopSourceName['type'] =>
  isScreenId(sourceId) ? 'screen' : 'window';
