import { mkdir, readdir, readFile, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { StoredItem, StoredItemPlace } from '../../bridge/app/pageStorage';
import { createQueue, type Queue } from '../../shell/index';
import { fileFailure } from '../files/failures';
import { writeFileInBackground } from '../files/writing';
import type { Shared } from '../shared';

const ENDING = '.item';

export const pageStorageFolder = (profileFolder: string): string => join(profileFolder, 'Page storage');

/** The first line of a file is the revision. The rest is the page's text; a removed item has only the revision. */
const parseItem = (content: string): Omit<StoredItem, 'key'> => {
  if (/^\d+$/.test(content)) return { revision: Number(content), text: null };
  const [, revision, text] = /^(\d+)\n(.*)$/s.exec(content) ?? [];
  // A damaged file may be the only copy of somebody's work, so all of it is returned.
  return { revision: Number(revision ?? 0), text: text ?? content };
};

/**
 * Copies of the page's local storage, in files. The browser reports an item as stored long before it is on the disk.
 * And when it cannot open its storage, for example on a full disk, it starts with an empty one.
 */
export const createPageStorage = (folder: string) => {
  const folderOf = (account: string | null) =>
    join(folder, account === null ? 'everybody' : `account-${encodeURIComponent(account)}`);
  const fileOf = ({ account, key }: StoredItemPlace) => join(folderOf(account), encodeURIComponent(key) + ENDING);

  /** Changes of one file run one after the other, so that the latest one wins. */
  const queues = new Map<string, Queue>();
  const inTurn = (place: StoredItemPlace, change: (file: string) => Promise<void>): Promise<void> => {
    const file = fileOf(place);
    const queue = queues.get(file) ?? createQueue();
    queues.set(file, queue);
    return queue.run(() => change(file));
  };
  const settled = () => Promise.all([...queues.values()].map((queue) => queue.settled()));

  return {
    settled,
    read: async (account: string | null): Promise<StoredItem[]> => {
      await settled();
      const path = folderOf(account);
      await mkdir(path, { recursive: true, mode: 0o700 }).catch(() => {});
      const names = await readdir(path);
      // Files that a crash left incomplete would take up space forever.
      await Promise.allSettled(names.filter((name) => name.endsWith('.tmp')).map((name) => rm(join(path, name))));
      const items = names
        .filter((name) => name.endsWith(ENDING))
        .map(async (name) => ({
          key: decodeURIComponent(name.slice(0, -ENDING.length)),
          ...parseItem(await readFile(join(path, name), 'utf8')),
        }));
      return (await Promise.allSettled(items)).flatMap((item) => (item.status === 'fulfilled' ? item.value : []));
    },
    write: ({ revision, text, ...place }: StoredItemPlace & StoredItem): Promise<void> =>
      inTurn(place, async (file) => {
        await mkdir(folderOf(place.account), { recursive: true, mode: 0o700 });
        // A removal is written down, too: after a crash the browser may still have the old text.
        await writeFileInBackground(file, text === null ? `${revision}` : `${revision}\n${text}`);
      }),
    /** Moves an item where the page does not find it, but keeps it. Moving a file needs no space on the disk. */
    setAside: (place: StoredItemPlace): Promise<void> =>
      inTurn(place, async (file) => {
        const aside = join(folder, 'unreadable');
        await mkdir(aside, { recursive: true, mode: 0o700 });
        await rename(file, join(aside, `${Date.now()}-${encodeURIComponent(place.key)}.txt`));
      }),
  };
};

type Given = Pick<Shared, 'bridge' | 'mainWindow' | 'profileFolder' | 'log'>;

export const registerPageStorageHandlers = ({ bridge, mainWindow, profileFolder, log }: Given) => {
  const storage = createPageStorage(pageStorageFolder(profileFolder));
  const refused = (doing: string) => (error: Error) => {
    log.warn('page-storage', `${doing} failed: ${error.message}`);
    return { ok: false as const, message: fileFailure(error, 'Studio cannot use its own folder.') };
  };
  const done = () => ({ ok: true as const });

  bridge.answer('pageStorage', 'read', ({ account }) =>
    storage
      .read(account)
      .then((items) => ({ ok: true as const, items }))
      .catch(refused('reading')),
  );
  bridge.answer('pageStorage', 'write', (item) => storage.write(item).then(done, refused(`writing ${item.key}`)));
  bridge.answer('pageStorage', 'setAside', (place) =>
    storage.setAside(place).then(done, refused(`setting ${place.key} aside`)),
  );
  return {
    cleanup: async () => {
      // The page saves a change a moment later. While it is being closed, its messages may get lost.
      mainWindow.push(bridge.eventChannel('pageStorage', 'onQuit'));
      await mainWindow.current()?.page.catchUp();
      await storage.settled();
    },
  };
};
