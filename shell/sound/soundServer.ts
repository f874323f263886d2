/**
 * Talks to the computer's sound server (PulseAudio, or another one with its protocol) through its command-line tools.
 */

import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { startChild } from '../processes/children';

const ANSWER_WITHIN_MS = 3000;
/** A restarted server is back within a second. A missing one may start at any time. */
const FIRST_TRY_MS = 100;
const LAST_TRY_MS = 5000;

/** Without this, the tools print translated texts. */
const untranslated = () => ({ ...process.env, LC_ALL: 'C.UTF-8' });

export const askSoundServer = async (...what: string[]): Promise<string> =>
  (await promisify(execFile)('pactl', what, { timeout: ANSWER_WITHIN_MS, env: untranslated() })).stdout;

export const hasSoundServer = (): Promise<boolean> =>
  askSoundServer('info').then(
    () => true,
    () => false,
  );

type Follower = {
  news: RegExp;
  /**
   * Called with an empty text when news may have been missed. `isNewServer` tells whether that is because the server had
   * ended or was not there yet.
   */
  heard: (lines: string, isNewServer: boolean) => void;
  /** No server answers any more. */
  lost?: () => void;
};

/** Reports news until this process ends. It also follows a server that starts later or restarts. */
export const followSoundServer = (follower: Follower, tryAgainMs = FIRST_TRY_MS): void => {
  const { news, heard } = follower;
  const startedAt = performance.now();
  const subscriber = startChild('pactl', ['subscribe'], { stdio: ['ignore', 'pipe', 'ignore'], env: untranslated() });
  subscriber.stdout?.on('data', (part: Buffer) => {
    const lines = part.toString();
    if (news.test(lines)) heard(lines, false);
  });
  subscriber.on('close', (exitCode) => {
    const hasHeld = performance.now() - startedAt > ANSWER_WITHIN_MS;
    // Without a server, it fails. If somebody has ended it, there is no such code.
    awaitSoundServer(follower, hasHeld ? FIRST_TRY_MS : tryAgainMs, Boolean(exitCode));
  });
};

const awaitSoundServer = (follower: Follower, waitMs: number, isNewServer: boolean): void => {
  const nextMs = Math.min(waitMs * 2, LAST_TRY_MS);
  setTimeout(async () => {
    if (await hasSoundServer()) {
      followSoundServer(follower, nextMs);
      follower.heard('', isNewServer);
    } else {
      follower.lost?.();
      awaitSoundServer(follower, nextMs, isNewServer);
    }
  }, waitMs).unref();
};

/** Runs once at a time. A call during a run gets the result of the next run, which includes the latest changes. */
export const oneAtATime = <Result>(run: () => Promise<Result>): (() => Promise<Result>) => {
  let last: Promise<unknown> = Promise.resolve();
  let next: Promise<Result> | undefined;
  return () => {
    next ??= last.then(() => {
      next = undefined;
      return run();
    });
    last = next.catch(() => {});
    return next;
  };
};
