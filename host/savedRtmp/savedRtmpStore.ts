/*
 * Keeps each account's destinations in one JSON file and holds no copy in memory between calls. A
 * call reads the file, turns the account's part into entries with encrypted keys, and decrypts a
 * key only to compare it, hint at it or hand it out. Changes go back as a whole new file in which
 * the other accounts' lists are carried over as they were read. A missing file counts as an empty
 * list, but a damaged or unreadable one is told apart, because saving over it could lose keys.
 */
import { randomBytes } from 'node:crypto';
import { readFileSync, renameSync } from 'node:fs';
import type {
  SavedRtmpDestination,
  SavedRtmpItem,
  SavedRtmpPlatform,
  SavedRtmpRefusal,
  SavedRtmpSaved,
} from '../../bridge/broadcast/savedRtmp';
import { type Fields, fieldsOf, isRecord, messageOf, textOf } from '../../bridge/reading';
import type { SecretCipher } from '../auth/credentialStore';
import { writeFileAtomically } from '../files/writing';

const MAX_PER_ACCOUNT = 50;
/**
 * A name or failure message that is too long is cut, but a server address or stream key over
 * `field` is refused.
 */
const LONGEST = { name: 80, field: 500, failure: 160 };
const USED_AGAIN_AFTER_MS = 60_000;
const DEFAULT_NAME = 'Custom RTMP';
const DEFAULT_FAILURE = 'The broadcast to this destination was refused.';

const PLATFORMS: readonly SavedRtmpPlatform[] = ['rtmp', 'instagram', 'tiktok'];
const platformOf = (value: unknown): SavedRtmpPlatform => PLATFORMS.find((known) => known === value) ?? 'rtmp';

const REFUSALS: Record<SavedRtmpRefusal, string> = {
  NO_ACCOUNT: 'Sign in again, and then save it.',
  NO_ENCRYPTION:
    'This computer cannot encrypt saved keys, so none are saved. To save them, install or unlock GNOME Keyring or KWallet, then restart Studio.',
  INVALID: 'Its server address or stream key cannot be saved.',
  FULL: `${MAX_PER_ACCOUNT} destinations are saved already. Delete one of them first.`,
  NOT_STORED: 'The list of saved destinations cannot be read or written on this computer.',
  UNAUTHORIZED: 'Sign in again, and then save it.',
};
export const refuseSave = (code: SavedRtmpRefusal): SavedRtmpSaved => ({ ok: false, code, message: REFUSALS[code] });

/**
 * The two omitted fields depend on whether the key can be decrypted now, so they are worked out at
 * each reading and not stored.
 */
type Entry = Omit<SavedRtmpItem, 'keyHint' | 'keyReadable'> & { key: string };
type Accounts = Record<string, unknown>;
type Content = { kind: 'read'; accounts: Accounts } | { kind: 'damaged' } | { kind: 'unreadable' };
type Address = { rtmpUrl: string; streamKey: string };

const isAccountId = (accountId: string): boolean => /^[\w-]{1,64}$/.test(accountId);
/**
 * Matches the 8 random bytes that `save` writes as 16 hex digits. An empty id fails, which sends
 * `save` on to its search by address.
 */
const isEntryId = (id: string): boolean => /^[\da-f]{16}$/.test(id);

/**
 * Rebuilds an entry from known fields only, so extra fields in the file are dropped when this
 * account's list is next written.
 */
const entryOf = (stored: Fields): Entry => ({
  id: textOf(stored.id),
  name: textOf(stored.name),
  rtmpUrl: textOf(stored.rtmpUrl),
  platform: platformOf(stored.platform),
  key: textOf(stored.key),
  savedAt: textOf(stored.savedAt),
  lastUsedAt: textOf(stored.lastUsedAt),
  lastFailedAt: textOf(stored.lastFailedAt),
  lastFailure: textOf(stored.lastFailure),
});
const entriesOf = (accounts: Accounts, accountId: string): Entry[] => {
  // Looks only at the object's own properties, because an id such as `constructor` is a valid
  // account id and would otherwise reach an inherited member.
  const stored = Object.hasOwn(accounts, accountId) ? accounts[accountId] : [];
  return Array.isArray(stored) ? stored.filter(isRecord).map(entryOf) : [];
};

const cleanInput = (input: unknown) => {
  const given = fieldsOf(input);
  const name = textOf(given.name).trim();
  const rtmpUrl = textOf(given.rtmpUrl).trim();
  const streamKey = textOf(given.streamKey).trim();
  // A truncated key must not be saved. It would fail at the next broadcast, when nobody remembers why.
  const isUsable =
    /^rtmps?:\/\/\S+$/i.test(rtmpUrl) && streamKey && Math.max(rtmpUrl.length, streamKey.length) <= LONGEST.field;
  // The name may still be empty here. `save` then falls back to the old name or the default.
  return isUsable
    ? { name: name.slice(0, LONGEST.name), rtmpUrl, streamKey, platform: platformOf(given.platform) }
    : undefined;
};

type Given = { file: string; cipher: SecretCipher; log: (line: string) => void; now?: () => number };

/**
 * Stores servers and stream keys, with one list for each account. In the file, the keys are encrypted by the operating
 * system. Each operation reads the file again, and completes without a pause.
 */
export const createSavedRtmpStore = ({ file, cipher, log, now = Date.now }: Given) => {
  // Only a missing file may count as empty. Text that is not JSON, or has no `accounts` record, is
  // damaged, and other read errors give unreadable.
  const read = (): Content => {
    let text = '';
    try {
      text = readFileSync(file, 'utf8');
    } catch (error) {
      return (error as NodeJS.ErrnoException).code === 'ENOENT'
        ? { kind: 'read', accounts: {} }
        : { kind: 'unreadable' };
    }
    try {
      const { accounts } = fieldsOf(JSON.parse(text));
      return isRecord(accounts) ? { kind: 'read', accounts } : { kind: 'damaged' };
    } catch {
      return { kind: 'damaged' };
    }
  };
  // Damaged and unreadable content looks like no accounts. `remove` and `report` then find no
  // entry and stop before writing, but `save` can add one, so it must check the kind itself.
  const accountsOf = (content: Content): Accounts => (content.kind === 'read' ? content.accounts : {});
  const write = (accounts: Accounts, accountId: string, entries: Entry[]) =>
    writeFileAtomically(file, JSON.stringify({ v: 1, accounts: { ...accounts, [accountId]: entries } }));

  /** Empty when the key is damaged, or was encrypted by another user of this computer. */
  const decrypted = ({ key }: Entry): string => {
    try {
      return cipher.isAvailable() ? cipher.decrypt(Buffer.from(key, 'base64')) : '';
    } catch {
      return '';
    }
  };
  // Both callers pass a key that is not empty, so an entry whose key cannot be decrypted, and thus
  // reads as empty, does not match. The address is compared first, which spares decrypting the
  // keys of other servers.
  const isAt =
    ({ rtmpUrl, streamKey }: Address) =>
    (entry: Entry): boolean =>
      entry.rtmpUrl === rtmpUrl && decrypted(entry) === streamKey;
  // Takes the encrypted key out and puts a hint in its place: `hall-key` becomes `••••-key`. An
  // unreadable key gives an empty hint.
  const shown = (entry: Entry): SavedRtmpItem => {
    const { key: _encrypted, ...item } = entry;
    const streamKey = decrypted(entry);
    return { ...item, keyHint: streamKey && `••••${streamKey.slice(-4)}`, keyReadable: streamKey !== '' };
  };
  const timeNow = () => new Date(now()).toISOString();

  return {
    available: cipher.isAvailable,

    list: (accountId: string): SavedRtmpItem[] =>
      isAccountId(accountId) ? entriesOf(accountsOf(read()), accountId).map(shown) : [],

    streamKeys: (accountId: string): string[] =>
      isAccountId(accountId) ? entriesOf(accountsOf(read()), accountId).map(decrypted) : [],

    save: (accountId: string, input: unknown, id = ''): SavedRtmpSaved => {
      if (!isAccountId(accountId)) return refuseSave('NO_ACCOUNT');
      if (!cipher.isAvailable()) return refuseSave('NO_ENCRYPTION');
      const given = cleanInput(input);
      if (!given) return refuseSave('INVALID');
      const content = read();
      if (content.kind === 'unreadable') return refuseSave('NOT_STORED');

      const accounts = accountsOf(content);
      const entries = entriesOf(accounts, accountId);
      // The id wins, so an entry can be given a new address or key. Without a matching id, an
      // entry with the same address and key is updated, so saving the same destination twice adds
      // nothing.
      const old = (isEntryId(id) && entries.find((entry) => entry.id === id)) || entries.find(isAt(given));
      if (!old && entries.length >= MAX_PER_ACCOUNT) return refuseSave('FULL');
      // An entry found by its id may have had another address or key, and its last failure says
      // nothing about the new one.
      const isSameTarget = old !== undefined && isAt(given)(old);
      const { name, rtmpUrl, streamKey, platform } = given;
      try {
        // Encrypting comes before the damaged file is renamed, so if it throws, that file stays
        // where it is. An edit keeps the id and the first `savedAt`, and an empty stored name or
        // date is filled in.
        const saved: Entry = {
          id: old?.id ?? randomBytes(8).toString('hex'),
          name: name || old?.name || DEFAULT_NAME,
          rtmpUrl,
          platform,
          key: Buffer.from(cipher.encrypt(streamKey)).toString('base64'),
          savedAt: old?.savedAt || timeNow(),
          lastUsedAt: old?.lastUsedAt ?? '',
          lastFailedAt: isSameTarget ? old.lastFailedAt : '',
          lastFailure: isSameTarget ? old.lastFailure : '',
        };
        if (content.kind === 'damaged') {
          // The damaged file may still contain the keys of every account. Somebody can recover them by hand.
          renameSync(file, `${file}.damaged-${now()}`);
          log('the list of saved destinations was damaged and has been set aside');
        }
        // An edited entry keeps its position and a new one goes to the end. Comparing by identity
        // works because `old` was taken from this same array.
        write(accounts, accountId, old ? entries.map((entry) => (entry === old ? saved : entry)) : [...entries, saved]);
        return { ok: true, item: shown(saved) };
      } catch (error) {
        log(`a saved destination could not be written: ${messageOf(error)}`);
        return refuseSave('NOT_STORED');
      }
    },

    reveal: (accountId: string, id: string): SavedRtmpDestination | undefined => {
      if (!isAccountId(accountId)) return undefined;
      const entry = entriesOf(accountsOf(read()), accountId).find((one) => one.id === id);
      // Undefined for an unknown id and empty for an unreadable key. Both end as undefined, so no
      // destination is returned without its key.
      const streamKey = entry && decrypted(entry);
      return streamKey ? { name: entry.name, rtmpUrl: entry.rtmpUrl, platform: entry.platform, streamKey } : undefined;
    },

    remove: (accountId: string, id: string): boolean => {
      if (!isAccountId(accountId) || !isEntryId(id)) return false;
      const accounts = accountsOf(read());
      const entries = entriesOf(accounts, accountId);
      const kept = entries.filter((entry) => entry.id !== id);
      // Nothing was removed, so the file is not written again.
      if (kept.length === entries.length) return false;
      write(accounts, accountId, kept);
      return true;
    },

    /** Records how a broadcast to this server went. The caller knows the address, but not the id in this list. */
    report: (accountId: string, outcome: Address & { ok: boolean; message: string }): boolean => {
      // Trimmed in the same way as on saving, or an address with spaces around it would not match
      // its entry.
      const address = { rtmpUrl: outcome.rtmpUrl.trim(), streamKey: outcome.streamKey.trim() };
      if (!isAccountId(accountId) || !address.rtmpUrl || !address.streamKey) return false;
      const accounts = accountsOf(read());
      const entries = entriesOf(accounts, accountId);
      const known = entries.find(isAt(address));
      if (!known) return false;
      // With a last use at 10:00:00.000, a success at 10:00:59.999 is skipped and one at
      // 10:01:00.000 is written. An entry that was never used has an empty date, which parses to
      // NaN. The comparison is then false, so its first success is written.
      const isKnownToWork = !known.lastFailedAt && now() - Date.parse(known.lastUsedAt) < USED_AGAIN_AFTER_MS;
      if (outcome.ok && isKnownToWork) return true;
      // A success clears the failure, while a failure leaves `lastUsedAt` at the last broadcast
      // that worked.
      const remembered = outcome.ok
        ? { lastUsedAt: timeNow(), lastFailedAt: '', lastFailure: '' }
        : {
            lastFailedAt: timeNow(),
            lastFailure: outcome.message.trim().slice(0, LONGEST.failure) || DEFAULT_FAILURE,
          };
      write(
        accounts,
        accountId,
        entries.map((entry) => (entry === known ? { ...entry, ...remembered } : entry)),
      );
      return true;
    },
  };
};
