/*
 * Keeps one JSON object in a file, with a list of device ids for each account id. Nothing is
 * cached: each call reads the file again, and a change replaces it whole.
 */
import { readFileSync } from 'node:fs';
import { fieldsOf } from '../../bridge/reading';
import { writeFileAtomically } from '../files/writing';

/**
 * Stores which plug-ins have signed in with which account. They must be signed out with it, however long ago that was.
 */
export const createPairedDevices = (file: string) => {
  const read = (): Record<string, unknown> => {
    try {
      return fieldsOf(JSON.parse(readFileSync(file, 'utf8')));
    } catch {
      // A missing or unreadable file counts as no pairings, so the first run needs no preparation.
      return {};
    }
  };
  const of = (accountId: string): string[] => {
    const found = read()[accountId];
    return Array.isArray(found) ? found.map(String) : [];
  };
  // The entries of other accounts are carried over, and only this account's list is replaced.
  const write = (accountId: string, deviceIds: readonly string[]) =>
    writeFileAtomically(file, JSON.stringify({ ...read(), [accountId]: deviceIds }));

  return {
    of,
    add: (accountId: string, deviceId: string): void => {
      const known = of(accountId);
      // A device that is already listed causes no write.
      if (!known.includes(deviceId)) write(accountId, [...known, deviceId]);
    },
    remove: (accountId: string, deviceId: string): void =>
      write(
        accountId,
        of(accountId).filter((known) => known !== deviceId),
      ),
  };
};
export type PairedDevices = ReturnType<typeof createPairedDevices>;
