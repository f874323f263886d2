import { randomUUID } from 'node:crypto';
import { closeSync, existsSync, openSync, unlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** Files here never reach a disk. */
const IN_MEMORY = '/dev/shm';

export type OpenFile = { descriptor: number; close: () => void };

/** For a child process: a file that only whoever has it open can find. */
export const openUnnamedFile = (content: string | Uint8Array): OpenFile => {
  const file = join(existsSync(IN_MEMORY) ? IN_MEMORY : tmpdir(), `varnelo-${randomUUID()}`);
  const descriptor = openSync(file, 'wx', 0o600);
  // Without its name it ends with the last process that has it open, however that ends.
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
 * Options for FFmpeg. Every user of the computer reads the arguments of every process, and a stream key is all that
 * somebody needs to broadcast in the operator's name.
 */
export const openPreset = (options: Record<string, string>): OpenFile =>
  openUnnamedFile(
    Object.entries(options)
      .flatMap(([name, value]) => (value ? `${name}=${value}\n` : []))
      .join(''),
  );
