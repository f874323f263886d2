import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { messageOf } from '../../../bridge/reading';

const SAMPLED_EVERY_MS = 2000;

type Given = { perf: VarNeloBridge['perf']; page: Window; addLog: (line: string) => void };

const heapMb = (): number => {
  const { memory } = performance as Performance & { memory?: { usedJSHeapSize: number } };
  return Math.round((memory?.usedJSHeapSize ?? 0) / 2 ** 20);
};

/** For developers, in the page's console: what a part of a show costs, written to a file. */
export const installProfiles = ({ perf, page, addLog }: Given): (() => void) => {
  let running: { name: string; timer: ReturnType<typeof setInterval> } | undefined;

  const sample = async () => {
    const answer = await perf?.sample?.().catch(() => undefined);
    if (!answer?.ok) return;
    const kinds = Object.entries(answer.processes).map(
      ([kind, { cpuPercent, rssMb }]) => `${kind}=${cpuPercent.toFixed(1)}%/${Math.round(rssMb)}MB`,
    );
    perf?.write?.(
      `[perf-sample] cpu=${answer.totalCpuPercent.toFixed(1)}% memMB=${Math.round(answer.totalRssMb)} ${kinds.join(' ')} ` +
        `pageHeapMB=${heapMb()} hostMs=${answer.mainOverheadMs}`,
    );
  };

  const stop = async (): Promise<string> => {
    const ended = running;
    if (!ended) return 'No profile is being recorded.';
    running = undefined;
    clearInterval(ended.timer);
    await sample();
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
    running = { name, timer: setInterval(sample, SAMPLED_EVERY_MS) };
    void sample();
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
