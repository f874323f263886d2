import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** The browser must not offer what browsers offer: to keep passwords and addresses, or to translate the page. */
const WANTED = {
  credentials_enable_service: false,
  profile: { password_manager_enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  // Of an earlier version, which could be zoomed by accident.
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

/** Written before the browser starts: while it runs, the file is its own. */
export const writeBrowserPreferences = (profileFolder: string): void => {
  const folder = join(profileFolder, 'Default');
  const file = join(folder, 'Preferences');
  let known: Preferences = {};
  try {
    known = JSON.parse(readFileSync(file, 'utf8')) as Preferences;
  } catch {
    // The first start, or a file that the browser itself would throw away.
  }
  const temporary = `${file}.new`;
  // With a folder that cannot be made the browser would take the one of the person's own browser.
  mkdirSync(folder, { recursive: true });
  try {
    writeFileSync(temporary, JSON.stringify(merge(known, WANTED)));
    renameSync(temporary, file);
  } catch {
    // On a full disk the browser opens with what it has, and would lose even that to a file half written.
    rmSync(temporary, { force: true });
  }
};
