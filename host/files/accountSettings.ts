import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { fieldsOf } from '../../bridge/reading';
import { writeFileAtomically } from './writing';

export const STUDIO_ACCOUNT_FILE = 'varnelo-studio-account.json';

export type StudioConfig = { studioFilesPath?: unknown; recordingFolder?: unknown; [field: string]: unknown };

export type AccountSettings = {
  /** Chooses the account whose settings apply. An invalid or missing id means no account. */
  setAccount: (accountId: unknown) => void;
  account: () => string | undefined;
  readStudioConfig: () => StudioConfig;
  writeStudioConfig: (patch: StudioConfig) => boolean;
};

export const safeAccountId = (value: unknown): string | undefined => {
  const id = typeof value === 'string' || typeof value === 'number' ? String(value) : '';
  return /^[\w-]{1,64}$/.test(id) ? id : undefined;
};

const readRecord = (file: string): Record<string, unknown> => {
  try {
    return fieldsOf(JSON.parse(readFileSync(file, 'utf8')));
  } catch {
    return {};
  }
};

/** Stores the folders that each account has chosen on this computer. Without an account, nothing is read or written. */
export const createAccountSettings = (userDataFolder: string): AccountSettings => {
  const accountFile = join(userDataFolder, STUDIO_ACCOUNT_FILE);
  let account = safeAccountId(readRecord(accountFile).accountId);

  /** Changes that a full disk has refused. They apply until another account signs in. */
  let unsaved: StudioConfig = {};

  const studioConfigPath = () => (account ? join(userDataFolder, `varnelo-studio.${account}.json`) : undefined);
  const readStudioConfig = (): StudioConfig => {
    const path = studioConfigPath();
    return path ? { ...readRecord(path), ...unsaved } : {};
  };

  return {
    setAccount: (accountId) => {
      const next = safeAccountId(accountId);
      if (next !== account) unsaved = {};
      account = next;
      try {
        if (account) writeFileAtomically(accountFile, JSON.stringify({ accountId: account }));
        else rmSync(accountFile, { force: true });
      } catch {
        // The next launch then starts without a remembered account.
      }
    },
    account: () => account,
    readStudioConfig,
    writeStudioConfig: (patch) => {
      const path = studioConfigPath();
      if (!path) return false;
      try {
        writeFileAtomically(path, JSON.stringify({ ...readStudioConfig(), ...patch }, null, 2));
        unsaved = {};
        return true;
      } catch {
        unsaved = { ...unsaved, ...patch };
        return false;
      }
    },
  };
};
