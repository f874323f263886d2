/*
 * Checks the group store together with the pure functions that read its state. Each store test
 * works on a fresh in-memory storage, drives the store through its methods, and then compares
 * either the raw result of getState or what listGuestGroups and resolveGuestGroup make of it. The
 * last test needs no store: it feeds a damaged record straight to normalizeGuestGroups.
 */
import { expect, test } from 'vitest';
import { createGuestGroupStore } from './guestGroupStore';
import { listGuestGroups, normalizeGuestGroups, resolveGuestGroup } from './guestGroups';

/**
 * A missing key gives null, as in a real Storage. Map.set must be bound, since it fails when
 * called without its map. Other Storage methods do not exist here, so calling one would throw.
 */
const createStorage = () => {
  const kept = new Map<string, string>();
  return { getItem: (key: string) => kept.get(key) ?? null, setItem: kept.set.bind(kept) } as unknown as Storage;
};

test.each([
  { choice: 'nothing', group: 'stage' },
  { choice: 'Backstage', group: 'backstage' },
])(
  'whoever is back on another bus, with $choice chosen for them since, is in the group: $group',
  ({ choice, group }) => {
    const groups = createGuestGroupStore(createStorage());
    groups.move('guest:before', 'stage');
    groups.setSeen(['guest:before']);
    groups.keepLinkGroup('guest:now', []);
    if (choice === 'Backstage') groups.move('guest:now', 'backstage');
    groups.handOn('guest:before', 'guest:now');
    const { assigned, seen } = groups.getState();
    // Being seen is handed on only together with the stage. A guest for whom Backstage was chosen
    // must not inherit it, because being seen would put them on stage again.
    expect([assigned['guest:now'], seen.includes('guest:now')]).toEqual([group, group === 'stage']);
  },
);

test('whoever changes to a phone and back stays in the group to which the operator has moved them', () => {
  const groups = createGuestGroupStore(createStorage());
  groups.move('guest:laptop', 'stage');
  groups.handOn('guest:laptop', 'guest:phone');
  groups.handOn('guest:phone', 'guest:laptop');
  expect(groups.getState().assigned).toEqual({ 'guest:laptop': 'stage' });
});

test('each group has its own name and color, until all colors are used, and is still there after a restart', () => {
  const storage = createStorage();
  const groups = createGuestGroupStore(storage);
  expect(groups.createGroup('  ON   STAGE ')).toBe('stage');
  expect(groups.createGroup('Band', 'green')).toBeNull();
  expect(groups.createGroup(' ')).toBeNull();
  // Green and amber belong to the built-in groups, so six of the eight colors are free: A to F
  // take them, and G, at index 6, is refused. The two refused calls above must not have used up a
  // color.
  expect(['A', 'B', 'C', 'D', 'E', 'F', 'G'].map((name) => groups.createGroup(name) !== null).indexOf(false)).toBe(6);
  expect(groups.setGroupColor('stage', 'blue')).toBe(false);
  groups.renameGroup('backstage', 'Greenroom east');
  groups.setTalkback('stage');

  const restarted = createGuestGroupStore(storage);
  expect(listGuestGroups(restarted.getState())).toEqual(listGuestGroups(groups.getState()));
  expect(listGuestGroups(restarted.getState())[1]).toMatchObject({ label: 'Greenroom east', short: 'GREENR' });
  expect(restarted.getTalkback()).toBeNull();
});

test('a deleted group leaves nothing behind, and its guests go to the group of their link', () => {
  const groups = createGuestGroupStore(createStorage());
  groups.setLinkDefault('invitation', 'stage');
  // Taken after the link default is set, so that default has to survive the deletion. An empty map
  // left under "stage" would already make the comparison fail.
  const before = groups.getState();
  const band = groups.createGroup('Band') ?? '';
  groups.move('guest:ada', band);
  groups.setOnAir(band, true);
  groups.setHearsVoices(band, 'stage', false);
  groups.setHearsVoices('stage', band, false);
  groups.setException('Mic', `group:${band}`, false);
  groups.setTalkback(band);
  expect(resolveGuestGroup(groups.getState(), 'guest:ada', ['invitation'])).toBe(band);

  groups.deleteGroup(band);
  expect(groups.getState()).toEqual(before);
  expect(groups.getTalkback()).toBeNull();
  expect(resolveGuestGroup(groups.getState(), 'guest:ada', [undefined, 'invitation'])).toBe('stage');
});

test('the valid parts of a damaged record are kept', () => {
  const many = Object.fromEntries([...'abcdefg'].map((id) => [`g-${id}`, { label: id, color: 'green' }]));
  const state = normalizeGuestGroups({
    custom: { 'g-Upper': { label: 'x' }, 'g-blank': { label: ' ' }, ...many },
    assigned: { 'guest:ada': 'g-a', 'guest:bo': 'g-g', 'guest:cy': 'constructor' },
    onAir: { stage: 'yes', backstage: true },
    exceptions: { Mic: { master: 1 } },
  });
  // Stage and backstage count towards the limit of eight, so g-a to g-f fit and g-g is dropped.
  // All ask for green, which is taken; g-a gets blue, the first free color, and g-f ends with
  // lime.
  expect(Object.keys(state.custom)).toEqual(Object.keys(many).slice(0, 6));
  expect(new Set(listGuestGroups(state).map(({ colorKey }) => colorKey)).size).toBe(8);
  expect([state.assigned, state.onAir, state.exceptions]).toEqual([{ 'guest:ada': 'g-a' }, { backstage: true }, {}]);
});
