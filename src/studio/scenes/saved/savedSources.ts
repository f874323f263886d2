/*
 * Translates the sources of a canvas into their saved form and back. `serializeCanvas` leaves out
 * or resets what holds only while the page runs, such as the id of a captured window. On the way
 * back `listed` does the shared work for layers: it drops entries without an id and repairs simple
 * fields and the box. The restore functions built on it then add the defaults and checks of their
 * own kind. Strokes have no box and are restored separately.
 */
import { fieldsOf, isRecord } from '../../../../bridge/reading';
import {
  type CanvasSource,
  type Composition,
  cameraSourcesForSave,
  clampMediaPosition,
  type DrawingStroke,
  finiteOr,
  type ImageLayer,
  imageLayersForSave,
  listOf,
  type MediaSource,
  normalizeMediaMetadata,
  normalizeMediaPlaybackSettings,
  normalizeTextContent,
  normalizeTextStyle,
  type RemoteSource,
  restoreImageLayers,
  type ScreenSource,
  TEXT_NAME_MAX_CHARS,
  type TextSource,
  type UnknownRecord,
  type WebSource,
} from '../../composition';
import { normalizeFilterList } from '../../filters';
import { isBox, membersLike, restoreBox } from '../../runtime';

/** Saves the sources of a canvas, and restores them at the next start. */

/** The simple fields that a layer may have, each with a value of its type. */
const LAYER = {
  name: '',
  x: 0,
  y: 0,
  w: 0,
  h: 0,
  rotation: 0,
  visible: true,
  enabled: true,
  locked: true,
  mediaOwnerId: '',
  captureKind: '',
  desktopSourceName: '',
  desktopSourceIdHint: '',
  native: true,
  fillFrame: true,
  stageHidden: true,
  isSoundOnly: true,
  isOver: true,
  playsOnce: true,
  audioChannel: '',
  relayId: '',
  assetPath: '',
  url: '',
  width: 0,
  height: 0,
  videoWidth: 0,
  videoHeight: 0,
  raisedFrom: 0,
};
/**
 * This size serves lists that name no other. Texts use a lower box, and images use a size of 0.
 */
const USUAL_BOX = { x: 0, y: 0, w: 320, h: 180 };

/**
 * An empty string counts as missing, which matters for ids, addresses and file paths alike.
 */
const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';
/**
 * `crop` is taken out of the entry so that it reaches the result only through `restoreBox`. The
 * cast promises the complete type, but just the simple fields and the box have been handled here.
 * Callers have to check the rest themselves, for example `metadata` or `settings`.
 */
const listed = <Source extends CanvasSource>(saved: unknown, usualBox = USUAL_BOX) =>
  listOf(saved)
    .filter((entry): entry is UnknownRecord => isRecord(entry) && isText(entry.id))
    .map(({ crop, ...entry }) => ({
      name: '',
      ...membersLike(LAYER, entry),
      ...restoreBox({ ...entry, crop }, usualBox),
    })) as unknown as (Source & UnknownRecord)[];

/**
 * Only a saved `false` hides a layer and only a saved `true` locks it. An entry with neither field
 * is therefore visible and unlocked.
 */
const flagsOf = ({ visible, locked }: UnknownRecord) => ({ visible: visible !== false, locked: locked === true });

/** A capture ends with the page. The saved fields find its screen or window again. */
const serializeScreenShares = (shares: readonly ScreenSource[]): ScreenSource[] =>
  shares.map((share) => ({
    id: share.id,
    mediaOwnerId: share.mediaOwnerId || share.id,
    name: share.name,
    captureKind: share.captureKind === 'gameCapture' ? 'gameCapture' : 'screenShare',
    desktopSourceIdHint: share.desktopSourceId || share.desktopSourceIdHint,
    desktopSourceName: share.desktopSourceName,
    x: share.x,
    y: share.y,
    w: share.w,
    h: share.h,
    rotation: share.rotation,
    crop: share.crop,
    visible: share.visible !== false,
    withSound: share.withSound,
    hasAudio: false,
    native: share.native || undefined,
    locked: share.locked || undefined,
    fillFrame: share.fillFrame || undefined,
    fillFrameRestoreBox: share.fillFrameRestoreBox || undefined,
    borderCut: share.borderCut,
    waitsForChoice: share.waitsForChoice || undefined,
  }));

/**
 * Without a usable box there is no place to go back to, so the result is undefined. Any value of
 * `fill` other than `true` is read as `false`.
 */
export const restorePlaceBeforeFill = (saved: unknown): ScreenSource['fillFrameRestoreBox'] =>
  isBox(saved) ? { ...saved, fill: fieldsOf(saved).fill === true } : undefined;

/** Earlier versions also noted the boxes before and after the cut. */
const restoreBorderCut = (saved: unknown): ScreenSource['borderCut'] => {
  // The default applies when there is no `crop` field, and then the value itself is the box. So `{
  // crop: { x: 0, y: 0, w: 1, h: 0.9 } }` and the inner box alone give the same result.
  const { crop = saved } = fieldsOf(saved);
  return isBox(crop) ? crop : undefined;
};

/**
 * A restored share has no live source: the id is cleared, sound is off and `unresolved` is set.
 * The saved hint and window name stay on it for the search. The number in a replacement name is
 * the place in the list, so a nameless second share is "Screen Share 2".
 */
export const restoreScreenShares = (saved: unknown): ScreenSource[] =>
  listed<ScreenSource>(saved).map((share, index) => ({
    ...share,
    ...flagsOf(share),
    name: share.name || `Screen Share ${index + 1}`,
    desktopSourceId: undefined,
    audioChannel: undefined,
    hasAudio: false,
    fillFrameRestoreBox: restorePlaceBeforeFill(share.fillFrameRestoreBox),
    borderCut: restoreBorderCut(share.borderCut),
    unresolved: true,
    waitsForChoice: share.waitsForChoice === true || undefined,
    error: undefined,
  }));

/**
 * Guests do not pass through `flagsOf`, so a missing `visible` is not turned into `true` here.
 */
export const restoreRemoteSources = (saved: unknown): RemoteSource[] => listed<RemoteSource>(saved);

/**
 * A page without an address has nothing to load and is dropped. A width or height that is missing,
 * zero or negative fails the `> 0` test and becomes 1920 or 1080. Interaction is switched off and
 * an old error is cleared, whatever was saved.
 */
export const restoreWebSources = (saved: unknown): WebSource[] =>
  listed<WebSource>(saved)
    .filter(({ url }) => isText(url))
    .map((page) => ({
      ...page,
      ...flagsOf(page),
      width: page.width > 0 ? page.width : 1920,
      height: page.height > 0 ? page.height : 1080,
      refreshSeconds: finiteOr(page.refreshSeconds, 0),
      reloadOnSceneActivation: page.reloadOnSceneActivation === true,
      interactive: false,
      enabled: true,
      error: undefined,
    }));

/**
 * A source without a file path could not be opened again, so it is not saved. `missing` and
 * `error` describe the current run and are reset in the copy.
 */
const serializeMediaSources = (sources: readonly MediaSource[]): MediaSource[] =>
  sources.filter(({ filePath }) => isText(filePath)).map((source) => ({ ...source, missing: false, error: undefined }));

export const restoreMediaSources = (saved: unknown): MediaSource[] =>
  listed<MediaSource>(saved)
    .filter(({ filePath }) => isText(filePath))
    .map((source) => {
      // This has to come first, because both the guess for `isSoundOnly` and the limit for the
      // position read the normalized metadata.
      const metadata = normalizeMediaMetadata(source.metadata);
      // These are the values as saved. `isSoundOnly` must still be undefined when it was absent,
      // since `??` guesses only then and a saved `false` has to stand.
      const { kind, stageHidden, playsOnce, isSoundOnly } = source;
      // For an older entry, a hidden video with sound that does not play just once counts as sound
      // only. With `playsOnce` set, the same entry does not.
      return {
        ...source,
        ...flagsOf(source),
        kind: kind === 'audio' ? 'audio' : 'video',
        // Earlier versions had no mark of its own for "Sound only".
        isSoundOnly: isSoundOnly ?? (stageHidden === true && kind !== 'audio' && metadata.hasAudio && !playsOnce),
        metadata,
        settings: normalizeMediaPlaybackSettings(source.settings),
        filters: normalizeFilterList(source.filters),
        positionSec: clampMediaPosition(source.positionSec, metadata.durationSec),
        enabled: true,
        missing: false,
        error: undefined,
      };
    });

/**
 * A text box is kept at least 24 wide and 16 high, so a saved width of 5 becomes 24. An empty name
 * becomes "Text", and a long one is cut to the limit.
 */
export const restoreTextSources = (saved: unknown): TextSource[] =>
  listed<TextSource>(saved, { ...USUAL_BOX, h: 120 }).map((text) => ({
    ...text,
    ...flagsOf(text),
    name: (text.name || 'Text').slice(0, TEXT_NAME_MAX_CHARS),
    content: normalizeTextContent(text.content),
    style: normalizeTextStyle(text.style),
    w: Math.max(24, text.w),
    h: Math.max(16, text.h),
    rotation: text.rotation ?? 0,
    enabled: true,
  }));

/** Without a size a picture is measured again; without an address it keeps its place and shows as missing. */
export const restoreImages = (saved: unknown): ImageLayer[] =>
  restoreImageLayers(listed<ImageLayer>(saved, { x: 0, y: 0, w: 0, h: 0 })).map((image) => ({
    ...image,
    url: image.url ?? '',
    rotation: image.rotation ?? 0,
  }));

/**
 * These values fill the gaps of a saved stroke and also show which type each field must have.
 */
const USUAL_STROKE = { tool: 'draw', color: '#ffffff', size: 4, brush: 'pen' };

/** A tenth of a pixel is enough, and a long drawing then takes half the space. */
const toSavedPoint = ({ x, y }: { x: number; y: number }) => ({
  x: Math.round(x * 10_000) / 10_000,
  y: Math.round(y * 10_000) / 10_000,
});
/**
 * Four decimals remain, so 0.123456 is saved as 0.1235. Strokes and points are copied, which
 * leaves the canvas with its exact values.
 */
const serializeStrokes = (strokes: readonly DrawingStroke[]): DrawingStroke[] =>
  strokes.map((stroke) => ({ ...stroke, points: stroke.points.map(toSavedPoint) }));

/**
 * JSON writes NaN and Infinity as null, and `Number.isFinite` rejects null as well as numbers held
 * in strings.
 */
const isPoint = (value: unknown) => isRecord(value) && Number.isFinite(value.x) && Number.isFinite(value.y);

/**
 * One broken point drops the whole stroke. The length test must stand before `every`, which would
 * throw on a stroke that has no points array.
 */
export const restoreStrokes = (saved: unknown): DrawingStroke[] =>
  listOf(saved)
    .map((stroke) => ({ ...USUAL_STROKE, ...membersLike({ ...USUAL_STROKE, id: '' }, stroke) }) as DrawingStroke)
    .filter(({ id, points }) => id && listOf(points).length > 0 && points.every(isPoint));

/** A canvas as it is saved. */
export const serializeCanvas = <Canvas extends Composition>(canvas: Canvas): Canvas => ({
  ...canvas,
  imageLayers: imageLayersForSave(canvas.imageLayers),
  cameraSources: cameraSourcesForSave(canvas.cameraSources),
  screenShares: serializeScreenShares(canvas.screenShares),
  remoteSources: canvas.remoteSources.map(({ offStage: _now, ...guest }) => guest),
  mediaSources: serializeMediaSources(canvas.mediaSources),
  drawingStrokes: serializeStrokes(canvas.drawingStrokes),
});
