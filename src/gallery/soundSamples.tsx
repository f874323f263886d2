import { type ReactNode, useState } from 'react';
import type { DawInstance } from '../../bridge/devices/dawAudio';
import { createStore } from '../store';
import { useCapture } from '../studio/capture';
import { StudioRuntimeProvider, type StudioState, useStudio } from '../studio/runtime';
import {
  AddAudioSourceModal,
  AddDawAudioDialog,
  AudioMixerPanel,
  AudioMixerToolbar,
  FullMixer,
  RoutingStudio,
  SourceVolumeControl,
  type StudioAudioChannel,
  useSound,
} from '../studio/sound';
import { floatOf } from '../studio/workspace/frame/surfaceTable';
import { SurfaceFloat } from '../studio/workspace/surfaces/SurfaceFloat';
import { Panel } from '../ui';
import { createSampleRuntime } from './sampleStudio';

const nothing = () => {};
/**
 * An ordinary connected input. `more` is spread last, so a caller can override any default, as the
 * stage mix does with connected: false.
 */
const input = (gain: number, more: Partial<StudioAudioChannel> = {}): StudioAudioChannel => ({
  gain,
  muted: false,
  type: 'audio-interface',
  connected: true,
  removable: true,
  ...more,
});

/**
 * Names tie the parts together. The microphone ids are the labels in lower case, so 'Headset'
 * becomes the selected 'headset', and 'Piano' becomes 'piano', the sourceId of the Piano channel.
 * Changing a label breaks that link.
 */
const DESK: Partial<StudioState> = {
  channels: {
    Mic: { gain: 78, muted: false, listen: true },
    'Computer Sound': input(62, { type: 'system-audio' }),
    'System Audio': input(75, { type: 'screen-audio', muted: true }),
    Piano: input(66, { sourceId: 'piano' }),
    'Stage mix (1/2)': input(75, { connected: false, error: 'That audio input is no longer available.' }),
    Master: { gain: 75, muted: false },
  },
  microphones: ['Headset', 'Piano', 'Table'].map((label) => ({ label, deviceId: label.toLowerCase() })),
  speakers: [{ deviceId: 'headphones', label: 'Headphones' }],
  selectedMicrophoneId: 'headset',
  selectedSpeakerId: 'headphones',
  monitoringEnabled: true,
};

/**
 * The two entries differ in state and sample rate, so the dialog has both a playing and a stopped
 * instance to list.
 */
const DAWS: DawInstance[] = [
  { id: '1', hostProcessName: 'Reels', trackName: 'Master', sampleRate: 96_000, state: 'playing' },
  { id: '2', hostProcessName: 'Tape Room', trackName: 'Strings', sampleRate: 44_100, state: 'stopped' },
];

const createDesk = () =>
  createSampleRuntime(DESK, (standIn) => {
    const read = (name: string, side = 0) => {
      // Derives a steady level from the length of the name, so channels differ without random
      // numbers. 'Mic' has 3 letters: 0.5 + 3 × 0.06 = 0.68 on side 0 and 0.65 on side 1. The
      // highest possible level is 0.74, so the peak, a tenth higher, stays below 1. Names that
      // begin with 'Stage' read 0, to suit the disconnected input.
      const level = name.startsWith('Stage') ? 0 : 0.5 + (name.length % 5) * 0.06 - side * 0.03;
      return { level, peak: level * 1.1 };
    };
    // Resolves to a preview with constant readings that never reports a disconnection. No input is
    // opened, so stop has nothing to release.
    const openInputPreview = async () => ({
      level: () => 0.6,
      amplitude: () => 0.1,
      isDisconnected: () => false,
      stop: nothing,
    });
    standIn(useCapture, { actions: { refreshDevices: async () => {} } });
    standIn(useSound, {
      levels: { read },
      openInputPreview,
      dawInstances: createStore<readonly DawInstance[] | undefined>(DAWS),
      actions: { slideFader: nothing, updateChannel: nothing, refreshDawInstances: async () => {} },
    });
  });

/**
 * Takes a render function and returns a component. The parameter has a capital letter so that JSX
 * treats it as a component, not as an HTML tag, and hooks may be used inside it.
 */
const withDesk = (Content: () => ReactNode) => () => {
  // createDesk is passed uncalled, so each mounted sample makes one runtime and keeps it across
  // renders. Samples therefore do not share state.
  const [runtime] = useState(createDesk);
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <Content />
    </StudioRuntimeProvider>
  );
};

const Volume = ({ name }: { name: string }) => {
  // A name that is not in channels gives undefined; the empty object then lets the defaults apply,
  // so the control shows gain 0 and not muted.
  const { gain = 0, muted = false } = useStudio(({ channels }) => channels[name]) ?? {};
  return (
    <SourceVolumeControl title={name} channelKey={name} gain={gain} muted={muted} onGain={nothing} onMute={nothing} />
  );
};

export const Mixer = withDesk(() => (
  <main className="sound-samples">
    <Panel label="Audio" actions={<AudioMixerToolbar onAddAudioInput={nothing} onOpenFullMixer={nothing} />}>
      <AudioMixerPanel onRemoveInput={nothing} />
    </Panel>
    <Panel label="Volumes">
      <Volume name="Piano" />
      <Volume name="System Audio" />
    </Panel>
  </main>
));
/**
 * The optional chaining lets the window mount with no given size if the table has no entry under
 * this name.
 */
export const Full = withDesk(() => (
  <SurfaceFloat title="Full mixer" size={floatOf('operations-audio-mixer')?.float.size} onClose={nothing}>
    <FullMixer onAddAudioInput={nothing} onRemoveInput={nothing} />
  </SurfaceFloat>
));
export const AddAudioSource = withDesk(() => <AddAudioSourceModal onClose={nothing} />);
export const AddDawAudio = withDesk(() => <AddDawAudioDialog onClose={nothing} />);

const GUESTS = ['Ines Moreau', 'Tomas Berg'];
/** Two guests, one of them backstage. */
export const Routing = () => {
  // Relays and voices are both built from GUESTS with the same index, which makes their names
  // meet: the first guest has audioChannelName 'guest:g0' and a channel under that very key.
  // Change the pattern in one place and the guest loses its channel.
  const [runtime] = useState(() => {
    const relays = GUESTS.map((name, index) => ({
      id: `g${index}`,
      contributionId: `g${index}`,
      name,
      status: 'receiving',
      stage: 'preview',
      sourceType: 'mobile-device' as const,
      audioChannelName: `guest:g${index}`,
      admissionStatus: 'approved' as const,
    }));
    const voices = GUESTS.map((label, index) => [`guest:g${index}`, input(75, { type: 'guest', label })]);
    // Makes a new object, so the guests do not leak into DESK, which the other samples read.
    const channels = { ...DESK.channels, ...Object.fromEntries(voices) };
    // Supplies just the levels and a request that names Piano as the source; the cast lets this
    // partial object pass the type check. TypeScript will not warn if RoutingStudio comes to need
    // more of useSound.
    return createSampleRuntime({ ...DESK, channels, relays }, (standIn) =>
      standIn(useSound, {
        levels: { read: () => ({ level: 0.4, peak: 0.5 }) },
        routingRequest: createStore({ source: 'Piano' }),
      } as never),
    );
  });
  return (
    <StudioRuntimeProvider runtime={runtime}>
      <RoutingStudio />
    </StudioRuntimeProvider>
  );
};
