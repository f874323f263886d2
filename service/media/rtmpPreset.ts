import { randomUUID } from 'node:crypto';
import { closeSync, existsSync, openSync, unlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Files in this folder are kept in memory, never on a disk. */
const IN_MEMORY = '/dev/shm';

export type OpenFile = { descriptor: number; close: () => void };

/** Opens a file for a child process. It has no name, so no other process can find it. */
export const openUnnamedFile = (content: string | Uint8Array): OpenFile => {
  const file = join(existsSync(IN_MEMORY) ? IN_MEMORY : tmpdir(), `varnelo-${randomUUID()}`);
  const descriptor = openSync(file, 'wx', 0o600);
  // Without a name, the file disappears with the last process that has it open.
  unlinkSync(file);
  try {
    writeFileSync(descriptor, content);
  } catch (error) {
    closeSync(descriptor);
    throw error;
  }
  return { descriptor, close: () => closeSync(descriptor) };
};

/**
 * Passes options to FFmpeg in a file. Every user of the computer can read the arguments of a process, and anybody with
 * the stream key can broadcast in the operator's name.
 */
export const openPreset = (options: Record<string, string>): OpenFile =>
  openUnnamedFile(
    Object.entries(options)
      .flatMap(([name, value]) => (value ? `${name}=${value}\n` : []))
      .join(''),
  );
