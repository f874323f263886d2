import { call, message, shapedCall } from '../declaration';
import { number, text } from '../shapes';

export type DesktopSourceName = {
  id: string;
  name: string;
  type: 'screen' | 'window';
  /** The window is minimised or on another workspace. It cannot be captured until it is opened. */
  isHidden?: boolean;
};
/** The pictures are data URLs. They are empty when the source has none, or no new one. */
export type PickerSource = DesktopSourceName & { thumbnail: string; appIcon: string };

type Refusal = { ok: false; reason: string };
export type CaptureRequest = { sourceId: string; requestId: string; generation: number };
export type PreparedCapture = { ok: true } | Refusal;
export type CaptureReset = { ok: true; wasInFlight: boolean } | Refusal;
export type StillRequest = { sourceId: string; width: number; height: number };
export type DesktopStill = { ok: true; dataUrl: string; width: number; height: number } | Refusal;
/** The page fetches the pictures from `address`, directly from the capture helper. */
export type DisplayMedia = { ok: true; address: string } | Refusal;

export type DesktopRectangle = { x: number; y: number; width: number; height: number };
/** Where the Studio's page is on the desktop, and where the displays are whose shares show it. */
export type MirrorGeometry = { content: DesktopRectangle; displays: Record<string, DesktopRectangle> };
export type MirroredScreens = { sourceIds: string[]; geometry: MirrorGeometry | null };
export type CaptureExclusion = { ok: boolean; excluded: boolean; mirrored: string[] };

export const isScreenId = (sourceId: string | undefined): boolean => sourceId?.startsWith('screen:') === true;
export const sourceTypeOf = (sourceId: string): DesktopSourceName['type'] =>
  isScreenId(sourceId) ? 'screen' : 'window';

const preparedSource = (payload: { sourceId: string; requestId: string; generation: number }) => ({
  sourceId: text(payload?.sourceId),
  requestId: text(payload?.requestId),
  generation: number(payload?.generation),
});
const snapshotSource = (payload: { sourceId: string; width: number; height: number }) => ({
  sourceId: text(payload?.sourceId),
  width: number(payload?.width),
  height: number(payload?.height),
});
const resetReason = (reason: string) => ({ reason: text(reason) });

export const desktop = {
  domain: 'desktop',
  members: {
    getSources: call<undefined, PickerSource[]>('desktop:sources'),
    /** Call it after `getSources`. It returns the list again, with only those pictures that have changed. */
    refreshSources: call<undefined, PickerSource[]>(),
    /** The picker has closed. */
    releaseSources: message<undefined>(),
    listSourceNames: call<undefined, DesktopSourceName[]>('desktop:source-names'),
    prepareCaptureSource: shapedCall<[CaptureRequest], CaptureRequest, PreparedCapture>(
      preparedSource,
      'screen-capture:prepare-source',
    ),
    requestDisplayMedia: call<{ audioRequested: boolean }, DisplayMedia>('screen-capture:display-media'),
    /** The page has stopped reading the capture at this address. */
    releaseCapture: message<{ address: string }>(),
    getBootstrapSnapshot: shapedCall<[StillRequest], StillRequest, DesktopStill>(
      snapshotSource,
      'screen-capture:bootstrap-snapshot',
    ),
    resetCaptureContext: shapedCall<[reason: string], { reason: string }, CaptureReset>(
      resetReason,
      'screen-capture:reset',
    ),
  },
};
