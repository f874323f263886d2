/*
 * Sends usage reports to a running test service and then reads the usage data from its folder. The
 * first test shows which reports replace each other and which add up; the second shows that a
 * refused report leaves nothing behind.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openData } from '../service';
import { startTestService, type TestService } from '../testing/service.fixture';
import { openUsage } from './usage';

let service: TestService;
let token: string;
beforeEach(async () => {
  service = await startTestService();
  token = String((await service.steer('accounts')).body.accessToken);
});
afterEach(() => service.end());

const tell = async (list: string, body: object) =>
  (await service.user('POST', `analytics/${list}`, body, token)).status;
/**
 * Opens the service's data folder separately, because the usage routes only take reports and never
 * give them back.
 */
const kept = () => openUsage(openData(service.dataFolder).dataFile).read();
const event = { at: '2026-01-01T00:00:00.000Z', sessionId: 'one' };

test('a session and a stream each have one record, and events add up', async () => {
  // Both phases carry the same sessionId, so the second report takes the place of the first.
  for (const phase of ['start', 'close']) await tell('sessions', { sessionId: 'one', phase });
  await tell('sessions', { sessionId: 'two', phase: 'start' });
  for (const endReason of ['app_closed', 'USER_STOPPED']) await tell('broadcasts', { streamId: 'one', endReason });
  for (const name of ['source.added', 'program.take']) await tell('events', { events: [{ ...event, name }] });
  expect(kept()).toMatchObject({
    sessions: [
      { sessionId: 'one', phase: 'close' },
      { sessionId: 'two', phase: 'start' },
    ],
    broadcasts: [{ streamId: 'one', endReason: 'USER_STOPPED' }],
    events: [{ name: 'source.added' }, { name: 'program.take' }],
  });
});

// Each row breaks one rule: a missing id, an extra field, an address deep inside, an unknown event
// name, and an extra field in an event.
test.each([
  ['sessions', { phase: 'start' }],
  ['sessions', { sessionId: 'one', email: 'a@b.c' }],
  ['broadcasts', { streamId: 'one', usage: { destinations: { platforms: ['rtmp://host/key'] } } }],
  ['events', { events: [{ ...event, name: 'source.renamed' }] }],
  ['events', { events: [{ ...event, name: 'source.added', text: 'typed' }] }],
])('%s with unexpected data are refused: %j', async (list, body) => {
  expect(await tell(list, body)).toBe(400);
  expect(kept()).toEqual({ sessions: [], events: [], broadcasts: [] });
});
