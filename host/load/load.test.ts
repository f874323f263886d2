/*
 * Checks the load figures at three levels: text and sample from invented processes, the computer's
 * load from scripted counters, and the process meter on real processes. Only the last test depends
 * on the system it runs on, since it starts `sleep` and keeps its own process busy.
 */
import { spawn } from 'node:child_process';
import { expect, onTestFinished, test } from 'vitest';
import { createProcessLoad, type ProcessLoad } from '../../shell/index';
import { createComputerLoad } from './computerLoad';
import { loadLine, sampleOf } from './figures';

/**
 * The id is the same for each process, which is where `ffmpegPid=1` comes from.
 */
const load = (kind: ProcessLoad['kind'], cpuPercent: number, memoryMb: number): ProcessLoad => ({
  id: 1,
  kind,
  cpuPercent,
  memoryMb,
});

test('the line compares the Studio with the whole computer, busiest process first', () => {
  // The two renderers add up to 25% and 250.4 MB, which is rounded to 250.
  const processes = [load('browser', 1, 100), load('renderer', 20, 200), load('renderer', 5, 50.4), load('gpu', 2, 60)];
  expect(loadLine(processes, 97.5, 8)).toBe(
    '[perf:proc] totalCpu=28.0% studioProcessTreeCpuPercent=28.0 totalMemMB=410 ' +
      'rendererCpu=25.0% rendererMemMB=250 (2 procs) gpuCpu=2.0% gpuMemMB=60 browserCpu=1.0% browserMemMB=100 ' +
      'ffmpegRunning=false systemCpuPercent=97.5 systemCores=8',
  );
  expect(loadLine([load('ffmpeg', 3, 40)], undefined, 8)).toContain(
    'ffmpegPid=1 ffmpegRunning=true ffmpegCpu=3.0% ffmpegMemMB=40 systemCpuPercent=-1 systemCores=8',
  );
  expect(sampleOf(processes).processes.ffmpeg).toEqual({ cpuPercent: -1, rssMb: -1, count: 0 });
});

test('reset counters, for example after sleep mode, give no load', () => {
  const readings = [
    { idle: 100, all: 200 },
    { idle: 110, all: 300 },
    { idle: 5, all: 10 },
    { idle: 10, all: 20 },
  ];
  // Creating the meter uses up the first reading. Then 10 of 100 are idle, which gives 90. The
  // fall from 300 to 10 gives undefined but becomes the new base, so 5 idle of 10 give 50.
  const sample = createComputerLoad(() => readings.shift() ?? { idle: 0, all: 0 });
  expect([sample(), sample(), sample()]).toEqual([90, undefined, 50]);
});

test('busy processes are measured, including new ones', () => {
  const sample = createProcessLoad();
  sample();
  const later = spawn('sleep', ['60']);
  onTestFinished(() => void later.kill());
  const until = performance.now() + 200;
  // Spins instead of waiting on a timer, because an idle process could show a load of 0.
  while (performance.now() < until);
  const processes = sample();
  expect(processes.map(({ id }) => id)).toContain(later.pid);
  const own = processes.find(({ id }) => id === process.pid);
  expect(own?.cpuPercent).toBeGreaterThan(0);
  expect(own?.memoryMb).toBeGreaterThan(5);
});
