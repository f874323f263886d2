import { useMemo, useState } from 'react';
import { createStore } from '../store';
import { defaultTextStyle, type MediaSource, type TextSource } from '../studio/composition';
import { addSourceFilter, type SourceFilter } from '../studio/filters';
import { type OnAir, useProgram } from '../studio/program';
import type { EncoderRecord } from '../studio/remote';
import { StudioRuntimeProvider, type StudioState } from '../studio/runtime';
import { useCanvas } from '../studio/scenes';
import { StudioUiProvider } from '../studio/selection';
import { AddSourceDialog } from '../studio/sources/dialogs/AddSourceDialog';
import { FiltersPanel } from '../studio/sources/filters/FiltersPanel';
import { ImageLibraryDialog } from '../studio/sources/images/ImageLibraryDialog';
import { listImageItems } from '../studio/sources/images/libraryItems';
import { SourcesPanel } from '../studio/sources/panel/SourcesPanel';
import { RtmpInputDialog } from '../studio/sources/rtmp/RtmpInputDialog';
import { listSourceChoices } from '../studio/sources/sourceChoices';
import { TextSourceDialog } from '../studio/sources/text/TextSourceDialog';
import { WebLayerLibraryDialog } from '../studio/sources/web/WebLayerLibraryDialog';
import { WebOverlayDialog } from '../studio/sources/web/WebOverlayDialog';
import { Panel } from '../ui';
import { createSampleRuntime } from './sampleStudio';

const nothing = () => {};
/**
 * Spread first into each source, so that a source can still override its position or size. At 320
 * by 180 it has the same 16:9 shape as the sample pictures.
 */
const box = { x: 0, y: 0, w: 320, h: 180 };
/**
 * The SVG goes into the address unescaped, so the colour has to be a name such as teal. In a hex
 * value the # would start the URL fragment and cut the picture off.
 */
const pictureIn = (colour: string) =>
  `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 16 9"><circle cx="8" cy="4.5" r="3" fill="${colour}"/></svg>`;

const guestName: TextSource = {
  ...box,
  id: 'name',
  name: 'Guest name',
  content: 'Tomas Reyne',
  style: defaultTextStyle(),
};
const scores = {
  ...box,
  id: 'scores',
  name: 'Scores',
  url: 'https://scores.example.com/board',
  width: 1920,
  height: 1080,
  error: 'scores.example.com could not be loaded (the server is down)',
};
const logo = { ...box, id: 'logo', name: 'Harbour Nights', url: pictureIn('teal'), locked: true };
/**
 * addSourceFilter serves as the reducer: it gets the chain so far and the next kind, and its
 * result is the chain for the following step. The order of the names is therefore the order in
 * which the filters are added.
 */
const filters = ['chromaKey', 'colorCorrection', 'lut'].reduce<SourceFilter[]>(addSourceFilter, []);
const lost = { ...box, id: 'poster', name: 'Poster', url: '', visible: false };

const clip: MediaSource = {
  ...box,
  id: 'film',
  name: 'Harbour film',
  kind: 'video',
  filePath: '/harbour.mp4',
  visible: true,
  missing: true,
  error: 'harbour.mp4 is no longer at its saved location.',
};

/**
 * Puts rows in different conditions side by side: a locked logo, a hidden poster and screen share,
 * a disabled camera with filters, a missing film, a page that failed to load, and a channel whose
 * input has stopped.
 */
const production: Partial<StudioState> = {
  isVero: true,
  textSources: [guestName],
  webSources: [scores],
  imageLayers: [lost, logo],
  mediaSources: [clip],
  cameraSources: [{ ...box, id: 'table', name: 'Table', deviceId: 'table', enabled: false, filters }],
  screenShares: [{ ...box, id: 'list', name: 'Set list', desktopSourceId: 'screen:0', hasAudio: true, visible: false }],
  channels: {
    stage: { type: 'manual-external', label: 'Stage mix', gain: 75, muted: false, error: 'This input has stopped.' },
    computer: { type: 'system-audio', gain: 75, muted: true },
  },
};

const SamplePanel = ({ fields }: { fields: Partial<StudioState> }) => {
  // The part after the colon is the id of guestName. The panel without sources starts with the
  // same value, although it has no such text.
  const [selected, setSelected] = useState('text:name');
  // The runtime lasts as long as fields is the same object, so selecting a row does not rebuild
  // it. Another object, even with equal contents, makes a new runtime with a fresh state.
  const runtime = useMemo(
    () =>
      createSampleRuntime(fields, (standIn, store) => {
        const transition = { number: 0, kind: 'cut', startedAtMs: 0, durationMs: 0 } as const;
        // What is on air is a copy of the state without its text sources, so the guest name exists
        // in the studio but not in the program. The store itself keeps its texts.
        const composition = { ...store.getState(), textSources: [] };
        standIn(useProgram, {
          onAir: createStore<OnAir>({ composition, sceneId: '', outgoing: [], transition }),
        });
        // Nothing is captured here, so both lookups answer null whichever source is asked for.
        standIn(useCanvas, { actions: { getCameraStream: () => null, getScreenShareStream: () => null } });
      }),
    [fields],
  );
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <Panel label="Sources" style={{ height: 340 }}>
        <StudioUiProvider>
          <SourcesPanel selected={selected} onSelect={setSelected} />
        </StudioUiProvider>
      </Panel>
    </StudioRuntimeProvider>
  );
};

export const SourcePanels = () => (
  <main className="panels">
    <SamplePanel fields={production} />
    <SamplePanel fields={{}} />
  </main>
);

export const AddSource = () => (
  <AddSourceDialog
    choices={listSourceChoices({
      camera: nothing,
      screen: nothing,
      'audio-source': nothing,
      image: nothing,
      text: nothing,
      video: nothing,
      audio: nothing,
    })}
    onClose={nothing}
  />
);

export const EditText = () => (
  <TextSourceDialog
    source={guestName}
    hasChanges
    onChange={nothing}
    onStyle={nothing}
    onSlide={nothing}
    onDone={nothing}
    onDismiss={nothing}
  />
);

/**
 * The first file has the same picture address as the logo layer, so the library gets a saved file
 * and a layer that match; the second has a picture of its own.
 */
const saved = [
  { name: 'Harbour-Nights.png', filePath: 'nights', bytes: 48_200, picture: logo.url },
  { name: 'The-piano-on-the-stage-at-night.jpg', filePath: 'piano', bytes: 2_400_000, picture: pictureIn('peru') },
];

export const ImageLibrary = () => (
  <ImageLibraryDialog
    items={listImageItems([logo, lost], saved)}
    isLoading={false}
    onImport={async () => {}}
    onPick={nothing}
    onDelete={nothing}
    onClose={nothing}
  />
);

export const EditFilters = () => {
  // The shared chain is just the starting value. An edit arrives through onChange, replaces the
  // chain in this state and comes back to the panel as its filters.
  const [chain, setChain] = useState(filters);
  return (
    <FiltersPanel
      title="Table"
      isLocked
      filters={chain}
      onChange={setChain}
      onSlide={nothing}
      onPickFile={async () => ''}
      onClose={nothing}
    />
  );
};
const page = { refreshSeconds: 0, reloadOnSceneActivation: false, interactive: false, usedAtMs: 0 };
/**
 * The first page has the address and size of the scores source, so the library holds a page that
 * the sample production also uses.
 */
const usedPages = [
  { ...page, url: 'https://scores.example.com/board', name: 'Scores', width: 1920, height: 1080 },
  { ...page, url: 'https://alerts.example.com/', name: '', width: 800, height: 600 },
];

export const WebLibrary = () => (
  <WebLayerLibraryDialog
    listLibrary={async () => ({ ok: true, items: usedPages })}
    forgetPage={async () => {}}
    onPick={nothing}
    onImport={nothing}
    onClose={nothing}
  />
);

export const EditOverlay = () => (
  <WebOverlayDialog
    editing={scores}
    onTyped={nothing}
    onSubmit={async () => ({ ok: true })}
    onReloadNow={nothing}
    onClose={nothing}
  />
);

const encoder: EncoderRecord = {
  id: 'encoder',
  name: 'OBS RTMP 1',
  sourceType: 'external-rtmp',
  status: 'waiting',
  stage: 'preview',
  ingestServerUrl: 'rtmp://media.example.com:1936/live/',
  streamKey: 'rfXKb0sUDLkeZsZ1',
};

export const EncoderInput = () => (
  <RtmpInputDialog input={encoder} picture={false} onRenewKey={nothing} onAdd={nothing} onClose={nothing} />
);
