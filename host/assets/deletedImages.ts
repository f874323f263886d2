import { mkdirSync, readFileSync } from 'node:fs';
import { readdir, readFile, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { fieldsOf } from '../../bridge/reading';
import { writeFileAtomically } from '../files/writing';
import { isImage } from './imageLibrary';

type Given = {
  file: string;
  assetsDir: () => string;
  /** The folders with the productions and image lists of all accounts. */
  namedIn: readonly string[];
};

const nothingThere = (error: NodeJS.ErrnoException): [] => {
  if (error.code === 'ENOENT') return [];
  throw error;
};

/** The file may have been changed by hand. A name must not lead out of the folder. */
const isCopy = (name: string): boolean => basename(name) === name && isImage(name);

/**
 * Deleted pictures whose files still exist. Another account's production may show such a picture, and undo may bring it
 * back. So its file is deleted at a later start, once nothing on this computer mentions it.
 */
export const createDeletedImages = ({ file, assetsDir, namedIn }: Given) => {
  const read = (): string[] => {
    try {
      const { names } = fieldsOf(JSON.parse(readFileSync(file, 'utf8')));
      return Array.isArray(names) ? names.filter((name) => typeof name === 'string' && isCopy(name)) : [];
    } catch {
      return [];
    }
  };
  const write = (names: readonly string[]) => {
    mkdirSync(dirname(file), { recursive: true });
    writeFileAtomically(file, JSON.stringify({ version: 1, names }, null, 2));
  };

  const findNamed = async (names: readonly string[]): Promise<Set<string>> => {
    const found = new Set<string>();
    for (const folder of namedIn) {
      const entries = await readdir(folder, { withFileTypes: true, recursive: true }).catch(nothingThere);
      for (const entry of entries.filter((each) => each.isFile())) {
        const text = await readFile(join(entry.parentPath, entry.name), 'utf8');
        for (const name of names) if (text.includes(name) || text.includes(encodeURIComponent(name))) found.add(name);
      }
    }
    return found;
  };

  return {
    add: (name: string) => write([...new Set([...read(), name])]),
    /** Rejects when a file cannot be read, because it may mention any of the pictures. Then all of them stay. */
    sweep: async (): Promise<void> => {
      const names = read();
      if (names.length === 0) return;
      const named = await findNamed(names);
      for (const name of names) if (!named.has(name)) await rm(join(assetsDir(), name), { force: true });
      write(read().filter((name) => named.has(name) || !names.includes(name)));
    },
  };
};
