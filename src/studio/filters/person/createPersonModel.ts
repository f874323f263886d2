import { watchLife } from '../../../workerLife';
import type { FromPersonWorker, ToPersonWorker } from './messages';

type Receiver = (port: MessagePort | undefined) => void;

/** The page's end of the one model that finds persons. It is loaded when the first source asks for it. */
export const createPersonModel = (onUnavailable: () => void) => {
  const receivers = new Set<Receiver>();
  let worker: Worker | undefined;
  let stopWatching = () => {};
  let state: 'loading' | FromPersonWorker = 'loading';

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

  const start = () => {
    const started = new Worker(new URL('./personWorker.ts', import.meta.url), { name: 'person' });
    worker = started;
    stopWatching = watchLife(started, () => {
      // One that ends before it is ready would do so again.
      if (state === 'loading') return settle('unavailable');
      state = 'loading';
      start();
    });
    started.onmessage = ({ data }: MessageEvent<FromPersonWorker>) => settle(data);
    started.onerror = () => {
      if (state === 'loading') settle('unavailable');
    };
  };

  return {
    /** Gives a port as soon as the model runs, and another whenever it had to be started again. */
    connect: (receiver: Receiver): (() => void) => {
      receivers.add(receiver);
      if (!worker) start();
      give(receiver);
      return () => receivers.delete(receiver);
    },
    dispose: () => {
      stopWatching();
      receivers.clear();
      worker?.terminate();
    },
  };
};
export type PersonModel = Pick<ReturnType<typeof createPersonModel>, 'connect'>;
