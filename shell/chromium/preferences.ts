import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** Turns off what browsers offer but the Studio must not: saving passwords and addresses, and translating the page. */
const WANTED = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  // Removes zoom levels that an earlier version could set by accident.
  partition: { per_host_zoom_levels: undefined },
};

type Preferences = { [name: string]: unknown };
const isGroup = (value: unknown): value is Preferences =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

const merge = (known: Preferences, wanted: Preferences): Preferences => ({
  ...known,
  ...Object.fromEntries(
    Object.entries(wanted).map(([name, value]) => {
      const group = known[name];
      return [name, isGroup(value) ? merge(isGroup(group) ? group : {}, value) : value];
    }),
  ),
});

/** Call this before the browser starts. While it runs, it overwrites the file. */
export const writeBrowserPreferences = (profileFolder: string): void => {
  const folder = join(profileFolder, 'Default');
  const file = join(folder, 'Preferences');
  let known: Preferences = {};
  try {
    known = JSON.parse(readFileSync(file, 'utf8')) as Preferences;
  } catch {
    // This is the first start, or the browser would discard the file itself.
  }
  const temporary = `${file}.new`;
  // If this folder cannot be created, the browser would use the profile of the person's own browser.
  mkdirSync(folder, { recursive: true });
  try {
    writeFileSync(temporary, JSON.stringify(merge(known, WANTED)));
    renameSync(temporary, file);
  } catch {
    // On a full disk, the browser opens with the existing file. A half-written one would lose that, too.
    rmSync(temporary, { force: true });
  }
};
