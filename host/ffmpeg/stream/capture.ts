import type { ChildProcess } from 'node:child_process';
import { createWriteStream, mkdirSync, readdirSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';

const PRE_RTMP_KEEP_FILES = 3;
const PRE_RTMP_KEEP_BYTES = 4 * 1024 ** 3;
const CAPTURE = /^pre-rtmp-\d+\.flv$/;
/** If the disk is slower than the stream, the copy is abandoned instead of filling the memory. */
const MOST_WAITING_BYTES = 64 * 1024 * 1024;

/**
 * Deletes old captures to make room for one more. A large capture that exceeds the limit does not displace older,
 * smaller ones.
 */
export const prunePreRtmpCaptures = (folder: string): void => {
  const captures = readdirSync(folder)
    .filter((name) => CAPTURE.test(name))
    .map((name) => ({ path: join(folder, name), ...statSync(join(folder, name)) }))
    .sort((one, other) => other.mtimeMs - one.mtimeMs);
  let files = 0;
  let bytes = 0;
  for (const { path, size } of captures) {
    if (files < PRE_RTMP_KEEP_FILES - 1 && bytes + size <= PRE_RTMP_KEEP_BYTES) {
      files += 1;
      bytes += size;
    } else rmSync(path, { force: true });
  }
};

/** `undefined` when the folder cannot be used. The stream is then sent without a capture. */
export const preRtmpMuxPath = (profileFolder: string): string | undefined => {
  const folder = join(profileFolder, 'diagnostics');
  try {
    mkdirSync(folder, { recursive: true });
    prunePreRtmpCaptures(folder);
    return join(folder, `pre-rtmp-${Date.now()}.flv`);
  } catch {
    return undefined;
  }
};

type Given = { from: ChildProcess; to: ChildProcess; path: string; tell: (line: string) => void };

/**
 * Stores a copy of the stream between the FFmpeg that encodes it and the one that sends it. A single FFmpeg would
 * continue to write its file, without any message, after the server is lost.
 */
export const keepCapture = ({ from, to, path, tell }: Given): void => {
  const { stdout } = from;
  const { stdin } = to;
  if (!stdout || !stdin) return;
  const file = createWriteStream(path, { mode: 0o600 });
  const giveUp = (reason: string) => {
    if (file.destroyed) return;
    file.destroy();
    tell(`[ffmpeg:diagnostic] the copy of the stream is not complete: ${reason}`);
  };
  file.on('error', ({ message }) => giveUp(message));
  stdout.pipe(stdin);
  stdin.on('error', () => {
    // The sender has ended, and reports the reason itself.
  });
  stdout.on('data', (bytes: Buffer) => {
    if (file.destroyed) return;
    if (file.writableLength > MOST_WAITING_BYTES) giveUp('the disk is too slow.');
    else file.write(bytes);
  });
  stdout.on('end', () => file.end());
};
