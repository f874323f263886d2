import { watchLife } from '../../../workerLife';
import type { FromPersonWorker, ToPersonWorker } from './messages';

type Receiver = (port: MessagePort | undefined) => void;

const AGAIN_AFTER_MS = 1000;

/**
 * The page's side of the model that finds people; there is one for all sources. It is loaded when the first source asks
 * for it. Once it has worked, it is restarted whenever it fails, and the sources keep their last picture until it runs.
 */
export const createPersonModel = (onUnavailable: () => void) => {
  const receivers = new Set<Receiver>();
  let worker: Worker | undefined;
  let stopWatching = () => {};
  let state: 'loading' | FromPersonWorker = 'loading';
  let hasWorked = false;
  let again: ReturnType<typeof setTimeout> | undefined;

  const give = (receiver: Receiver) => {
    if (state === 'loading') return;
    if (state === 'unavailable' || !worker) return receiver(undefined);
    const { port1, port2 } = new MessageChannel();
    worker.postMessage({ port: port1 } satisfies ToPersonWorker, [port1]);
    receiver(port2);
  };
  const settle = (news: FromPersonWorker) => {
    if (state === news) return;
    state = news;
    if (news === 'unavailable') onUnavailable();
    for (const receiver of receivers) give(receiver);
  };

  const end = () => {
    clearTimeout(again);
    stopWatching();
    worker?.terminate();
  };
  const start = () => {
    const started = new Worker(new URL('./personWorker.ts', import.meta.url), { name: 'person' });
    worker = started;
    const fail = () => {
      if (!hasWorked) return settle('unavailable');
      end();
      state = 'loading';
      again = setTimeout(start, AGAIN_AFTER_MS);
    };
    stopWatching = watchLife(started, () => {
      if (state !== 'ready') return fail();
      state = 'loading';
      start();
    });
    started.onmessage = ({ data }: MessageEvent<FromPersonWorker>) => {
      if (data === 'unavailable') return fail();
      hasWorked = true;
      settle(data);
    };
    started.onerror = () => {
      if (state === 'loading') fail();
    };
  };

  return {
    /** Calls `receiver` with a port as soon as the model runs, and again after each restart. */
    connect: (receiver: Receiver): (() => void) => {
      receivers.add(receiver);
      if (!worker) start();
      give(receiver);
      return () => receivers.delete(receiver);
    },
    dispose: () => {
      receivers.clear();
      end();
    },
  };
};
export type PersonModel = Pick<ReturnType<typeof createPersonModel>, 'connect'>;
