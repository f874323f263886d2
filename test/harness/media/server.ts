/*
 * Runs the media server in a child process and makes its methods callable from a test, and
 * provides ports and RTMP receivers for it. A call travels as a numbered message, and the answer
 * with the same number settles its promise. Messages without a number are events, which are
 * collected in the order of their arrival.
 */
import { type ChildProcess, fork, spawn } from 'node:child_process';
import { once } from 'node:events';
import { createServer, type Server } from 'node:net';
import { join } from 'node:path';
import { isListening } from '../../../host/testing/listening.fixture';
import type { MediaEvent, MediaServer, RtmpDestination } from '../../../service/media';
import { cleanEnvironment } from '../cleanEnvironment';
import { eventually } from '../studio';

/**
 * The share is processor time divided by elapsed time, so 1 means one core fully busy. The delays
 * are those of the server's event loop.
 */
type Load = { share: number; delayMs: { typical: number; rare: number; worst: number } };
type Operations = MediaServer & { load: () => Load };
type Message = { event: MediaEvent | { kind: 'ready' } } | { id: number; value?: unknown; error?: string };

export type StartedMediaServer = {
  process: ChildProcess;
  /** All processes that it starts have this home folder. */
  home: string;
  events: MediaEvent[];
  call: <Name extends keyof Operations>(
    name: Name,
    ...given: Parameters<Operations[Name]>
  ) => Promise<Awaited<ReturnType<Operations[Name]>>>;
};

/** Starts the media server in a process of its own, so that it can be measured and killed. */
export const startMediaServer = async (home: string): Promise<StartedMediaServer> => {
  // Without the empty execArgv, the child would inherit the Node options of the test's own
  // process.
  const child = fork(join(import.meta.dirname, 'serve.mjs'), {
    execArgv: [],
    env: { ...cleanEnvironment, HOME: home },
  });
  const events: MediaEvent[] = [];
  // Calls without an answer yet, by number. Answers may come in another order than the calls.
  const waiting = new Map<number, { resolve: (value: never) => void; reject: (error: Error) => void }>();
  let isReady = false;
  let lastId = 0;
  child.on('message', (message: Message) => {
    if ('event' in message) {
      if (message.event.kind === 'ready') isReady = true;
      else events.push(message.event);
      return;
    }
    const asked = waiting.get(message.id);
    waiting.delete(message.id);
    if (message.error) asked?.reject(new Error(message.error));
    else asked?.resolve(message.value as never);
  });
  // The child announces itself after it has begun to listen for messages, so no call can come too
  // early.
  await eventually(() => isReady);
  return {
    process: child,
    home,
    events,
    call: (name, ...given) =>
      new Promise((resolve, reject) => {
        lastId += 1;
        waiting.set(lastId, { resolve, reject });
        // Messages are serialized as JSON, so arguments and results must be plain data.
        child.send({ id: lastId, method: name, given });
      }),
  };
};

export const portOf = (server: Server): number => {
  const address = server.address();
  return typeof address === 'object' && address ? address.port : 0;
};
/** Each process of the tests starts at another port, below the range that the system assigns. */
let nextPort = 10_000 + (process.pid % 1000) * 20;

export const freePort = async (): Promise<number> => {
  // Counts on even if the port is taken, so the retry below tries the next one. Process 1234
  // starts at 10,000 + 234 * 20 = 14,680.
  const port = nextPort++;
  const server = createServer().listen(port, '127.0.0.1');
  try {
    await once(server, 'listening');
    return port;
  } catch {
    return freePort();
  } finally {
    server.close();
  }
};

/** An RTMP server that writes the received stream to a file, unchanged. */
export const startDestination = async (
  port: number,
  file: string,
): Promise<Pick<RtmpDestination, 'server' | 'streamKey'> & { process: ChildProcess }> => {
  const address = { server: `rtmp://127.0.0.1:${port}/live`, streamKey: 'key' };
  // FFmpeg is the server here and accepts a single connection. The kernel kills it when the test's
  // process dies.
  const receiver = spawn(
    'setpriv',
    [
      ...['--pdeathsig', 'KILL', 'ffmpeg', '-v', 'fatal', '-y', '-listen', '1', '-f', 'flv'],
      '-i',
      `${address.server}/${address.streamKey}`,
      '-c',
      'copy',
      file,
    ],
    { stdio: 'ignore' },
  );
  await eventually(() => isListening(port));
  return { ...address, process: receiver };
};
