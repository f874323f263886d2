/*
 * Passes lists of plug-ins and their addresses from a helper process to the pages. The helper
 * starts with the first `listInstances` or `connect`, and `hear` sorts its messages: a log line,
 * the answer to a numbered request, or a new list. When it ends, open requests are settled without
 * an address and `feeding` is emptied.
 */
import type { ChildProcess } from 'node:child_process';
import { join } from 'node:path';
import type { Result } from '../../bridge/declaration';
import type { DawInstance } from '../../bridge/devices/dawAudio';
import { createSignal, startChild } from '../../shell/index';
import type { Shared } from '../shared';

const ANSWER_WITHIN_MS = 4000;
const RESTARTS_AFTER_MS = 2000;

export type ToDawHelper = { request: number; instanceId: string };
export type FromDawHelper =
  | { log: string }
  /** `feeding`: the processes of the DAWs that are playing on a channel. */
  | { instances: DawInstance[]; feeding: number[] }
  /** Without an address, the plug-in is no longer there. */
  | { request: number; address: string | undefined };

type Given = Pick<Shared, 'bridge' | 'mainWindow' | 'origin' | 'log' | 'tellPage'> & {
  /** The folder shared with the plug-ins. Without it, DAWs cannot be heard, and pages do not offer them. */
  folder: string | undefined;
};

/**
 * Also the answer when the helper is too slow, ends or cannot be reached.
 */
const GONE = { ok: false, reason: 'not-live', message: 'That DAW is no longer running.' } as const;

/** Lets a page hear the plug-ins in DAWs. The host only starts the helper process, and restarts it when it ends. */
export const registerDawAudio = ({ bridge, mainWindow, origin, log, tellPage, folder }: Given) => {
  const changed = createSignal();
  // Holds a request from just before it is sent until it is answered, fails or times out.
  const requests = new Map<number, (address: string | undefined) => void>();
  let helper: ChildProcess | undefined;
  let firstList: Promise<unknown> = Promise.resolve();
  let instances: DawInstance[] = [];
  let feeding: readonly number[] = [];
  let lastRequest = 0;
  let isOver = false;

  const setFeeding = (processIds: readonly number[]) => {
    // Compares the ids in order, so 12,15 and 15,12 count as different. Lists that change nothing
    // here do not wake the listeners.
    if (processIds.join() === feeding.join()) return;
    feeding = processIds;
    changed.emit();
  };

  const hear = (message: FromDawHelper) => {
    if ('log' in message) {
      log.warn('daw-audio', message.log);
      tellPage(`[daw-audio] ${message.log}`);
    } else if ('request' in message) {
      // An answer that comes after the timeout finds no entry and is dropped.
      requests.get(message.request)?.(message.address);
    } else {
      ({ instances } = message);
      mainWindow.push(bridge.eventChannel('dawAudio', 'onInstances'), instances);
      setFeeding(message.feeding);
    }
  };

  const ensureHelper = (): ChildProcess => {
    if (helper) return helper;
    const program = [join(import.meta.dirname, 'dawAudioHelper.js'), JSON.stringify({ folder, origin })];
    const started = startChild(process.execPath, program, { stdio: ['ignore', 'ignore', 'pipe', 'ipc'] });
    helper = started;
    started.stderr?.on('data', (text) => log.warn('daw-audio', String(text).trim()));
    // A helper that ends without having sent a message is not restarted by the timer, which would
    // otherwise repeat a failing start forever. The next call from a page tries again.
    let hasWorked = false;
    started.on('message', (message: FromDawHelper) => {
      hasWorked = true;
      hear(message);
    });
    // Settles on `close` too, or a page would wait forever for the list of a helper that ended
    // early.
    firstList = new Promise((resolve) => {
      started.on('message', (message: FromDawHelper) => 'instances' in message && resolve(message));
      started.once('close', resolve);
    });
    started.once('close', (code) => {
      helper = undefined;
      // Each `answer` deletes its own entry during the loop, which a `Map` allows.
      for (const answer of requests.values()) answer(undefined);
      setFeeding([]);
      log.warn('daw-audio', `The helper for DAWs has ended (code ${code}).`);
      // Channels whose DAW has closed wait for the next list, so the helper must run to send it.
      if (hasWorked && !isOver) setTimeout(ensureHelper, RESTARTS_AFTER_MS).unref();
    });
    return started;
  };

  const connect = (instanceId: string): Promise<string | undefined> =>
    new Promise((resolve) => {
      const request = ++lastRequest;
      const answer = (address: string | undefined) => {
        clearTimeout(timer);
        requests.delete(request);
        resolve(address);
      };
      const timer = setTimeout(answer, ANSWER_WITHIN_MS, undefined);
      // Must come before sending, so that the reply finds its entry.
      requests.set(request, answer);
      ensureHelper().send({ request, instanceId } satisfies ToDawHelper, (error) => error && answer(undefined));
    });

  if (folder) {
    bridge.answer('dawAudio', 'listInstances', async (): Promise<Result<{ instances: DawInstance[] }>> => {
      ensureHelper();
      // Waits only for the first list of this helper. Later calls get the latest list without
      // delay.
      await firstList;
      return { ok: true, instances };
    });
    bridge.answer('dawAudio', 'connect', async ({ instanceId }): Promise<Result<{ address: string }>> => {
      const address = await connect(instanceId);
      return address ? { ok: true, address } : GONE;
    });
  }
  return {
    feeding: { processIds: () => feeding, onChanged: changed.listen },
    releases: {
      dawAudio: () => {
        // Set before the kill, so that the `close` handler does not schedule a restart.
        isOver = true;
        return helper?.kill() ?? false;
      },
    },
  };
};
