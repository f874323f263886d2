/*
 * Draws three media surfaces around one fixed clip and a short list of songs. The library and the
 * clip dialog stand in `SampleStudio` with no extra state, and their callbacks do nothing. The
 * transport bar reads playback from the media service, so `ClipTransport` builds its own runtime
 * and puts a fixed transport there.
 */
import { useMemo } from 'react';
import type { MediaLibraryItem } from '../../bridge/media/media';
import { createStore } from '../store';
import { type MediaSource, normalizeMediaMetadata, normalizeMediaPlaybackSettings } from '../studio/composition';
import { MediaLibraryDialog, MediaSourceDialog, useMedia } from '../studio/media';
import { MediaTransportBar } from '../studio/media/controls/MediaTransportBar';
import type { Transport } from '../studio/media/transport/playback';
import { StudioRuntimeProvider } from '../studio/runtime';
import { createSampleRuntime, SampleStudio } from './sampleStudio';

const nothing = () => {};
const done = async () => {};

/**
 * The played part runs from 12 to 221 seconds of a 270 second file, so both ends are visibly
 * trimmed. The clip is also marked missing, which every sample that uses it shares.
 */
const film: MediaSource = {
  id: 'film',
  name: 'Harbour film',
  kind: 'video',
  filePath: '/films/harbour-nights-opening.mp4',
  missing: true,
  x: 0,
  y: 0,
  w: 960,
  h: 540,
  visible: true,
  settings: normalizeMediaPlaybackSettings({ startSec: 12, endSec: 221, loop: true }),
  metadata: normalizeMediaMetadata({
    durationSec: 270,
    width: 1920,
    height: 1080,
    hasVideo: true,
    hasAudio: true,
    container: 'mp4',
    fileName: 'harbour-nights-opening.mp4',
  }),
};

const song = (fileName: string, sizeBytes: number, exists = true): MediaLibraryItem => ({
  filePath: `/songs/${fileName}`,
  fileName,
  kind: 'audio',
  sizeBytes,
  usedAtMs: 0,
  exists,
});
/**
 * The last song is passed `false` for `exists`, so the list also holds an entry whose file is
 * gone.
 */
const listed = {
  ok: true,
  items: [
    song('Pier 9 theme.mp3', 4_200_000),
    song('Applause, long.wav', 61_000_000),
    song('Rain on the quay at night, second take.ogg', 890_000, false),
  ],
};

export const AudioLibrary = () => (
  <SampleStudio state={{}}>
    <MediaLibraryDialog
      kind="audio"
      listLibrary={async () => listed}
      forgetFile={done}
      onPick={nothing}
      onBrowse={done}
      onClose={nothing}
    />
  </SampleStudio>
);

export const EditClip = () => (
  <SampleStudio state={{}}>
    <MediaSourceDialog
      kind="video"
      filePath={film.filePath ?? ''}
      source={film}
      onSave={nothing}
      onAdd={async () => ({ ok: true })}
      onRelink={nothing}
      onClose={nothing}
    />
  </SampleStudio>
);

export const ClipTransport = () => {
  // The empty dependency list keeps one runtime, and with it one set of stores, across renders.
  const runtime = useMemo(
    () =>
      createSampleRuntime({ mediaSources: [film] }, (standIn) =>
        standIn(useMedia, {
          transports: createStore<Readonly<Record<string, Transport>>>({ film: { playing: true, positionSec: 83 } }),
          // Must agree with `positionSec` under the key `film`, which is the id of the clip. At 83
          // seconds it lies inside the trimmed part, 71 seconds after its start.
          positionOf: () => 83,
          showsOnVero: () => false,
          actions: {},
        }),
      ),
    [],
  );
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <header className="bar">
        <MediaTransportBar source={film} clips={[film]} allClips={false} onAllClipsChange={nothing} />
      </header>
    </StudioRuntimeProvider>
  );
};
