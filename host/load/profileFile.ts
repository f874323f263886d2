/*
 * Appends time-stamped lines to one profile at a time. `begin` ends the previous profile before it
 * opens the next, and `write` and `end` use the stream that it left behind. While no stream is
 * open, lines are dropped.
 */
import { createWriteStream, mkdirSync, type WriteStream } from 'node:fs';
import { join } from 'node:path';

/** Writes a performance profile. The host does this, so that the file survives a crash of the page. */
export const createProfileFile = (profileFolder: string) => {
  let stream: WriteStream | undefined;
  let path = '';

  const write = (line: string) => stream?.write(`${new Date().toISOString()} ${line}\n`);
  const end = async () => {
    // The stream is detached before the wait, so a line that arrives meanwhile is dropped and not
    // written after the end.
    const ending = stream;
    stream = undefined;
    if (ending) await new Promise<void>((done) => ending.end(done));
    return path;
  };
  return {
    begin: async (surroundings: Record<string, string | number>) => {
      await end();
      const folder = join(profileFolder, 'diagnostics');
      path = '';
      mkdirSync(folder, { recursive: true });
      path = join(folder, `performance-baseline-${new Date().toISOString().replace(/[:.]/g, '-')}.log`);
      stream = createWriteStream(path, { flags: 'a' });
      stream.on('error', () => {
        stream = undefined;
      });
      write(`[perf-file] path=${path}`);
      for (const [name, value] of Object.entries(surroundings)) write(`[perf-env] ${name}=${value}`);
      return path;
    },
    write,
    end,
    // Stays set after `end`, so a finished profile can still be found.
    path: () => path,
  };
};
