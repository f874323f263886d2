/*
 * Turns the layers of a canvas into what is stored, and stored values back into layers. Writing
 * goes through serializeCanvas, which copies the canvas and replaces the lists that hold live or
 * bulky data. Reading starts from an unknown value: `listed` keeps the records with an id, and the
 * restoring functions then correct members or drop entries that are of no use. State that belongs
 * to a running page, such as playing, errors and captures, is reset on the way.
 */
import {
  type Composition,
  cameraSourcesForSave,
  clampMediaPosition,
  type DrawingStroke,
  finiteOr,
  type ImageLayer,
  imageLayersForSave,
  isRecord,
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
} from '../composition';

/** How the sources of a canvas are written down between two starts, and what they are when they come back. */

const isText = (value: unknown): value is string => typeof value === 'string' && value !== '';
/**
 * Only the id is checked here. The type of the other members is a claim, not a result. Of [null, {
 * id: 5 }, { id: 'x' }] the last entry remains.
 */
const listed = <Source>(saved: unknown) =>
  listOf(saved).filter((entry) => isRecord(entry) && isText(entry.id)) as (Source & UnknownRecord)[];

/**
 * A missing flag means visible and unlocked, so older or broken records give a layer that can be
 * seen and moved.
 */
const flagsOf = ({ visible, locked }: UnknownRecord) => ({ visible: visible !== false, locked: locked === true });

/** A capture ends with the page. What is written finds its screen or window again. */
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
  }));

/**
 * The hint and the name of the captured screen or window come through the spread. The ended
 * capture's own id must go, and `unresolved` marks the share as not found yet.
 */
export const restoreScreenShares = (saved: unknown): ScreenSource[] =>
  listed<ScreenSource>(saved).map((share, index) => ({
    ...share,
    ...flagsOf(share),
    name: share.name || `Screen Share ${index + 1}`,
    desktopSourceId: undefined,
    audioChannel: undefined,
    hasAudio: false,
    unresolved: true,
    error: undefined,
  }));

export const restoreRemoteSources = (saved: unknown): RemoteSource[] => listed<RemoteSource>(saved);

/**
 * A page without an address is dropped. A size that is missing, zero or negative fails the
 * comparison and becomes 1920 by 1080.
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
 * The position stays in the record, while playback is written as stopped. A source without a file
 * is not written at all.
 */
const serializeMediaSources = (sources: readonly MediaSource[]): MediaSource[] =>
  sources
    .filter(({ filePath }) => isText(filePath))
    .map((source) => ({ ...source, playing: false, missing: false, error: undefined }));

export const restoreMediaSources = (saved: unknown): MediaSource[] =>
  listed<MediaSource>(saved)
    .filter(({ filePath }) => isText(filePath))
    .map((source) => {
      // Normalized first, because the saved position is clamped with the duration found here.
      const metadata = normalizeMediaMetadata(source.metadata);
      return {
        ...source,
        ...flagsOf(source),
        kind: source.kind === 'audio' ? 'audio' : 'video',
        metadata,
        settings: normalizeMediaPlaybackSettings(source.settings),
        playing: false,
        positionSec: clampMediaPosition(source.positionSec, metadata.durationSec),
        enabled: true,
        missing: false,
        error: undefined,
      };
    });

/**
 * A missing width becomes 320, but a saved width of 10 is raised to 24. The name is made a text
 * before it is cut, since a saved 7 has no slice.
 */
export const restoreTextSources = (saved: unknown): TextSource[] =>
  listed<TextSource>(saved).map((text) => ({
    ...text,
    ...flagsOf(text),
    name: String(text.name || 'Text').slice(0, TEXT_NAME_MAX_CHARS),
    content: normalizeTextContent(text.content),
    style: normalizeTextStyle(text.style),
    x: finiteOr(text.x, 0),
    y: finiteOr(text.y, 0),
    w: Math.max(24, finiteOr(text.w, 320)),
    h: Math.max(16, finiteOr(text.h, 120)),
    rotation: finiteOr(text.rotation, 0),
    enabled: true,
  }));

/** Without a size a picture is measured again; without an address it keeps its place and shows as missing. */
export const restoreImages = (saved: unknown): ImageLayer[] =>
  restoreImageLayers(listed<ImageLayer>(saved)).map((image) => ({
    ...image,
    name: isText(image.name) ? image.name : '',
    url: isText(image.url) ? image.url : '',
    x: finiteOr(image.x, 0),
    y: finiteOr(image.y, 0),
    w: finiteOr(image.w, 0),
    h: finiteOr(image.h, 0),
    rotation: finiteOr(image.rotation, 0),
  }));

/** A tenth of a pixel is enough, and a long drawing then takes half the space. */
const toSavedPoint = ({ x, y }: { x: number; y: number }) => ({
  x: Math.round(x * 10_000) / 10_000,
  y: Math.round(y * 10_000) / 10_000,
});
/**
 * Builds new points, so the drawing on the canvas keeps its full precision. 0.123456 is written as
 * 0.1235.
 */
const serializeStrokes = (strokes: readonly DrawingStroke[]): DrawingStroke[] =>
  strokes.map((stroke) => ({ ...stroke, points: stroke.points.map(toSavedPoint) }));

/**
 * One entry in `points` that is no record costs the whole stroke, while an empty list of points
 * passes.
 */
export const restoreStrokes = (saved: unknown): DrawingStroke[] =>
  listed<DrawingStroke>(saved).filter(({ points }) => Array.isArray(points) && points.every(isRecord));

/** A canvas as it is written down. */
export const serializeCanvas = <Canvas extends Composition>(canvas: Canvas): Canvas => ({
  ...canvas,
  imageLayers: imageLayersForSave(canvas.imageLayers),
  cameraSources: cameraSourcesForSave(canvas.cameraSources),
  screenShares: serializeScreenShares(canvas.screenShares),
  mediaSources: serializeMediaSources(canvas.mediaSources),
  drawingStrokes: serializeStrokes(canvas.drawingStrokes),
});
