import { call, message, shapedCall } from '../declaration';
import { number, text } from '../shapes';

export type DesktopSourceName = {
  id: string;
  name: string;
  type: 'screen' | 'window';
  /** Minimised, or on another workspace: it cannot be captured until it is opened. */
  isHidden?: boolean;
};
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
    /** After `getSources`: the list again, with those pictures only that have changed since. */
    refreshSources: call<undefined, PickerSource[]>(),
    /** The picker has closed. */
    releaseSources: message<undefined>(),
    listSourceNames: call<undefined, DesktopSourceName[]>('desktop:source-names'),
    prepareCaptureSource: shapedCall<[CaptureRequest], CaptureRequest, PreparedCapture>(
      preparedSource,
      'screen-capture:prepare-source',
    ),
    requestDisplayMedia: call<{ audioRequested: boolean }, DisplayMedia>('screen-capture:display-media'),
    /** The page has let go of the capture that it collected there. */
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
