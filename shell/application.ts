import { spawn } from 'node:child_process';
import { createSignal, type Listen } from './signal';

export type QuitQuestion = { hold: () => void };

export type Application = {
  /** Asks everybody; a listener may hold the quit and ask for it again when it is ready. A code other than 0 stays. */
  quit: (code?: number) => void;
  /** Ends at once, without asking anybody. */
  exit: (code: number) => void;
  relaunch: () => void;
  /** The terminal in which it was started has been closed. */
  onTerminalClosed: Listen;
  onBeforeQuit: Listen<[question: QuitQuestion]>;
  onWillQuit: Listen;
  onQuit: Listen;
};

type Given = {
  /** Closes all windows as their owners would; false when one of them stays open. */
  closeWindows: () => boolean;
  /** Ends the browser and the server. */
  release: () => Promise<void>;
  /** The same at once, when there is no time left. */
  releaseNow: () => void;
  startAgain: () => void;
};

/**
 * Before it ends, Node.js waits for every file that is being read or written, and a network drive that has stopped
 * answering never gives one back.
 */
const endWithinSeconds = (seconds: number) =>
  spawn('/bin/sh', ['-c', `sleep ${seconds}; kill -KILL ${process.pid}`], {
    detached: true,
    stdio: 'ignore',
    env: { PATH: process.env.PATH },
  }).unref();

export const createApplication = ({ closeWindows, release, releaseNow, startAgain }: Given): Application => {
  const terminalClosed = createSignal();
  const beforeQuit = createSignal<[QuitQuestion]>();
  const willQuit = createSignal();
  const quitting = createSignal();
  let ending = false;
  let again = false;
  let failure = 0;

  const exit = (code: number) => {
    if (again) startAgain();
    releaseNow();
    endWithinSeconds(2);
    process.exit(code || failure);
  };

  const quit = async (code = 0) => {
    failure ||= code;
    if (ending) return;
    let held = false;
    beforeQuit.emit({
      hold: () => {
        held = true;
      },
    });
    if (held || !closeWindows()) return;
    ending = true;
    willQuit.emit();
    await release();
    quitting.emit();
    exit(0);
  };

  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => quit());
  process.on('SIGHUP', () => terminalClosed.emit());

  return {
    quit,
    exit,
    relaunch: () => {
      again = true;
    },
    onTerminalClosed: terminalClosed.listen,
    onBeforeQuit: beforeQuit.listen,
    onWillQuit: willQuit.listen,
    onQuit: quitting.listen,
  };
};
