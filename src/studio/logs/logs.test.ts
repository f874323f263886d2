/*
 * Checks the search in the log, the choice among earlier sessions and the names of sessions. Small
 * objects stand in for the host, so each test decides when and how it answers.
 */
import { expect, test } from 'vitest';
import type { SavedSessionLog } from '../../../bridge/app/logs';
import { filterLines, type LogCategory } from './filterLines';
import { createSavedLogs } from './savedLogs';
import { logSessionTitle } from './sessionTitle';

const LINES = [
  '[audio:routing] the mix has an error',
  '[webrtc] jitter of 30 ms on the network',
  '[live] destination is ready',
].map((text, number) => ({ number, text }));

test.each<[string, LogCategory, number[]]>([
  ['', 'All', [0, 1, 2]],
  [' ERROR ', 'All', [0]],
  ['warn', 'All', [1]],
  ['', 'Warnings', [1]],
  ['', 'Devices', [0]],
  ['', 'Network', [1]],
  ['ready', 'Stream', [2]],
  ['ready', 'Devices', []],
])('a search for "%s" in %s finds the lines %j', (search, category, found) => {
  expect(filterLines(LINES, search, category).map(({ number }) => number)).toEqual(found);
});

test('of two sessions chosen quickly the second one is shown, whichever answers last', async () => {
  // Keeps the resolver of each read, so that the loop below can answer in reverse order.
  const answers = new Map<string, (answer: SavedSessionLog) => void>();
  const read = (name: string) => new Promise<SavedSessionLog>((resolve) => answers.set(name, resolve));
  const logs = createSavedLogs({ read } as never, () => []);
  const chosen = [logs.select('first'), logs.select('second')];
  for (const name of ['second', 'first']) answers.get(name)?.({ ok: true, name, truncated: false, lines: [name] });
  await Promise.all(chosen);
  expect(logs.store.getState()).toMatchObject({ selected: 'second', lines: [{ text: 'second' }], loading: false });
});

test('an unreadable log says why, and the current log can be shown again', async () => {
  // The empty message must give way to the general sentence.
  const logs = createSavedLogs({ read: async () => ({ ok: false, message: '' }) } as never, () => []);
  await logs.select('broken');
  expect(logs.store.getState()).toMatchObject({ loading: false, status: 'That log could not be read.' });
  await logs.select('');
  expect(logs.store.getState()).toMatchObject({ selected: '', status: '' });
  // Without a host, `refresh` must end with a status and not throw.
  const alone = createSavedLogs(undefined, () => []);
  await alone.refresh();
  expect(alone.store.getState().status).toBe('The log folder could not be read.');
});

// 1536 bytes are 1.5 KB and are shown as 2 KB. A start time of 0 counts as unknown, so the file
// name becomes the title.
test.each([
  [
    { size: 1536, current: true },
    { title: '2026-03-02 09:05', subtitle: '2 KB · this launch' },
  ],
  [{ size: 0 }, { title: '2026-03-02 09:05', subtitle: 'empty' }],
  [
    { size: 3.25 * 1024 * 1024, startedAtMs: 0 },
    { title: 'a.log', subtitle: '3.3 MB' },
  ],
])('a session of %j is called %j', (more, called) => {
  // Built from local parts, as the title is, so the result does not depend on the time zone.
  const startedAtMs = new Date(2026, 2, 2, 9, 5).getTime();
  expect(logSessionTitle({ name: 'a.log', startedAtMs, current: false, ...more })).toEqual(called);
});
