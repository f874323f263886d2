/*
 * Turns a list of measured processes into the two forms in which load is reported: a structured
 * sample and a single line of text. The line is built from the sample, so the two cannot disagree
 * about a figure. Nothing is kept between calls, so the figures cover whatever interval the caller
 * measured.
 */
import type { LoadSample } from '../../bridge/app/perf';
import type { ProcessKind, ProcessLoad } from '../../shell/index';

/**
 * Zero would read as a process that runs but is idle, so a missing figure is negative.
 */
const NOT_MEASURED = -1;

const sumOf = (values: number[]): number => values.reduce((sum, value) => sum + value, 0);

/** Several processes may have this kind, for example when a recording is being finished during a stream. */
const idsOf = (processes: readonly ProcessLoad[], kind: ProcessKind): string =>
  processes
    .filter((process) => process.kind === kind)
    .map(({ id }) => id)
    .join();

const byKind = (processes: readonly ProcessLoad[], kind: ProcessKind) => {
  const own = processes.filter((process) => process.kind === kind);
  // Only a missing ffmpeg gets -1. The other kinds fall through, and their empty sums give 0.
  if (own.length === 0 && kind === 'ffmpeg') return { cpuPercent: NOT_MEASURED, rssMb: NOT_MEASURED, count: 0 };
  return {
    cpuPercent: sumOf(own.map(({ cpuPercent }) => cpuPercent)),
    rssMb: sumOf(own.map(({ memoryMb }) => memoryMb)),
    count: own.length,
  };
};

export const sampleOf = (processes: readonly ProcessLoad[]): LoadSample => {
  const kinds = {
    browser: byKind(processes, 'browser'),
    renderer: byKind(processes, 'renderer'),
    gpu: byKind(processes, 'gpu'),
    utility: byKind(processes, 'utility'),
    ffmpeg: byKind(processes, 'ffmpeg'),
  };
  // The totals run over the whole list and not over the groups, so the -1 of a missing ffmpeg
  // never lowers them.
  return {
    processes: kinds,
    totalCpuPercent: sumOf(processes.map(({ cpuPercent }) => cpuPercent)),
    totalRssMb: sumOf(processes.map(({ memoryMb }) => memoryMb)),
    gpuMemoryMb: kinds.gpu.rssMb,
  };
};

/** Compares the Studio with the whole computer. Other programs cause the difference. */
export const loadLine = (processes: readonly ProcessLoad[], systemCpuPercent: number | undefined, cores: number) => {
  const { processes: kinds, totalCpuPercent, totalRssMb } = sampleOf(processes);
  const total = totalCpuPercent.toFixed(1);
  // ffmpeg is taken out of the sorted kinds because it is reported last, and even when it does not
  // run.
  const { ffmpeg, ...shown } = kinds;
  const parts = Object.entries(shown)
    .filter(([, { count }]) => count > 0)
    .sort(([, one], [, other]) => other.cpuPercent - one.cpuPercent)
    .map(([kind, { cpuPercent, rssMb, count }]) => {
      const procs = count > 1 ? ` (${count} procs)` : '';
      return `${kind}Cpu=${cpuPercent.toFixed(1)}% ${kind}MemMB=${Math.round(rssMb)}${procs}`;
    });
  // Several ids are joined by commas: processes 12 and 15 give `ffmpegPid=12,15`, while their
  // processor and memory figures are sums.
  const stream =
    ffmpeg.count > 0
      ? `ffmpegPid=${idsOf(processes, 'ffmpeg')} ffmpegRunning=true ffmpegCpu=${ffmpeg.cpuPercent.toFixed(1)}% ffmpegMemMB=${Math.round(ffmpeg.rssMb)}`
      : 'ffmpegRunning=false';
  return [
    `[perf:proc] totalCpu=${total}% studioProcessTreeCpuPercent=${total} totalMemMB=${Math.round(totalRssMb)}`,
    ...parts,
    stream,
    `systemCpuPercent=${systemCpuPercent?.toFixed(1) ?? NOT_MEASURED} systemCores=${cores}`,
  ].join(' ');
};
