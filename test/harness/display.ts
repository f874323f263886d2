/*
 * Runs a virtual X display with a window manager, and gives the means to start programs on it. The
 * server picks its own number and reports it through a pipe; that number becomes the `DISPLAY` of
 * the manager and of each program that `run` starts. The display is handed over once a manager
 * answers.
 */
import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as sleep } from 'node:timers/promises';
import { cleanEnvironment } from './cleanEnvironment';

export type Display = {
  name: string;
  /** Runs a program on this display and returns its output. */
  run: (program: string, ...given: string[]) => string;
  screenshot: (file: string) => void;
  end: () => void;
};

/**
 * The kernel kills the program when its parent dies, so an aborted test leaves none behind.
 * `options` comes last to let the server replace the ignored streams.
 */
const companion = (program: string, given: string[], options: object): ChildProcess =>
  spawn('setpriv', ['--pdeathsig', 'KILL', program, ...given], { stdio: 'ignore', ...options });

/**
 * `wmctrl -m` fails while no manager runs, and `execFileSync` turns that into an exception.
 */
const hasManager = (run: Display['run']): boolean => {
  try {
    run('wmctrl', '-m');
    return true;
  } catch {
    return false;
  }
};

type Given = { width?: number; height?: number; server?: string; given?: string[] };

/** Starts a display with a window manager, for this test alone. */
export const startDisplay = async ({
  width = 1920,
  height = 1080,
  server: program = 'Xvfb',
  given = ['-screen', '0', `${width}x${height}x24`],
}: Given = {}): Promise<Display> => {
  // Descriptor 3 is the fourth entry of `stdio`, the pipe that is read below.
  const server = companion(program, ['-displayfd', '3', '-nolisten', 'tcp', ...given], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  });
  const output = server.stdio[3];
  if (!output) throw new Error('The virtual display has no output.');
  const [number] = (await once(output, 'data')) as [Buffer];
  // The server ends the number with a line break: "99\n" becomes ":99".
  const name = `:${number.toString().trim()}`;
  const env = { ...cleanEnvironment, DISPLAY: name };
  const startManager = () => companion('openbox', ['--sm-disable'], { env });
  let manager = startManager();
  const run = (program: string, ...given: string[]) =>
    execFileSync(program, given, { env, encoding: 'utf8', stdio: 'pipe' });
  while (!hasManager(run)) {
    // On a busy computer, a new display may refuse its first client.
    if (manager.exitCode !== null) manager = startManager();
    await sleep(10);
  }
  return {
    name,
    run,
    screenshot: (file) => {
      run('import', '-window', 'root', file);
    },
    end: () => {
      manager.kill();
      server.kill();
    },
  };
};
