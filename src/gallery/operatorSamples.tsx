/*
 * Shows the surfaces an operator uses around a broadcast, each in a floating window. `float` turns
 * a title, a partial studio state and some content into a component, and most samples are one call
 * to it. Pages that take their data as props get it here directly, while the others read it from
 * the state through the runtime of `SampleStudio`. The event log needs no state, so it stands in a
 * bare window.
 */
import '../studio/logs/logs.css';
import type { ReactNode } from 'react';
import { BroadcastRecovery, DestinationsMonitor } from '../studio/broadcast';
import { ReadyCheckPage } from '../studio/broadcast/surfaces/ReadyCheck';
import { StreamHealthPage } from '../studio/broadcast/surfaces/StreamHealth';
import { platformDestination, rtmpDestination } from '../studio/destinations/records.fixture';
import { StatisticsPage } from '../studio/destinations/surfaces/Statistics';
import { EventLogPage } from '../studio/logs/EventLogPage';
import type { StudioState } from '../studio/runtime';
import { defaultQuality } from '../studio/scenes';
import { ChannelEffects, MicrophoneRecovery } from '../studio/sound';
import { AdvancedOutputs } from '../studio/sources';
import { AlertBox } from '../studio/workspace/frame/AlertBox';
import { SurfaceFloat } from '../studio/workspace/surfaces/SurfaceFloat';
import { SampleStudio } from './sampleStudio';

const nothing = () => {};

/**
 * The texts differ much in length on purpose of the layout: one is a single word and one is far
 * wider than a usual line.
 */
const EVENTS = [
  '[devices] 2 cameras, 3 microphones',
  '[audio] microphone input is armed',
  '[stream] starting the broadcast to 2 destinations',
  '[webrtc] live sent: 1920x1080 at 30 frames a second, 6000 kbps; the server has asked for no less, and the encoder keeps up with all that the program draws',
  '[network] jitter of 41 ms on the way to the media server',
  '[stream] destination issue (unreachable) for Harbour Nights: the server failed to answer',
  '[recording] saved',
];
const lines = Array.from({ length: 60 }, (_, number) => ({
  number,
  text: `20:${String(number).padStart(2, '0')}:07 ${EVENTS[number % EVENTS.length]}`,
}));
/**
 * Runs from the newest session to the oldest, since `10 - day` falls as `day` grows: the first
 * starts on the 9th, the fourth on the 6th. Months count from zero in `Date`, so 1 is February.
 * Only the first session is the current one.
 */
const sessions = [1, 2, 3, 4].map((day) => ({
  name: `varnelo-session-2026-02-0${day}_19-30-00.log`,
  size: 48_000 * day,
  modifiedAtMs: 0,
  startedAtMs: new Date(2026, 1, 10 - day, 19, 30).getTime(),
  current: day === 1,
}));

export const Log = () => (
  <SurfaceFloat title="Event log" onClose={nothing}>
    <EventLogPage
      lines={lines}
      saved={{ sessions, selected: '', lines: [], truncated: false, loading: false, status: '' }}
      folder="Documents/VarNelo Studio/logs"
      isFolderClosed={false}
      hasHistory
      isHandingOn={false}
      onSelectSession={nothing}
      onClear={nothing}
      onCopy={nothing}
      onExport={nothing}
      onSaveForSupport={nothing}
      onOpenFolder={nothing}
    />
  </SurfaceFloat>
);

/**
 * Returns a component, not an element, so that the result can go straight into the list of
 * screens. `content` is created once, when the module loads, but it is rendered inside
 * `SampleStudio` and finds its runtime there.
 */
const float = (title: string, state: Partial<StudioState>, content: ReactNode) => () => (
  <SampleStudio state={state}>
    <SurfaceFloat title={title} onClose={nothing}>
      {content}
    </SurfaceFloat>
  </SampleStudio>
);

/**
 * Kept as constants because their ids are needed again in `ON_AIR` and in the statistics. This one
 * has failed while the other is on air, so the monitor shows both cases.
 */
const hall = rtmpDestination({ name: 'Town hall screen', status: 'VERO', veroStatus: 'failed' });
const nights = platformDestination({ status: 'VERO' });
/**
 * The figures fit together: 129,000 frames at 30 a second make 4300 seconds, close to the 4327
 * seconds of `time`, and 260 dropped frames are about 0.2 percent.
 */
const ON_AIR: Partial<StudioState> = {
  isVero: true,
  destinations: [nights, hall],
  veroDestinationIds: [nights.id, hall.id],
  viewCount: { youtube: { count: 1284 } },
  streamMetrics: {
    fps: 30,
    bitrateKbps: 6049,
    encoder: 'OpenH264',
    time: '01:12:07',
    frame: 129_000,
    drop: 260,
    frameWidth: 1920,
    frameHeight: 1080,
    audioBitrateKbps: 158,
  },
};

export const Ready = float(
  'Broadcast preflight',
  { destinations: [rtmpDestination()], channels: { Mic: { gain: 75, muted: true } } },
  <ReadyCheckPage hasPicture isRoomHeard onBack={nothing} onGoVero={nothing} />,
);
export const Monitor = float(
  'Vero destinations',
  ON_AIR,
  <DestinationsMonitor time="00:12:04" onApplyChanges={nothing} onEndAllStreams={nothing} />,
);
export const Recovery = float(
  'Destination recovery',
  { isRecordingLocal: true, recoveryBanner: { phase: 'recovering', message: '', attempt: 2, maxAttempts: 3 } },
  <BroadcastRecovery />,
);
/**
 * The history is a sine wave around 5800 that stays between 4900 and 6700, so the chart is the
 * same on every run. A wave takes about 19 points, so 44 points show a little over two. The
 * fallback for `metrics` is there for the type, as `ON_AIR` is partial.
 */
export const Health = float(
  'Stream health',
  {},
  <StreamHealthPage
    metrics={ON_AIR.streamMetrics ?? { fps: 0, bitrateKbps: 0, time: '' }}
    quality={defaultQuality}
    network={{ online: true, latencyMs: 42, effectiveType: '4g', downlink: 10, rtt: 50 }}
    history={Array.from({ length: 44 }, (_, index) => 5800 + Math.round(Math.sin(index / 3) * 900))}
  />,
);
/**
 * A fixed start keeps the chart independent of the real clock. The 30 samples are a minute apart
 * and climb to 1450 viewers at minute 29, and `now` is one minute after the last.
 */
const START = new Date(2026, 1, 3, 20).getTime();
export const Audience = float(
  'Stream statistics',
  {},
  <StatisticsPage
    viewCount={{
      a: { count: 1284, platform: 'youtube', destinationId: nights.id },
      b: { count: 310, platform: 'twitch' },
    }}
    destinations={[nights]}
    samples={Array.from({ length: 30 }, (_, index) => ({ at: START + index * 60_000, count: index * 50 }))}
    isVero
    peakViewers={1620}
    chatMessagesTotal={412}
    reactionCount={96}
    now={START + 30 * 60_000}
  />,
);
export const Outputs = float('Advanced outputs', { destinations: [rtmpDestination()] }, <AdvancedOutputs />);
/**
 * The device ids are the labels in lower case, so `selectedMicrophoneId` must change along with
 * the label "Headset".
 */
export const LostMicrophone = float(
  'Audio device recovery',
  {
    channels: { Mic: { gain: 75, muted: false, error: 'Your active microphone was disconnected.' } },
    microphones: ['Headset', 'Table'].map((label) => ({ label, deviceId: label.toLowerCase() })),
    selectedMicrophoneId: 'headset',
  },
  <MicrophoneRecovery />,
);
export const Effects = float('Channel effects', {}, <ChannelEffects />);
export const Alerts = float('Alert Box', {}, <AlertBox />);
