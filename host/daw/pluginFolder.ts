import { lstatSync, mkdirSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Opens the folder in memory that the Studio shares with the plug-ins in DAWs. Throws when other users can access it:
 * they could listen, or be heard on air.
 */
export const openPluginFolder = ({ XDG_RUNTIME_DIR: runtime }: NodeJS.ProcessEnv): string => {
  const userId = process.getuid?.();
  const folder = runtime ? join(runtime, 'varnelo') : `/dev/shm/varnelo-${userId}`;
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const found = lstatSync(folder);
  if (!found.isDirectory() || found.uid !== userId || (found.mode & 0o077) !== 0)
    throw new Error(`${folder} does not belong to this user alone.`);
  return folder;
};
