/** The media server in a process of its own, so that a test can measure and kill it. Talks to its parent process. */
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { runnerImport } from 'vite';

const { module } = await runnerImport('./service/media/index.ts', { configFile: false, logLevel: 'error' });
const server = module.createMediaServer({ onEvent: (event) => process.send({ event }) });
const delay = monitorEventLoopDelay({ resolution: 5 });
delay.enable();
const startedAt = performance.now();

const load = () => {
  const { user, system } = process.cpuUsage();
  const share = (user + system) / 1000 / (performance.now() - startedAt);
  return {
    share,
    delayMs: { typical: delay.percentile(50) / 1e6, rare: delay.percentile(99.9) / 1e6, worst: delay.max / 1e6 },
  };
};

process.on('message', async ({ id, method, given }) => {
  try {
    process.send({ id, value: method === 'load' ? load() : await server[method](...given) });
  } catch (error) {
    process.send({ id, error: error.message });
  }
});
process.on('disconnect', () => process.exit());
process.send({ event: { kind: 'ready' } });
