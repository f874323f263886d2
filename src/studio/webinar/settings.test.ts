/*
 * Checks that saved webinar settings come back repaired, that the agenda keeps to its limits and
 * times, and that a running segment survives a restart only into an open room. Each test builds
 * settings on a storage in memory. Opening a second instance on the same storage plays the part of
 * a restart, so what it shows must have gone through the saved text.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createStore, patch } from '../../store';
import type { StudioState } from '../runtime';
import { agendaNow, agendaOverrun, formatAgendaMinutes } from './agenda/agenda';
import { followRoom } from './agenda/followRoom';
import { createWebinarSettings } from './settings';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const MINUTE_MS = 60_000;
/**
 * Has to equal the key that the settings derive from 'ines'. Otherwise `getItem` returns null and
 * the saved values are never read.
 */
const KEY = 'varnelo:varbinar:v1:ines';
/**
 * `set` is bound because a Map method throws when it is called without its Map.
 */
const storageWith = (saved: object = {}) => {
  const kept = new Map([[KEY, JSON.stringify(saved)]]);
  return { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) };
};
const open = (storage = storageWith()) => createWebinarSettings(storage, 'ines');

// `toMatchObject` compares only the fields named here, but arrays must match in length. So the
// last row also proves that segments with an empty id or a blank title are dropped, while 500
// minutes become 240.
test.each([
  [{ layout: 'presentation' }, { layout: 'gallery', shareView: 'screen-under' }],
  [
    { layout: 'speaker', shareView: 'side-by-side' },
    { layout: 'speaker', shareView: 'screen-under' },
  ],
  [
    { screenFirst: false, stage: { camerasOnly: false } },
    { screenFirst: true, stage: { camerasOnly: true } },
  ],
  [{ camerasOnlyChosen: true, stage: { camerasOnly: false } }, { stage: { camerasOnly: false, showNames: true } }],
  [
    { stage: 'broken', agenda: 'broken', rightTab: 7 },
    { stage: { showNames: true }, agenda: [], rightTab: 'people' },
  ],
  [
    {
      agenda: [
        { id: 'a', title: ' Opening\n', minutes: 500 },
        { id: '', title: 'No id' },
        { id: 'b', title: ' ' },
      ],
    },
    { agenda: [{ id: 'a', title: 'Opening', minutes: 240 }] },
  ],
])('saved as %j, it comes back as %j', (saved, expected) => {
  expect(open(storageWith(saved)).store.getState()).toMatchObject(expected);
});

test('an agenda refuses more segments than it can hold, and says so', () => {
  const storage = storageWith();
  const { addSegment, store } = open(storage);
  // An empty text means success. The refused blank title takes no place, so 50 more still fit.
  expect(addSegment(' ', 5)).not.toBe('');
  for (let number = 1; number <= 50; number += 1) expect(addSegment(`Part ${number}`, 5)).toBe('');
  expect(addSegment('Part 51', 5)).toContain('at most 50');
  // The fake clock never advances here, so the agenda must be stored without waiting for a timer.
  expect(open(storage).store.getState().agenda).toEqual(store.getState().agenda);
});

test('a segment is over from the moment on at which its time is up', () => {
  const agenda = [
    { id: 'a', title: 'A', minutes: 5 },
    { id: 'b', title: 'B', minutes: 70 },
  ];
  // The segment starts at 1000, so `ms` is the time since its start. For B, 72 minutes minus its
  // 70 leave 2 over.
  const after = (id: string, ms: number) => agendaOverrun(agenda, id, 1000, 1000 + ms);
  expect(after('a', 5 * MINUTE_MS - 1)).toBeNull();
  expect(after('a', 5 * MINUTE_MS)).toMatchObject({ segment: { id: 'a' }, next: { id: 'b' }, overMs: 0 });
  expect(after('b', 72 * MINUTE_MS)).toMatchObject({ next: null, overMs: 2 * MINUTE_MS });
  expect(after('gone', MINUTE_MS * 999)).toBeNull();
  expect([0, 5, 75].map(formatAgendaMinutes)).toEqual(['00:00', '05:00', '1:15:00']);
});

test.each([
  { state: 'open', runs: true },
  { state: 'closed', runs: false },
] as const)('after a restart into a room that is $state a segment runs on: $runs', ({ state, runs }) => {
  const storage = storageWith();
  const before = open(storage);
  before.addSegment('Opening', 5);
  const id = before.store.getState().agenda[0]?.id ?? '';
  before.setCurrentSegment(id);
  const since = before.store.getState().agendaCurrentSince;
  expect(Math.abs((since ?? 0) - agendaNow())).toBeLessThan(1000);

  const next = open(storage);
  const store = createStore({ remoteProduction: null } as StudioState);
  followRoom(store, next);
  const running = () => next.store.getState().agendaCurrentId;
  // The segment waits until the room's state is known. A production without a webinar must not
  // discard it either, or the open case below would fail.
  expect(running()).toBeNull();
  patch(store, { remoteProduction: { id: 'p' } });
  const room = { enabled: true, state };
  patch(store, { remoteProduction: { id: 'p', webinar: room } });
  // Resuming keeps the original start, so time spent during the restart counts.
  expect([running(), next.store.getState().agendaCurrentSince]).toEqual(runs ? [id, since] : [null, null]);

  // The next day, it does not resume, even after another restart.
  if (!runs) {
    const another = open(storage);
    followRoom(
      createStore({ remoteProduction: { id: 'p', webinar: { ...room, state: 'open' } } } as StudioState),
      another,
    );
    expect(another.store.getState().agendaCurrentId).toBeNull();
  }
  // Closing ends the segment for good: reopening the same room does not bring it back.
  patch(store, { remoteProduction: { id: 'p', webinar: { ...room, state: 'closed' } } });
  patch(store, { remoteProduction: { id: 'p', webinar: { ...room, state: 'open' } } });
  expect(running()).toBeNull();
});
