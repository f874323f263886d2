/*
 * Checks the view model that the mixer draws from: order, titles and outputs of the strips, the
 * reasons why a channel is off, and who is listed as a bus. The hearing comes from the fixture,
 * computed from the same channels and relays that the test sets up. The last table compares the
 * two ways in which a fader's decibels are written.
 */
import { expect, test } from 'vitest';
import type { ProductionRecord } from '../../../../bridge/guests/production';
import type { RelayRecord } from '../../remote';
import { normalizeGuestGroups } from '../guests/guestGroups';
import { hearingOf } from '../hearing.fixture';
import { buildMixerViewModel, formatDb } from './mixerViewModel';
import { formatVolumeDb } from './SourceVolumeControl';

test('strips have their order and titles, and only inputs that the operator added can be removed', () => {
  // Everything is marked removable, so a `false` in the results comes from the channel's type or
  // from its being the Mic.
  const channel = (type: string) => ({ gain: 75, muted: false, type, removable: true });
  const channels = {
    Master: channel('master'),
    'Loopback (3/4)': channel('audio-interface'),
    'News - Google Chrome Audio': channel('guest'),
    'guest:ada': { ...channel('guest'), label: 'Ada' },
    'guest:bo': { ...channel('guest'), label: 'Bo' },
    'System Audio': channel('screen-audio'),
    Mic: channel('microphone'),
  };
  // Ada and Bo share a group, but Bo is taken off the Master. That leaves him one listener, hence
  // "Ada only" and "Off air".
  const assigned = { 'guest:ada': 'stage', 'guest:bo': 'stage' };
  const groups = normalizeGuestGroups({ assigned, exceptions: { 'guest:bo': { master: false } } });
  const { inputs } = buildMixerViewModel({ relays: [], hearing: hearingOf({ channels, groups }) });
  // There are three buses: Master, Ada and Bo. The Mic reaches all three, "Master +2"; Ada does
  // not get her own voice back, so hers says "Master +1". The browser tab has no strip at all.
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
  const channels = { Film: film, Screen: { ...film, type: 'system-audio' }, Mic: film, Master: film };
  const relays = [{ id: 'ada', contributionId: 'ada', sourceType: 'mobile-device', admissionStatus: 'approved' }];
  // The film is held back, so its strip falls back to the sends it is meant to have, and the
  // preview gives the reason. The screen goes to the Master alone although Ada should get it, too,
  // which marks it as kept from guests.
  const heard = {
    Film: { sends: [], isHeldBack: true, isInPreview: true },
    Screen: { sends: ['master'], isHeldBack: false, isInPreview: false },
  };
  const stripsOf = (solo?: string) => {
    // A solo is stored on the Master channel, as the name of the soloed one.
    const given = { channels: { ...channels, Master: { ...film, solo } }, relays: relays as RelayRecord[] };
    return buildMixerViewModel({ ...given, hearing: hearingOf(given) }, heard).inputs;
  };
  const facts = stripsOf().map((strip) => [strip.title, strip.offBecause, strip.isKeptFromGuests, strip.canSolo]);
  // The Mic has no source here.
  expect(facts).toEqual([
    ['Mic', undefined, false, false],
    ['Film', 'Not on Vero', false, false],
    ['Screen', undefined, true, true],
  ]);
  // `muted` stays false for the silenced strips, and "Off air" takes precedence over the film's
  // "Not on Vero".
  expect(stripsOf('Mic').map(({ muted, silencedBy, offBecause }) => [muted, silencedBy, offBecause])).toEqual([
    [false, undefined, undefined],
    [false, 'Mic', 'Off air'],
    [false, 'Mic', 'Off air'],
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
  // With this webinar open elsewhere, Bo, who has a role in it, gets neither a strip nor a bus.
  // Ada has no role and keeps both.
  const remoteProduction = { id: 'p', webinar: { enabled: true, state: 'open' } } as ProductionRecord;
  const channels = { 'guest:ada': guest('Ada'), 'guest:bo': guest('Bo') };
  const hearing = hearingOf({ channels, relays, remoteProduction });
  const { inputs, buses } = buildMixerViewModel({ relays, hearing });
  expect([inputs.map(({ title }) => title), buses.map(({ label }) => label)]).toEqual([['Ada'], ['Master', 'Ada']]);
});

// A strip uses the true minus sign and one decimal throughout; a row uses a hyphen and drops the
// decimal from 10 dB up. 74.97 is slightly below zero and must show no sign in either.
test.each([
  [0, '−∞ dB', '-∞'],
  [50, '−20.0 dB', '-20 dB'],
  [70, '−4.0 dB', '-4.0 dB'],
  [74.97, '0.0 dB', '0 dB'],
  [100, '+6.0 dB', '+6.0 dB'],
])('a fader at %d reads %s on a strip and %s in a row', (fader, onStrip, inRow) => {
  expect([formatDb(fader, true), formatVolumeDb(fader)]).toEqual([onStrip, inRow]);
});
