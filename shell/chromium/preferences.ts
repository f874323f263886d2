import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/**
 * What the browser offers on its own. It would lay its question over the Studio, and it has no keyring here: a password
 * that it saves could be read by anybody who copies the profile.
 */
const KEEPS_NOTHING_TYPED = {
  credentials_enable_service: false,
  autofill: { profile_enabled: false, credit_card_enabled: false },
};

/** For a browser that does not run yet: it writes the file itself and has no switch for these. */
export const forbidSavingWhatIsTyped = (profileFolder: string): void => {
  const file = join(profileFolder, 'Default', 'Preferences');
  let preferences: Record<string, unknown> = {};
  try {
    preferences = JSON.parse(readFileSync(file, 'utf8'));
  } catch {
    // The first start, or a file that the browser will replace as well.
  }
  if (preferences.credentials_enable_service === false) return;
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(file, JSON.stringify({ ...preferences, ...KEEPS_NOTHING_TYPED }));
};
