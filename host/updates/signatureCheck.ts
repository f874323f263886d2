import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { UpdateAnswer } from '../../bridge/app/updates';

const QUOTE = /^['"]|['"]$/g;
const unquoted = (text: string): string => text.trim().replace(QUOTE, '').trim();

/** The publishers that a packaged build accepts. The file contains one name, or a list in one of two notations. */
export const publisherNamesFromUpdateYml = (text: string): string[] => {
  const lines = text.split(/\r?\n/);
  const start = lines.findIndex((line) => line.startsWith('publisherName:'));
  if (start < 0) return [];
  const value = unquoted(lines[start]?.slice('publisherName:'.length) ?? '');
  if (value && !['[]', 'null', '~'].includes(value)) {
    const names = value.startsWith('[') ? value.replace(/^\[|\]$/g, '').split(',') : [value];
    return names.map(unquoted).filter(Boolean);
  }
  const after = lines.slice(start + 1);
  const end = after.findIndex((line) => !/^\s+-\s/.test(line));
  return after
    .slice(0, end < 0 ? undefined : end)
    .map((line) => unquoted(line.replace(/^\s+-/, '')))
    .filter(Boolean);
};

const off = (reason: string): UpdateAnswer => ({ ok: false, reason: `updates are disabled: ${reason}` });

/**
 * Checks whether this build can verify the publisher of a downloaded installer. Without that, it would install anything
 * that a feed provides, so it gets no updater.
 */
export const packagedSignatureCheck = (platform: string, resourcesPath: string): UpdateAnswer => {
  if (platform === 'darwin') return { ok: true };
  if (platform !== 'win32') return off('this platform has no update signature check');
  if (!resourcesPath) return off('no packaged update configuration');
  let text = '';
  try {
    text = readFileSync(join(resourcesPath, 'app-update.yml'), 'utf8');
  } catch {
    // Without the file, there are no publisher names.
  }
  if (publisherNamesFromUpdateYml(text).length > 0) return { ok: true };
  return off('this build cannot verify an installer signature (no publisherName)');
};
