/*
 * Drives the speed monitor with an invented clock, and the watcher with a fake host whose state
 * listener is captured, so no FFmpeg runs. Both tests push events by hand and compare what was
 * logged, shown or reported.
 */
import { expect, test, vi } from 'vitest';
import type { FfmpegMetrics, StreamStateEvent } from '../../../../bridge/broadcast/ffmpegStream';
import { createSpeedMonitor } from './speedMonitor';
import { watchFfmpeg } from './watchFfmpeg';

/**
 * 1804.5 becomes 00:30:4.50. The hour is fixed, so a run has to stay under 3600 s; this one ends
 * near 2040.
 */
const asTime = (seconds: number) => `00:${Math.floor(seconds / 60)}:${(seconds % 60).toFixed(2)}`;

test('a lasting change of speed is logged, even late in a long show', () => {
  const judge = createSpeedMonitor();
  const heard: string[] = [];
  let sent = 0;
  const run = (seconds: number, speed: number) => {
    for (let step = 0; step < seconds * 2; step += 1) {
      now += 500;
      sent += speed / 2;
      const event = judge({ now, time: asTime(sent), isConnectionSlow: false });
      if (event) heard.push(event.replace(/:.*/, ''));
    }
  };
  let now = 0;
  run(1800, 1);
  // Eight slow seconds pull the ten-second average down to 0.92, but it is back above the limits
  // before 20 s have passed.
  run(8, 0.9);
  run(60, 1);
  expect(heard).toEqual([]);
  // This lies between 0.975 and 0.993, so it gives the warning and not yet the critical line.
  run(60, 0.985);
  run(60, 0.9);
  run(60, 1);
  expect(heard).toEqual(['debt-warning', 'debt-critical', 'debt-recovered']);
});

test('a lost stream is shown in a notice, and one that never began is only logged', () => {
  let tell = (_state: StreamStateEvent) => {};
  const running: boolean[] = [];
  const addLog = vi.fn();
  const showNoticeModal = vi.fn();
  const host = {
    onState: (listener: typeof tell) => {
      tell = listener;
      return () => {};
    },
    onMetrics: (_listener: (metrics: FfmpegMetrics) => void) => () => {},
  };
  watchFfmpeg({
    host,
    addLog,
    notices: { showNoticeModal },
    onRunning: (is) => running.push(is),
  });
  tell({ phase: 'starting', running: false });
  tell({ phase: 'failed', running: false, error: 'Connection refused' });
  expect(addLog).toHaveBeenCalledWith('[stream] Connection refused');
  expect(showNoticeModal).not.toHaveBeenCalled();
  tell({ phase: 'streaming', running: true });
  tell({ phase: 'failed', running: false, error: 'Broken pipe' });
  expect(showNoticeModal).toHaveBeenCalledWith(
    expect.objectContaining({ text: expect.stringContaining('Broken pipe') }),
  );
  // The first true comes from the starting phase, although its event says running: false.
  expect(running).toEqual([true, false, true, false]);
});
