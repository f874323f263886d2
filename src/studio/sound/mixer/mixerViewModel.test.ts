import { expect, test } from 'vitest';
import type { ProductionRecord } from '../../../../bridge/guests/production';
import type { RelayRecord } from '../../remote';
import { channelsWithoutSolo, settleSolo } from '../model/solo';
import { buildMixerViewModel, formatDb } from './mixerViewModel';
import { formatVolumeDb } from './SourceVolumeControl';

const own = { system: 'studio', remoteProduction: null } as const;

test('strips have their order and titles, and only inputs that the operator added can be removed', () => {
  const channel = (type: string) => ({ gain: 75, muted: false, type, removable: true });
  const { inputs } = buildMixerViewModel({
    ...own,
    relays: [],
    channels: {
      Master: channel('master'),
      'Loopback (3/4)': channel('audio-interface'),
      'News - Google Chrome Audio': channel('guest'),
      'guest:ada': { ...channel('guest'), label: 'Ada' },
      'guest:bo': { ...channel('guest'), label: 'Bo', sends: ['guest:ada'] },
      'System Audio': channel('screen-audio'),
      Mic: channel('microphone'),
    },
  });
  expect(inputs.map((strip) => [strip.title, strip.canRemove, strip.listen, strip.outputLabel])).toEqual([
    ['Mic', false, false, 'Master +2'],
    ['Screen Share', false, false, 'Master +2'],
    ['Ada', false, true, 'Master +1'],
    ['Bo', false, true, 'Ada only'],
    ['Loopback', true, false, 'Master +2'],
  ]);
  // A channel that the audience does not hear says so.
  expect(inputs.flatMap(({ title, offBecause }) => (offBecause ? [[title, offBecause]] : []))).toEqual([
    ['Bo', 'Off air'],
  ]);
});

test('the mixer says who hears a source now, and shows its own mute during a solo', () => {
  const film = { gain: 75, muted: false, type: 'media-audio' };
  const channels = settleSolo({
    Film: film,
    Screen: { ...film, type: 'system-audio' },
    Mic: { ...film, soloed: true },
  });
  const relays = [{ id: 'ada', contributionId: 'ada', sourceType: 'mobile-device', admissionStatus: 'approved' }];
  const heard = {
    Film: { sends: [], isHeldBack: true, isInPreview: true },
    Screen: { sends: ['master'], isHeldBack: false, isInPreview: false },
  };
  const stripsOf = (now: typeof channels) =>
    buildMixerViewModel({ ...own, channels: now, relays: relays as RelayRecord[] }, heard).inputs;
  const facts = stripsOf(channelsWithoutSolo(channels)).map((strip) => [
    strip.title,
    strip.offBecause,
    strip.isKeptFromGuests,
    strip.canSolo,
  ]);
  // The Mic has no source here.
  expect(facts).toEqual([
    ['Mic', undefined, false, false],
    ['Film', 'Not on Vero', false, false],
    ['Screen', undefined, true, true],
  ]);
  expect(stripsOf(channels).map(({ muted, ownMute }) => [muted, ownMute])).toEqual([
    [false, false],
    [true, false],
    [true, false],
  ]);
});

test('the mixer lists nobody of a webinar that another Studio holds', () => {
  const guest = (name: string) => ({ gain: 75, muted: false, type: 'guest', sourceId: name, label: name });
  const relays = [
    { id: 'ada', contributionId: 'ada', audioChannelName: 'guest:ada', sourceType: 'mobile-device' },
    {
      id: 'bo',
      contributionId: 'bo',
      audioChannelName: 'guest:bo',
      sourceType: 'mobile-device',
      webinarRole: 'speaker',
    },
  ] as RelayRecord[];
  const { inputs, buses } = buildMixerViewModel({
    system: 'studio',
    remoteProduction: { id: 'p', webinar: { enabled: true, state: 'open' } } as ProductionRecord,
    channels: { 'guest:ada': guest('Ada'), 'guest:bo': guest('Bo') },
    relays,
  });
  expect([inputs.map(({ title }) => title), buses.map(({ label }) => label)]).toEqual([['Ada'], ['Master', 'Ada']]);
});

test.each([
  [0, '−∞ dB', '-∞'],
  [50, '−20.0 dB', '-20 dB'],
  [70, '−4.0 dB', '-4.0 dB'],
  [74.97, '0.0 dB', '0 dB'],
  [100, '+6.0 dB', '+6.0 dB'],
])('a fader at %d reads %s on a strip and %s in a row', (fader, onStrip, inRow) => {
  expect([formatDb(fader, true), formatVolumeDb(fader)]).toEqual([onStrip, inRow]);
});
