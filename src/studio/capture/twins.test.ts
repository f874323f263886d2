/*
 * Replays how two cameras of the same model are plugged in and pulled out, and checks which of
 * them two stored scenes show in the end. `play` turns a short text of events into a list of
 * attached cameras, and passes each change on to the studio once that has started. Every row of
 * the table runs twice, with and without known ports, because the expected result can differ. The
 * clock is fake, so the pauses between events cost no real time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { emptyComposition, restoreCameraSources } from '../composition';
import { createDefaultStudioState } from '../studioState';
import { captureWith, type TestCamera } from './capture.fixture';

beforeEach(() => {
  vi.useFakeTimers();
  // Yesterday both were attached at once.
  const stored = new Map([['varnelo:twin-devices:v1', '["HD Cam"]']]);
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** `X` is of another model. */
const PORTS: Record<string, string> = { A: '1-1:1.0', B: '1-2:1.0', X: '1-3:1.0' };
/**
 * Scene A remembers `video0` and scene B `video1`, both under the same label. The port is the only
 * stored detail that stays with a socket when the numbers are dealt out anew.
 */
const scenesOfYesterday = (hasPorts: boolean) =>
  ['A', 'B'].map((name, index) => ({
    id: name,
    name,
    composition: {
      ...emptyComposition(createDefaultStudioState(null)),
      cameraSources: restoreCameraSources([
        {
          id: name,
          deviceId: `video${index}`,
          deviceLabel: 'HD Cam',
          ...(hasPorts && { devicePort: PORTS[name] }),
        },
      ]),
    },
    createdAt: 0,
    updatedAt: 0,
  }));

/**
 * `A` plugs camera A into yesterday's port, `A5` into port 5, `-A` pulls it out, and `|` starts the Studio. Like Linux,
 * it gives each camera the lowest free number. Returns which cameras the scenes of A and B show.
 */
const play = async (events: string, hasPorts: boolean, pauseMs: number): Promise<string> => {
  const attached: (TestCamera & { name: string })[] = [];
  let studio: ReturnType<typeof captureWith> | undefined;
  for (const event of events.split(' ')) {
    const [, isPulled, name = '', port] = /^(-?)([A-Z|])(\d*)$/.exec(event) ?? [];
    if (name === '|') {
      const scenes = scenesOfYesterday(hasPorts);
      // The studio gets a copy of the list. Later changes to `attached` therefore reach it only
      // through `plug` and `pull`.
      studio = captureWith([...attached], { ...scenes[0]?.composition, scenes, activeScene: 'A' });
    } else if (isPulled) {
      const [pulled] = attached.splice(
        attached.findIndex((camera) => camera.name === name),
        1,
      );
      studio?.pull(pulled?.deviceId ?? '');
    } else {
      const numbers = attached.map(({ deviceId }) => deviceId);
      // In `| B A`, B comes first and gets `video0`, then A gets `video1`. Scene A has stored
      // `video0`, so without ports it shows B.
      const deviceId = ['video0', 'video1', 'video2'].find((number) => !numbers.includes(number)) ?? '';
      const label = name === 'X' ? 'Other' : 'HD Cam';
      const camera = { name, deviceId, label, ...(hasPorts && { port: port ? `1-${port}:1.0` : PORTS[name] }) };
      attached.push(camera);
      studio?.plug(camera);
    }
    await vi.advanceTimersByTimeAsync(pauseMs);
  }
  await vi.advanceTimersByTimeAsync(20_000);
  // Each camera source has the same id as its scene, so the scene id is enough to ask for its
  // device. A scene without an attached camera gives `-`.
  const shown = ['A', 'B'].map((id) => attached.find(({ deviceId }) => deviceId === studio?.fedWith(id))?.name ?? '-');
  studio?.dispose();
  return shown.join(' ');
};

test.each([
  ['both are there at the start', 'A B |', 'A B', 'A B'],
  ['they have exchanged their numbers', 'B A |', 'B A', 'A B'],
  ['another camera has come before them', 'X A B |', '- A', 'A B'],
  ['one by one', '| A B', 'A B', 'A B'],
  ['one by one, the second first', '| B A', 'B A', 'A B'],
  ['only the first', 'A |', 'A -', 'A -'],
  ['only the second', 'B |', 'B -', '- B'],
  ['the hub is in another port of the computer', 'A5 B6 |', 'A B', 'A B'],
  ['the same, one by one', '| A5 B6', 'A B', 'A B'],
  ['the hub drops out on air', 'A B | -A -B B A', 'B A', 'A B'],
  ['one is pulled out on air', 'A B | -A', '- B', '- B'],
  ['it comes back in another port', 'A B | -A A7', 'A B', 'A B'],
  ['only B was there for an evening, and gets another port', '| B -B B5', 'B -', '- B'],
])('two equal cameras: %s (%s)', async (_what, events, pageAlone, withPorts) => {
  const results = await Promise.all([play(events, false, 1000), play(events, true, 1000)]);
  expect(results).toEqual([pageAlone, withPorts]);
});

test('two equal cameras keep their scenes when their hub drops out for less than a scan takes', async () => {
  // Only 60 ms lie between the first pull and the last plug, and the numbers are exchanged
  // meanwhile: B returns as `video0`, A as `video1`. The scenes must follow the ports.
  expect(await play('A B | -A -B B A', true, 20)).toBe('A B');
});
