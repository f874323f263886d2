import type { ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import { type OpenedProcessAudio, WHOLE_COMPUTER } from '../../bridge/devices/processAudio';
import { descendsFrom, hasSoundServer, startChild } from '../../shell/index';
import type { Shared } from '../shared';

const OPEN_TIMEOUT_MS = 6000;
const STREAM_ID_PATTERN = /^[\w.:-]{1,80}$/;
const WINDOW_ID_PATTERN = /^window:[1-9]\d{0,19}:\d+$/;

const REFUSALS = {
  invalid: 'That is not a sound source.',
  unsupported: 'No sound server (PulseAudio or PipeWire) answers on this computer.',
  'no-window': 'Studio could not find out which program this window belongs to.',
  'own-window': "The Studio's own sound is never a source.",
  timeout: 'The sound capture did not start in time.',
  'host-exited': 'The sound capture ended while it was starting.',
};
type Reason = keyof typeof REFUSALS;
const refuse = (reason: Reason): OpenedProcessAudio => ({ ok: false, reason, message: REFUSALS[reason] });

/** Asks for the sound of a process and its descendants, or with `excludes`, for everything else. */
export type HelperOrder = { origin: string; processId: number; excludes: boolean; leftOut: readonly number[] };

type Given = Pick<Shared, 'bridge' | 'desktop' | 'browserProcessId' | 'origin' | 'log'> & {
  /** Programs that reach the mix in another way. They would otherwise be heard twice. */
  heardElsewhere: { processIds: () => readonly number[]; onChanged: (listener: () => void) => void };
};

/** Lets a page hear one program, or everything except the Studio. The host only starts the helper process. */
export const registerProcessAudio = ({ bridge, desktop, browserProcessId, origin, log, heardElsewhere }: Given) => {
  const helpers = new Map<string, ChildProcess>();

  const orderFor = async (sourceId: string): Promise<HelperOrder | Reason> => {
    // Not the host process: a browser that it has opened for a link belongs to the operator.
    const studio = browserProcessId() ?? process.pid;
    if (sourceId === WHOLE_COMPUTER)
      return { origin, processId: studio, excludes: true, leftOut: heardElsewhere.processIds() };
    const windows = await desktop.list({ types: ['window'] });
    const processId = windows.find(({ id }) => id === sourceId)?.processId;
    if (!processId) return 'no-window';
    // Also excludes the terminal in which the Studio was started, because that would include the Studio's own sound.
    if (descendsFrom(processId, studio) || descendsFrom(studio, processId)) return 'own-window';
    return { origin, processId, excludes: false, leftOut: heardElsewhere.processIds() };
  };

  const startHelper = (id: string, order: HelperOrder) =>
    new Promise<OpenedProcessAudio>((answer) => {
      const program = [join(import.meta.dirname, 'processAudioHelper.js'), JSON.stringify(order)];
      const helper = startChild(process.execPath, program, { stdio: ['ignore', 'ignore', 'pipe', 'ipc'] });
      helpers.set(id, helper);
      const timer = setTimeout(() => {
        answer(refuse('timeout'));
        helper.kill();
      }, OPEN_TIMEOUT_MS);
      helper.stderr?.on('data', (text) => log.info('process-audio', `[process-audio] ${String(text).trim()}`));
      helper.once('message', (address: string) => {
        clearTimeout(timer);
        answer({ ok: true, address, ...(!order.excludes && { pid: order.processId }) });
      });
      helper.once('close', (code) => {
        clearTimeout(timer);
        helpers.delete(id);
        log.info('process-audio', `[process-audio] host exited (code=${code})`);
        answer(refuse('host-exited'));
      });
    });

  heardElsewhere.onChanged(() => {
    for (const helper of helpers.values()) helper.send(heardElsewhere.processIds(), () => {});
  });

  bridge.answer('processAudio', 'open', async ({ id, sourceId }) => {
    const isSource = sourceId === WHOLE_COMPUTER || WINDOW_ID_PATTERN.test(sourceId);
    if (!isSource || !STREAM_ID_PATTERN.test(id) || helpers.has(id)) return refuse('invalid');
    if (!(await hasSoundServer())) return refuse('unsupported');
    const order = await orderFor(sourceId);
    return typeof order === 'string' ? refuse(order) : startHelper(id, order);
  });
  bridge.answer('processAudio', 'close', ({ id }) => ({ ok: helpers.get(id)?.kill() ?? false }));

  const endAll = () => {
    for (const helper of helpers.values()) helper.kill();
  };
  return { releases: { processAudio: endAll } };
};
