/*
 * Counts and describes the layers of the `program` composition, and writes the result as log
 * lines. Each call builds one entry per layer, resolves it to the device or file behind it, and
 * checks whether `preview` has a layer with the same id. The totals are derived from these entries
 * and logged on every call. The lines for single layers follow only if their text has changed
 * since they were last logged, which the closure remembers.
 */
import type { Composition } from '../../composition';
import { buildProgramLayers, type ProgramLayer } from '../../drawing';

/** Layers whose pictures come from a device or a guest. */
const TRACK_BACKED: readonly ProgramLayer['type'][] = ['screen', 'camera', 'remote'];
/**
 * Layers of other types, such as `remote`, count in the totals but not here, so these numbers may
 * add up to less than the total.
 */
const NAMED_IN_BREAKDOWN: readonly ProgramLayer['type'][] = ['screen', 'camera', 'image', 'overlay', 'strokes'];
/** The id of an image may be a whole file in a data address. */
const LONGEST_ID = 60;

type Shown = {
  program: Composition;
  preview: Composition;
  /** Screens and windows whose frame rate is known. */
  measuredIds: ReadonlySet<string>;
};

/** Maps each layer to its device or file, which several layers may share. */
const underlyingIds = ({ screenShares, cameraSources, imageLayers = [] }: Composition): ReadonlyMap<string, string> =>
  new Map([
    ...screenShares.map(({ id, desktopSourceId }) => [id, desktopSourceId || id] as const),
    ...cameraSources.map(({ id, deviceId }) => [id, deviceId || id] as const),
    ...imageLayers.map(({ id, url }) => [id, `image:${url}`] as const),
  ]);

const instancesOf = ({ program, preview, measuredIds }: Shown) => {
  const underlying = underlyingIds(program);
  const previewIds = new Set(buildProgramLayers(preview).map(({ id }) => id));
  return buildProgramLayers(program).map((layer) => {
    const { id, type, z } = layer;
    // A layer that is not in the map counts as a source of its own. `measuredIds` is compared with
    // this id and not with the layer's, so a duplicate shares the measurement of its original.
    const sourceId = underlying.get(id) ?? id;
    const isTrack = TRACK_BACKED.includes(type);
    // A layer without a box is logged as `-1x-1`.
    const { w, h } = ('box' in layer && layer.box) || { w: -1, h: -1 };
    return {
      id,
      type,
      z,
      sourceId,
      isTrack,
      size: `${Math.round(w)}x${Math.round(h)}`,
      isInPreview: previewIds.has(id),
      telemetry: isTrack ? (measuredIds.has(sourceId) ? 'available' : 'missing') : 'not-applicable',
    };
  });
};

/** Logs every layer that the audience sees, since any of them may cause a stutter. */
export const createProgramCensus = (addLog: (line: string) => void) => {
  let toldLayers = '';

  return (shown: Shown): void => {
    const instances = instancesOf(shown);
    const tracks = instances.filter(({ isTrack }) => isTrack);
    const missing = tracks.filter(({ telemetry }) => telemetry === 'missing').map(({ id }) => id);
    // Two layers of one window and a camera are three instances, but two sources.
    const sourcesOf = (some: typeof instances) => new Set(some.map(({ sourceId }) => sourceId)).size;
    const breakdown = NAMED_IN_BREAKDOWN.map(
      (type) => `${type}:${instances.filter((instance) => instance.type === type).length}`,
    );
    addLog(
      `[program-census] programVisualRenderInstancesTotal=${instances.length} ` +
        `programVeroTrackBackedInstancesTotal=${tracks.length} programStaticInstancesTotal=${instances.length - tracks.length} ` +
        `programUniqueUnderlyingSourcesTotal=${sourcesOf(instances)} programUniqueCaptureSourcesTotal=${sourcesOf(tracks)} ` +
        `programSourcesMissingTelemetryTotal=${missing.length} breakdown=${breakdown.join(',')}` +
        (missing.length > 0 ? ` missingTelemetrySourceIds=[${missing.join(',')}]` : ''),
    );
    const layers = instances.map(
      ({ id, type, z, size, sourceId, isTrack, isInPreview, telemetry }) =>
        `[program-instance] renderInstanceId=${id} underlyingSourceId=${sourceId.slice(0, LONGEST_ID)} type=${type} ` +
        `layerId=${id} z=${z} size=${size} visible=true program=true preview=${isInPreview} ` +
        `backing=${isTrack ? 'track' : 'static'} telemetry=${telemetry}`,
    );
    // A new size, order or preview state of one layer logs all of them again. A layer that only
    // moves does not, since its position is not in the text.
    if (layers.join() === toldLayers) return;
    toldLayers = layers.join();
    for (const line of layers) addLog(line);
  };
};
