/** A running camera or screen. Several layers may show it; `stop` is called once, when the last of them lets go. */
export type Capture = { stream: MediaStream; stop: () => void };

type Feeds = {
  setTrack: (sourceId: string, track: MediaStreamTrack | null, how?: { isContinued?: boolean }) => void;
  setResting: (track: MediaStreamTrack, isResting: boolean) => void;
};

/** Which capture stands behind which layer. */
export const createLayerCaptures = (feeds: Feeds) => {
  const byLayer = new Map<string, Capture>();

  const layersOf = (capture: Capture): string[] =>
    [...byLayer].filter(([, other]) => other === capture).map(([layerId]) => layerId);
  const stopIfUnused = (capture: Capture | undefined) => {
    if (capture && layersOf(capture).length === 0) capture.stop();
  };

  /** The layer must be in the production by the next change of it, or it counts as gone. */
  const attach = (layerId: string, capture: Capture, how?: { isContinued?: boolean }) => {
    const before = byLayer.get(layerId);
    if (before === capture) return;
    byLayer.set(layerId, capture);
    feeds.setTrack(layerId, capture.stream.getVideoTracks()[0] ?? null, how);
    stopIfUnused(before);
  };
  const detach = (layerId: string) => {
    const capture = byLayer.get(layerId);
    if (!capture) return;
    byLayer.delete(layerId);
    feeds.setTrack(layerId, null);
    stopIfUnused(capture);
  };

  return {
    attach,
    detach,
    /** While it rests it delivers nothing, and its last picture is not shown again. */
    setResting: ({ stream }: Capture, isResting: boolean) => {
      for (const track of stream.getVideoTracks()) feeds.setResting(track, isResting);
    },
    layersOf,
    captureOf: (layerId: string) => byLayer.get(layerId),
    streamOf: (layerId: string) => byLayer.get(layerId)?.stream ?? null,
    /** Only a browser brings it along. Elsewhere the sound of a screen is captured by itself. */
    soundOf: (layerId: string) => {
      const { stream } = byLayer.get(layerId) ?? {};
      const track = stream?.getAudioTracks().find(({ readyState }) => readyState === 'live');
      const { displaySurface } = stream?.getVideoTracks()[0]?.getSettings() ?? {};
      return track && { track, isWholeComputer: displaySurface === 'monitor' };
    },
    share: (ownerId: string, layerId: string): boolean => {
      const capture = byLayer.get(ownerId);
      if (capture) attach(layerId, capture);
      return capture !== undefined;
    },
    keepOnly: (layerIds: ReadonlySet<string>) => {
      for (const layerId of [...byLayer.keys()]) if (!layerIds.has(layerId)) detach(layerId);
    },
  };
};
export type LayerCaptures = ReturnType<typeof createLayerCaptures>;
