/*
 * Runs the output controller against fake audio elements and checks what is heard as well as what
 * is reported. `monitorWith` keeps each element that the controller creates, along with the latest
 * snapshot, so a test can see whether a replaced element still plays. The delays matter: output A
 * opens in 20 ms, which leaves time to choose another output or switch off while it is pending.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { createOutputMonitoringController, type MonitorElement, type MonitoringSnapshot } from './outputMonitoring';

const stream = {} as MediaStream;

/** A browser in which output A takes longer to open than any other. */
const monitorWith = (faults: Partial<MonitorElement> = {}) => {
  const elements: (MonitorElement & { sink: string; isPlaying: boolean })[] = [];
  const createElement = (): MonitorElement => {
    // The faults are spread last and replace the working methods. `setSinkId: undefined` thus
    // really takes the method away, as in a browser that lacks it.
    const element = {
      sink: '',
      isPlaying: false,
      onerror: null,
      srcObject: null,
      pause: () => {
        element.isPlaying = false;
      },
      play: async () => {
        element.isPlaying = true;
      },
      setSinkId: async (id: string) => {
        await sleep(id === 'A' ? 20 : 0);
        element.sink = id;
      },
      ...faults,
    };
    elements.push(element);
    return element;
  };
  let snapshot: MonitoringSnapshot | undefined;
  const controller = createOutputMonitoringController(createElement, (next) => {
    snapshot = next;
  });
  return {
    ...controller,
    // Looks at replaced elements too: if A started late beside B, this would return both.
    heardOn: () => elements.filter(({ isPlaying }) => isPlaying).map(({ sink }) => sink),
    breakDown: () => elements.at(-1)?.onerror?.('stopped'),
    snapshot: () => snapshot,
  };
};

test('output A, then B while A is still opening: only B is heard', async () => {
  const monitor = monitorWith();
  const first = monitor.selectSink('A', stream);
  await sleep(1);
  // Waits for the first call as well. It resumes about 20 ms in, after B is already playing, and
  // that is when it could wrongly start A.
  await Promise.all([first, monitor.selectSink('B', stream)]);
  expect(monitor.heardOn()).toEqual(['B']);
  expect(monitor.snapshot()).toMatchObject({ phase: 'active', activeSinkId: 'B' });
});

test('switched off while its output is opening, it stays silent', async () => {
  const monitor = monitorWith();
  const start = monitor.selectSink('A', stream);
  await sleep(1);
  monitor.disable();
  // The pending call must run to its end, or the silence would prove nothing.
  await start;
  expect([monitor.heardOn(), monitor.snapshot()?.phase]).toEqual([[], 'off']);
});

test('an output that stops is reported as failed, and works again when it is chosen again', async () => {
  const monitor = monitorWith();
  await monitor.selectSink('B', stream);
  // The handler runs outside any pending `selectSink`, as when a device fails during playback.
  monitor.breakDown();
  expect([monitor.heardOn(), monitor.snapshot()?.phase]).toEqual([[], 'error']);
  await monitor.selectSink('B', stream);
  expect([monitor.heardOn(), monitor.snapshot()?.phase]).toEqual([['B'], 'active']);
});

const refuse = () => Promise.reject(new Error('No.'));

test.each<[Partial<MonitorElement>, string, Partial<MonitoringSnapshot>]>([
  [{ setSinkId: refuse }, 'B', { phase: 'error', message: 'Unable to select audio output "B": No.' }],
  [{ play: refuse }, 'B', { phase: 'error', errorCode: 'play-failed', requestedSinkId: 'B' }],
  [{ setSinkId: undefined }, 'B', { phase: 'unsupported' }],
  [{ setSinkId: undefined }, 'default', { phase: 'active' }],
])('what the browser cannot do is a state, not an exception (%#)', async (faults, sink, expected) => {
  const monitor = monitorWith(faults);
  // A rejected promise would fail the test here, before the snapshot is compared. The last row
  // passes without `setSinkId` because "default" needs no selection.
  await monitor.selectSink(sink, stream);
  expect(monitor.snapshot()).toMatchObject(expected);
});
