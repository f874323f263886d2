import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createOutputMonitoringController, type MonitorElement, type MonitoringSnapshot } from './outputMonitoring';

const stream = {} as MediaStream;

/** An element whose output A takes longer to open than any other. */
const monitorWith = (faults: Partial<MonitorElement> = {}) => {
  const heardOn: string[] = [];
  let sink = 'none';
  let snapshot: MonitoringSnapshot | undefined;
  const element: MonitorElement = {
    srcObject: null,
    pause: () => {},
    play: async () => void heardOn.push(sink),
    setSinkId: async (id) => {
      await sleep(id === 'A' ? 20 : 0);
      sink = id;
    },
    ...faults,
  };
  const controller = createOutputMonitoringController(element, (next) => {
    snapshot = next;
  });
  return { ...controller, element, heardOn, sink: () => sink, snapshot: () => snapshot };
};

test('output A, then B while A is still opening: only B is heard', async () => {
  const monitor = monitorWith();
  const first = monitor.selectSink('A', stream);
  await sleep(1);
  await Promise.all([first, monitor.selectSink('B', stream)]);
  expect([monitor.heardOn, monitor.sink()]).toEqual([['B'], 'B']);
  expect(monitor.snapshot()).toMatchObject({ phase: 'active', activeSinkId: 'B' });
});

test('switched off while its output is opening, it stays silent', async () => {
  const monitor = monitorWith();
  const start = monitor.selectSink('A', stream);
  await sleep(1);
  monitor.disable();
  await start;
  expect([monitor.heardOn, monitor.element.srcObject, monitor.snapshot()?.phase]).toEqual([[], null, 'off']);
});

const refuse = () => Promise.reject(new Error('No.'));

test.each<[Partial<MonitorElement>, string, Partial<MonitoringSnapshot>]>([
  [{ setSinkId: refuse }, 'B', { phase: 'error', message: 'Unable to select audio output "B": No.' }],
  [{ play: refuse }, 'B', { phase: 'error', errorCode: 'play-failed', requestedSinkId: 'B' }],
  [{ setSinkId: undefined }, 'B', { phase: 'unsupported' }],
  [{ setSinkId: undefined }, 'default', { phase: 'active' }],
])('what the browser cannot do is a state, not an exception (%#)', async (faults, sink, expected) => {
  const monitor = monitorWith(faults);
  await monitor.selectSink(sink, stream);
  expect(monitor.snapshot()).toMatchObject(expected);
});
