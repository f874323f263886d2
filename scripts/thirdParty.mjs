/**
 * `node scripts/thirdParty.mjs` writes the licences of the installed packages into `THIRD-PARTY.md`, below the part that
 * is written by hand. Run it after you have added, removed or updated a package. With `--check`, it changes nothing,
 * and fails if the file is out of date.
 */

import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { needPackages } from './environment.mjs';

needPackages();

const FILE = 'THIRD-PARTY.md';
const HEADING = '## Packages\n';
const CREDIT = /^\s*copyright\b.*(\d{4}|\(c\))/i;
/** Long texts, of which some packages have a shorter copy or none. */
const KNOWN = { 'Apache-2.0': /^\s*Apache License/i, 'MPL-2.0': /^\s*Mozilla Public License/i };

/** @typedef {{ name: string, licence: string, text: string }} Notice */

/** @param {string} text */
const withoutCredits = (text) =>
  text
    .split('\n')
    .filter((line) => !CREDIT.test(line))
    .join('\n')
    .replace(/^\W*(the )?mit licen[cs]e( \(mit\)|\))?/i, '')
    .trim();

/** Texts that differ only in whom they credit, in their line breaks or in their punctuation have the same key.
 * @param {Notice} notice */
const keyOf = ({ licence, text }) =>
  Object.entries(KNOWN).find(([, start]) => start.test(text))?.[0] ??
  (text ? withoutCredits(text).toLowerCase().replace(/\W+/g, ' ').trim() : licence);

/** @param {string} folder @returns {Notice[]} */
const noticesOf = (folder) => {
  const { name, license } = JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));
  const licence = [license ?? 'MIT'].flat().join(' or ').replace('MPL 2.0', 'MPL-2.0');
  // Where a package leaves the choice between MIT and Apache, MIT is chosen.
  const files = readdirSync(folder).filter((file) => /^licen[cs]e/i.test(file) && !file.endsWith('.APACHE2'));
  const texts = files.map((file) => readFileSync(join(folder, file), 'utf8').replace(/-{9,}\s+Apache License.*/s, ''));
  return (texts.length > 0 ? texts : ['']).map((text) => ({ name, licence, text: text.trim() }));
};

/** @type {{ packages: Record<string, { dev?: boolean, devOptional?: boolean, optional?: boolean }> }} */
const { packages } = JSON.parse(readFileSync('package-lock.json', 'utf8'));
const folders = Object.entries(packages)
  // The optional ones are the compiled parts of others, for each kind of computer.
  .filter(([folder, { dev, devOptional, optional }]) => folder && !dev && !devOptional && !optional)
  .map(([folder]) => folder)
  .filter((folder) => !/\/(@types\/|undici-types$)/.test(folder));

/** @type {Map<string, Notice[]>} */
const groups = new Map();
for (const notice of folders.flatMap(noticesOf)) {
  const key = keyOf(notice);
  groups.set(key, [...(groups.get(key) ?? []), notice]);
}

/** @param {string} text */
const quoted = (text) => `\`\`\`text\n${text.replace(/[ \t\r]+$/gm, '')}\n\`\`\`\n`;

/** @param {Notice} notice */
const credited = ({ name, text }) => {
  const credits = text.split('\n').filter((line) => CREDIT.test(line));
  return [`- \`${name}\``, credits.map((line) => line.trim()).join('; ')].filter(Boolean).join(': ');
};

/** @param {[string, Notice[]]} group */
const section = ([key, notices]) => {
  const [first] = notices;
  if (!first) return '';
  if (notices.length === 1) return `### ${first.licence}: ${first.name}\n\n${quoted(first.text)}`;
  const title = key in KNOWN ? key : first.licence;
  const longest = notices.reduce((one, other) => (other.text.length > one.text.length ? other : one));
  return `### ${title}\n\n${notices.map(credited).join('\n')}\n\n${quoted(withoutCredits(longest.text))}`;
};

const before = readFileSync(FILE, 'utf8');
const [byHand] = before.split(HEADING);
const sections = [...groups].sort(([, one], [, other]) => other.length - one.length).map(section);
const now = `${byHand}${HEADING}\n${sections.join('\n')}`;
if (!process.argv.includes('--check')) writeFileSync(FILE, now);
else if (now !== before) {
  console.error(`${FILE} is out of date. \`node scripts/thirdParty.mjs\` updates it.`);
  process.exitCode = 1;
}
