/*
 * Checks the texts and numbers of the broadcast surfaces by passing plain objects to their
 * functions, without rendering a component. `stateWith` lays a test's fields over the default
 * state, so each case names only what matters to it. Two tables cover the ready checks and the
 * recovery view; single tests cover pictures, titles, the monitor and stream health.
 */
import { expect, test } from 'vitest';
import type { MediaSource } from '../../composition';
import type { DestinationRecord } from '../../destinations';
import type { StudioState } from '../../runtime';
import { createDefaultStudioState } from '../../studioState';
import { activeDestinations } from './DestinationsMonitor';
import { encoderFacts, healthFigures, historyBars, networkFacts } from './healthFigures';
import { hasPictureSignal, readyChecks, type Signals, streamSummary } from './readyChecks';
import { recoveryView } from './recoveryView';

/**
 * `fields` comes last and so overrides the defaults. Two destinations built without an `id` share
 * "hall"; a test that tells them apart by id must set its own.
 */
const rtmpDestination = (fields: Partial<DestinationRecord> = {}): DestinationRecord => ({
  id: 'hall',
  name: 'Hall',
  type: 'rtmp',
  platform: 'rtmp',
  enabled: true,
  status: 'Ready',
  ...fields,
});
const platformDestination = (fields: Partial<DestinationRecord> = {}) =>
  rtmpDestination({ type: 'platform', platform: 'youtube', externalId: 'UC1', ...fields });
/**
 * The merge is shallow: a nested object such as `quality` replaces the default one whole, so a
 * case that changes part of it has to spread the default first.
 */
const stateWith = (fields: Partial<StudioState>): StudioState => ({ ...createDefaultStudioState(null), ...fields });
const online = { online: true, latencyMs: 12, checkedAt: 0, source: '' };
/**
 * The base for every row of the table below: one enabled server and a working network, so that a
 * row can break one thing at a time.
 */
const READY = { destinations: [rtmpDestination()], networkHealth: online };

// The columns are the case's name, the fields that differ from the base, the label of the check to
// look up, and the state and detail expected there.
test.each<[string, Partial<StudioState & Signals>, string, string, string]>([
  ['nothing', {}, 'Broadcast destinations', 'READY', '1 selected'],
  [
    'a server without its key',
    { destinations: [platformDestination(), rtmpDestination({ enabled: false, isWaiting: true })] },
    'Broadcast destinations',
    'WARNING',
    '2 selected · Hall: Enter the stream key',
  ],
  ['no destination', { destinations: [] }, 'Broadcast destinations', 'REQUIRED', 'No destination configured'],
  ['no network', { networkHealth: { ...online, online: false } }, 'Network connection', 'REQUIRED', 'Offline'],
  ['a picture', { hasPicture: true }, 'Visual signal', 'READY', '1920x1080 · 30 fps configured'],
  [
    'a picture upright',
    { hasPicture: true, quality: { ...stateWith({}).quality, resolution: '1280x720', orientation: 'portrait' } },
    'Visual signal',
    'READY',
    '720x1280 · 30 fps configured',
  ],
  [
    'a film that was shown to the hall',
    { returningFilms: '“Operation”' },
    'Films',
    'OPTIONAL',
    'The show plays “Operation” again. Delete what viewers must not see.',
  ],
  ['a muted microphone', { unheardBecause: 'muted' }, 'Microphone', 'WARNING', 'Microphone channel is muted'],
  [
    'a Master that the last show faded out',
    { unheardBecause: 'master-fader' },
    'Microphone',
    'WARNING',
    'The Master fader is at the bottom: viewers hear nothing',
  ],
  ['no microphone', {}, 'Microphone', 'WARNING', 'No live microphone track'],
  [
    'a muted Mic beside an open headset',
    { unheardBecause: 'muted', isRoomHeard: true },
    'Microphone',
    'READY',
    'Microphone is on',
  ],
  [
    'a recording folder that takes no file',
    { recordLocally: true, recordingProblem: 'The disk is read-only.' },
    'Recording',
    'WARNING',
    'The disk is read-only.',
  ],
])('with %s the ready check says so', (_name, fields, label, state, detail) => {
  // The row's fields are spread last, so they can override the base as well as the two signals
  // that are off by default.
  const checks = readyChecks({ ...stateWith(READY), hasPicture: false, isRoomHeard: false, ...fields });
  // Compares the whole check. If no row has this label, `find` gives undefined and the test fails.
  expect(checks.find((check) => check.label === label)).toEqual({ label, state, detail });
});

test('an opener that has hidden itself after a test counts as a picture: GO VERO plays it again', () => {
  // Both films are hidden, and `isOver` is the only difference between them, so it alone decides
  // the result.
  const opener = { id: 'opener', kind: 'video', visible: false, isOver: true } as MediaSource;
  // The callback reports that no source is capturing, which shows that a film does not depend on
  // it.
  const signals = [opener, { ...opener, isOver: false }].map((film) =>
    hasPictureSignal(stateWith({ mediaSources: [film] }), () => false),
  );
  expect(signals).toEqual([true, false]);
});

test('before a scheduled webinar, the summary has the title that viewers will read', () => {
  // The cast lets the test give only the scheduled time and leave out the other fields of a
  // webinar.
  const webinar = { scheduledFor: '2026-05-02T10:00:00Z' } as never;
  const planned = stateWith({ system: 'varbinar', remoteProduction: { id: 'p', title: 'Harbour talk', webinar } });
  const titleOf = (fields: Partial<StudioState>) =>
    streamSummary({ ...planned, ...fields, hasPicture: true, isRoomHeard: true }).Title;
  // In order: without a title of its own the stream takes the webinar's, its own title wins, and
  // outside the webinar system the webinar's title is ignored.
  expect([titleOf({}), titleOf({ streamTitle: 'Choir' }), titleOf({ system: 'studio' })]).toEqual([
    'Harbour talk',
    'Choir',
    'Untitled stream',
  ]);
});

test('the monitor lists the destinations of the broadcast, and none after its end', () => {
  const lost = rtmpDestination({ id: 'a', enabled: false, veroStatus: 'failed' });
  const waiting = rtmpDestination({ id: 'b' });
  // `lost` is disabled and has failed but belongs to the broadcast; `waiting` is enabled but does
  // not. Being listed thus depends on `veroDestinationIds` and not on `enabled`.
  const onAir = stateWith({ isVero: true, destinations: [lost, waiting], veroDestinationIds: ['a'] });
  expect(activeDestinations(onAir)).toEqual([lost]);
  // The ids are still in the state here, so it is `isVero` that empties the list.
  expect(activeDestinations({ ...onAir, isVero: false })).toEqual([]);
});

// The columns are the case's name, its state, the output and the status. The first row gives no
// maximum, so the 3 in its status is the fallback; the others have no attempt and show the waiting
// or ended text.
test.each<[string, Partial<StudioState>, string, string]>([
  [
    'recovers',
    { recoveryBanner: { phase: 'recovering', message: '', attempt: 2 } },
    'Restarting',
    'Recovery attempt 2 of 3',
  ],
  [
    'is weak',
    { isVero: true, recoveryBanner: { phase: 'degraded', message: '' } },
    'On air, weak',
    'Waiting for recovery status',
  ],
  [
    'is back',
    { isVero: true, recoveryBanner: { phase: 'restored', message: '' } },
    'On air',
    'Waiting for recovery status',
  ],
  ['runs', { isVero: true }, 'On air', 'Waiting for recovery status'],
  ['has failed', { veroFailure: { message: 'Gone' } }, 'Stopped', 'Automatic recovery ended'],
])('the page shows the true state of a broadcast that %s, and of the recording', (_name, fields, output, status) => {
  // Every row records locally, so the recording fact has to stay the same whatever happens to the
  // broadcast.
  const view = recoveryView(stateWith({ isRecordingLocal: true, ...fields }));
  expect(view).toMatchObject({ status, facts: { 'Broadcast output': output, 'Local recording': 'Still recording' } });
});

test('stream health shows measured values, or else the requested ones', () => {
  const { streamMetrics, quality } = stateWith({});
  // Joins value and note and leaves out names and units, so the order of the rows tells which
  // figure is which.
  const shown = (metrics: Partial<typeof streamMetrics>) =>
    healthFigures({ ...streamMetrics, ...metrics }, true).map(({ value, note }) => `${value} ${note}`);
  // The default metrics have no video bitrate or frame count, so those two rows are missing, while
  // audio keeps its row with a placeholder.
  expect(shown({})).toEqual(['Online ONLINE', '-- WAITING']);
  // 6049 kbps is 6.049 Mbps, shown as "6.0", and 3 of 200 frames is 1.5%.
  expect(shown({ bitrateKbps: 6049, targetAudioBitrateKbps: 160, frame: 200, drop: 3 })).toEqual([
    'Online ONLINE',
    '6.0 VERO',
    '160 TARGET',
    '1.5 MEASURED',
  ]);
  // 1024 MB is the lowest value shown in GB. The sample has no GPU load, so that fact stays
  // undefined.
  expect(encoderFacts(streamMetrics, quality, { memoryMb: 1024, cpuPercent: 7 })).toMatchObject({
    Resolution: '1920 × 1080',
    'Frame rate': '30 fps requested',
    Memory: '1.00 GB',
    CPU: '7.0%',
    GPU: undefined,
  });
  // 10 Mbps is the boundary from which "or more" is added. `toEqual` treats an undefined property
  // like an absent one, so the last line documents the gap more than it tests it.
  expect(networkFacts({ online: true, latencyMs: 42, effectiveType: '4g', downlink: 10 })).toEqual({
    Latency: '42 ms',
    Connection: 'As fast as 4G',
    Downlink: '10 Mbps or more',
    'Round trip': undefined,
  });
  // 1 of 10,000 kbps would round to 0 px and is raised to the lowest height, so a weak moment
  // still has a visible bar.
  expect(historyBars([1, 10_000]).map(({ heightPx }) => heightPx)).toEqual([4, 188]);
});
