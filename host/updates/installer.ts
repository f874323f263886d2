/*
 * Turns the description of a release into one absolute HTTPS address with its SHA-512 text, or
 * into a reason for refusal.
 */
import { fieldsOf, firstText, textOf } from '../../bridge/reading';
import type { Installer } from './handOff';
import { withoutEndSlash } from './releaseFeed';
import type { UpdateRecord } from './updater';

const refused = (reason: string) => ({ ok: false, reason }) as const;

/**
 * Finds the address and checksum of the installer. The setup program downloads it by itself, so it needs a complete
 * address.
 */
export const findInstaller = (
  { version, files, path, sha512: ownDigest }: UpdateRecord,
  feedBase: string,
): { ok: true; installer: Installer } | { ok: false; reason: string } => {
  const listed = Array.isArray(files) ? files.map(fieldsOf) : [];
  // The first entry whose url ends in ".exe" wins, in any letter case. Without one, the path and
  // checksum of the release itself are used.
  const file = listed.find(({ url }) => /\.exe$/i.test(textOf(url)));
  const address = firstText(file?.url, path);
  const sha512 = firstText(file?.sha512, ownDigest);
  if (!address || !sha512) return refused('the update has no installer listed');
  // The slash keeps the last folder: "setup.exe" against ".../stable/" gives
  // ".../stable/setup.exe", but against ".../stable" it would replace "stable".
  const base = `${withoutEndSlash(feedBase)}/`;
  if (!URL.canParse(address, base)) return refused('bad installer address');
  const { protocol, href } = new URL(address, base);
  if (protocol !== 'https:') return refused('the installer address must use HTTPS');
  return { ok: true, installer: { version: String(version ?? ''), url: href, sha512 } };
};
