import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { newId } from '../accounts/accounts';

const isAt = (start: number, text: string) => (picture: Buffer) =>
  picture.toString('latin1', start, start + text.length) === text;
/** Tells the type by the content, not by the sender's word. */
const TYPES = {
  'image/png': isAt(0, '\x89PNG\r\n\x1a\n'),
  'image/jpeg': isAt(0, '\xff\xd8\xff'),
  'image/webp': isAt(8, 'WEBP'),
};

export const pictureType = (picture: Buffer): string | undefined =>
  Object.entries(TYPES).find(([, matches]) => matches(picture))?.[0];

/** Pages load a picture by its address alone, so its id is a secret. */
export const createPictures = (folder: string) => ({
  keep: (picture: Buffer): string => {
    const id = newId();
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    writeFileSync(join(folder, id), picture, { mode: 0o600 });
    return id;
  },
  find: (id: string): Buffer | undefined => {
    if (!/^[0-9a-f]{24}$/.test(id)) return undefined;
    try {
      return readFileSync(join(folder, id));
    } catch {
      return undefined;
    }
  },
});
export type Pictures = ReturnType<typeof createPictures>;
