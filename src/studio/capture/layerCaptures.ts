/** A running camera or screen. Several layers may show it; `stop` is called when the last one is gone. */
export type Capture = { stream: MediaStream; stop: () => void };

type Feeds = {
  setTrack: (sourceId: string, track: MediaStreamTrack | null, how?: { isContinued?: boolean }) => void;
  setResting: (track: MediaStreamTrack, isResting: boolean) => void;
};

/** Knows which capture each layer shows. */
export const createLayerCaptures = (feeds: Feeds) => {
  const byLayer = new Map<string, Capture>();

  const layersOf = (capture: Capture): string[] =>
    [...byLayer].filter(([, other]) => other === capture).map(([layerId]) => layerId);
  const stopIfUnused = (capture: Capture | undefined) => {
    if (capture && layersOf(capture).length === 0) capture.stop();
  };

  /** Add the layer to the production in the same operation. Otherwise the next change of the state ends its capture. */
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
    /** Shows the new track of a capture. The last picture of the old one is forgotten. */
    changeTrack: (capture: Capture) => {
      for (const layerId of layersOf(capture)) feeds.setTrack(layerId, capture.stream.getVideoTracks()[0] ?? null);
    },
    /** A resting capture delivers nothing. When it resumes, its old picture is not shown again. */
    setResting: ({ stream }: Capture, isResting: boolean) => {
      for (const track of stream.getVideoTracks()) feeds.setResting(track, isResting);
    },
    layersOf,
    captureOf: (layerId: string) => byLayer.get(layerId),
    streamOf: (layerId: string) => byLayer.get(layerId)?.stream ?? null,
    /** The sound that a browser captures with a screen. On the desktop, sound is captured separately. */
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
