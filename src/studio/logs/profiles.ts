/*
 * Adds functions to the page with which a developer records processor load, memory and picture
 * rates for a while. An interval takes samples, writes them through the host and keeps their
 * totals for a summary at the end. One variable holds the current profile, and starting another
 * stops it first. The returned function stops the recording and takes the tools off the page.
 */
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { messageOf } from '../../../bridge/reading';

const SAMPLED_EVERY_MS = 2000;
/**
 * Over a very short time a rate says little: within 0.01 s, a single picture more would add 100
 * per second.
 */
const LEAST_SECONDS = 0.5;

type Given = {
  perf: VarNeloBridge['perf'];
  page: Window;
  /** The number of pictures that each source has given so far. */
  pictures: () => ReadonlyMap<string, number>;
  addLog: (line: string) => void;
};
type Running = {
  name: string;
  timer: ReturnType<typeof setInterval>;
  pictureRates: () => string;
  sampledAt: number;
  cpuPercent: number[];
  memoryMb: number[];
};

/**
 * Only browsers based on Chromium have `performance.memory`. Elsewhere this gives 0.
 */
const heapMb = (): number => {
  const { memory } = performance as Performance & { memory?: { usedJSHeapSize: number } };
  return Math.round((memory?.usedJSHeapSize ?? 0) / 2 ** 20);
};

/** The slowest source counts: it is slow for the audience, too. */
const createPictureRates = (pictures: Given['pictures']) => {
  // Each call measures the time since the one before: 120 pictures, then 170 after two seconds,
  // make 25.0. `pictures` must return a new map each time, since a map that is changed in place
  // would always give a difference of 0.
  let before = { at: performance.now(), pictures: pictures() };
  return (): string => {
    const now = { at: performance.now(), pictures: pictures() };
    const seconds = (now.at - before.at) / 1000;
    const rates = [...now.pictures].flatMap(([id, count]) => {
      // A source that is new since the last call has no earlier count. It gets no rate yet, but is
      // counted in `sources`. Without any rate, the result is -1.
      const known = before.pictures.get(id);
      return known === undefined || seconds < LEAST_SECONDS ? [] : [(count - known) / seconds];
    });
    before = now;
    return `sources=${now.pictures.size} slowestFps=${rates.length > 0 ? Math.min(...rates).toFixed(1) : -1}`;
  };
};

const summaryLine = ({ name, cpuPercent, memoryMb }: Running): string => {
  // Without samples this divides 0 by 1, so the summary says 0.0 and not NaN.
  const mean = cpuPercent.reduce((sum, percent) => sum + percent, 0) / Math.max(1, cpuPercent.length);
  return (
    `[perf-scenario] SUMMARY name=${name} samples=${cpuPercent.length} cpuAvg=${mean.toFixed(1)}% ` +
    `cpuMax=${Math.max(0, ...cpuPercent).toFixed(1)}% memMaxMB=${Math.round(Math.max(0, ...memoryMb))}`
  );
};

/** For developers: functions in the page's console that write the load of a part of a show to a file. */
export const installProfiles = ({ perf, page, pictures, addLog }: Given): (() => void) => {
  let running: Running | undefined;

  const sample = async (profile: Running) => {
    const seconds = (performance.now() - profile.sampledAt) / 1000;
    // Set before the wait, so the time that the host takes to answer belongs to the next sample.
    profile.sampledAt = performance.now();
    const answer = await perf?.sample?.().catch(() => undefined);
    // Each sample covers the time since the one before, so the first one says nothing about this profile.
    if (!answer?.ok || seconds < LEAST_SECONDS) return;
    profile.cpuPercent.push(answer.totalCpuPercent);
    profile.memoryMb.push(answer.totalRssMb);
    const kinds = Object.entries(answer.processes).map(
      ([kind, { cpuPercent, rssMb }]) => `${kind}=${cpuPercent.toFixed(1)}%/${Math.round(rssMb)}MB`,
    );
    perf?.write?.(
      `[perf-sample] cpu=${answer.totalCpuPercent.toFixed(1)}% memMB=${Math.round(answer.totalRssMb)} ${kinds.join(' ')} ` +
        `pageHeapMB=${heapMb()} ${profile.pictureRates()} hostMs=${answer.mainOverheadMs}`,
    );
  };

  const stop = async (): Promise<string> => {
    const ended = running;
    if (!ended) return 'No profile is being recorded.';
    // Cleared before the first wait, so a second call meanwhile finds nothing to stop.
    running = undefined;
    clearInterval(ended.timer);
    // Covers the rest since the last tick. It has to come before the summary to be counted there.
    await sample(ended);
    perf?.write?.(summaryLine(ended));
    perf?.write?.(`[perf-scenario] END name=${ended.name}`);
    const answer = await perf?.end?.();
    const line = answer?.ok ? `[perf-file] saved ${answer.filePath}` : '[perf-file] was not saved.';
    addLog(line);
    return line;
  };

  const start = async (name = 'profile'): Promise<string> => {
    if (running) await stop();
    const answer = await perf?.begin?.().catch((error) => ({ ok: false as const, message: messageOf(error) }));
    if (!answer?.ok) return answer?.message ?? 'This Studio has no host to write a profile.';
    perf?.write?.(`[perf-scenario] START name=${name}`);
    const profile: Running = {
      name,
      timer: setInterval(() => sample(profile), SAMPLED_EVERY_MS),
      pictureRates: createPictureRates(pictures),
      sampledAt: performance.now(),
      cpuPercent: [],
      memoryMb: [],
    };
    running = profile;
    // Hardly any time has passed, so this sample is dropped. It only makes the host's next one
    // begin here.
    void sample(profile);
    const line = `[perf-file] writing to ${answer.filePath}`;
    addLog(line);
    return line;
  };

  const tools = { startPerfScenario: start, stopPerfScenario: stop, revealPerfLog: () => perf?.reveal?.() };
  Object.assign(page, tools);
  return () => {
    void stop();
    for (const name of Object.keys(tools)) Reflect.deleteProperty(page, name);
  };
};
