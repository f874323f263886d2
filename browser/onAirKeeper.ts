import type { VeroMemory } from '../bridge/broadcast/stream';
import type { OnAirKeeper, OnAirRecord } from '../host/streaming/onAirMemory';
import { createTable } from './database';

/** The tab's own storage survives a reload, and no other tab sees it. */
const MEMORY_ITEM = 'varnelo-on-air';
const TIMES_ITEM = 'varnelo-on-air-times';
const ALIVE_EVERY_MS = 5000;
const CIPHER = 'AES-GCM';
const IV_BYTES = 12;

type Times = Omit<OnAirRecord, 'memory'> & { aliveAt: number };
type KeyRow = { id: string; key: CryptoKey };
const KEY_ID = 'on-air';

/** `performance.now()` starts again with each page, and stands still while the computer sleeps. */
const now = () => Date.now();
const keys = createTable<KeyRow>({ database: 'varnelo-studio-on-air', table: 'keys', keyPath: 'id' });

/** Each broadcast has its own key, so that leftovers of an earlier one cannot be read. */
const newKey = async (): Promise<CryptoKey> => {
  const key = await crypto.subtle.generateKey({ name: CIPHER, length: 256 }, false, ['encrypt', 'decrypt']);
  await keys.put({ id: KEY_ID, key });
  return key;
};

const encrypt = async (key: CryptoKey, memory: VeroMemory): Promise<string> => {
  const iv = crypto.getRandomValues(new Uint8Array(IV_BYTES));
  const text = new TextEncoder().encode(JSON.stringify(memory));
  const sealed = new Uint8Array(await crypto.subtle.encrypt({ name: CIPHER, iv }, key, text));
  let written = '';
  for (const bytes of [iv, sealed]) for (const byte of bytes) written += String.fromCharCode(byte);
  return written;
};

const decrypt = async (key: CryptoKey, text: string): Promise<VeroMemory> => {
  const bytes = Uint8Array.from(text, (character) => character.charCodeAt(0));
  const iv = bytes.slice(0, IV_BYTES);
  const sealed = bytes.slice(IV_BYTES);
  return JSON.parse(new TextDecoder().decode(await crypto.subtle.decrypt({ name: CIPHER, iv }, key, sealed)));
};

/** Only a reloaded page resumes: a tab that is duplicated or reopened gets a copy of the storage. */
const isReloaded = (): boolean => {
  const [navigation] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return navigation?.type === 'reload';
};

type Left = { record: OnAirRecord; key: CryptoKey };

const readLeft = async (): Promise<Left | undefined> => {
  const [sealed, times] = [MEMORY_ITEM, TIMES_ITEM].map((item) => sessionStorage.getItem(item));
  const row = sealed && times && isReloaded() ? await keys.get(KEY_ID) : undefined;
  if (!sealed || !times || !row) return undefined;
  const { aliveAt, ...record }: Times = JSON.parse(times);
  const memory = await decrypt(row.key, sealed);
  // A page that closes normally notes it, so this one has crashed.
  const crash = record.goneAt === undefined ? { goneAt: aliveAt, deaths: [...record.deaths, aliveAt] } : {};
  return { record: { ...record, ...crash, memory }, key: row.key };
};

/**
 * Keeps the data of the running broadcast over a reload. It contains stream keys, so it is encrypted with a key that
 * never leaves the browser's database. When the broadcast ends, the key is deleted.
 */
export const createOnAirKeeper = async (): Promise<OnAirKeeper> => {
  const left = await readLeft().catch(() => undefined);
  let key = left && Promise.resolve(left.key);
  let record = left?.record;
  let written = record?.memory;
  let isWriting = false;

  const noteTimes = () => {
    if (!record?.memory) return;
    const { memory: _sealed, ...times } = record;
    sessionStorage.setItem(TIMES_ITEM, JSON.stringify({ ...times, aliveAt: now() } satisfies Times));
  };
  const clear = () => {
    for (const item of [MEMORY_ITEM, TIMES_ITEM]) sessionStorage.removeItem(item);
  };
  /** Changes come faster than they can be encrypted, so only the newest is written. */
  const write = async () => {
    if (isWriting) return;
    isWriting = true;
    try {
      while (record?.memory !== written) {
        const memory = record?.memory;
        written = memory;
        if (!memory) {
          clear();
          key = undefined;
          await keys.take(KEY_ID);
        } else {
          key ??= newKey();
          const sealed = await encrypt(await key, memory);
          if (record?.memory) sessionStorage.setItem(MEMORY_ITEM, sealed);
        }
      }
    } catch (error) {
      console.warn('[on-air] This broadcast would not come back after a reload.', error);
    } finally {
      isWriting = false;
    }
  };
  setInterval(noteTimes, ALIVE_EVERY_MS);
  if (!left) clear();

  return {
    now,
    left: left?.record,
    keep: (next) => {
      record = next;
      noteTimes();
      void write();
    },
  };
};
