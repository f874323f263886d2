/*
 * Sets up a scripted default browser in a home folder, so that programs there which open a web
 * address start it instead of a real one. The desktop entry and the defaults list lead to a shell
 * wrapper, which runs the script in a process of its own. The test and that process share just the
 * `choice` file, which the script reads when it starts, so a new choice counts for the next page
 * that is opened.
 */
import { chmodSync, mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/** The choice of a person on a provider's page. */
type Choice = 'allow' | 'decline' | 'close';

/** Goes through the pages like a person, and opens the link at their end. */
const PROGRAM = `
import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
const address = process.argv[2];
const answer = readFileSync(new URL('choice', import.meta.url), 'utf8');
const page = await (await fetch(address)).text();
if (answer !== 'close') {
  const fields = [...page.matchAll(/name="(\\w+)" value="([^"]*)" required/g)].map(([, name, value]) => [name, value]);
  const body = new URLSearchParams([...fields, ['state', new URL(address).searchParams.get('state')], ['answer', answer]]);
  const last = await (await fetch(new URL('/consent', address), { method: 'POST', body })).text();
  const link = last.match(/href="(varnelo-studio:[^"]+)"/)[1];
  const plain = link.replace(/&#(\\d+);/g, (_all, code) => String.fromCharCode(code));
  spawn('xdg-open', [plain], { stdio: 'ignore' });
}
`;

/** Gives a computer a default browser. Studios that start there find it. */
export const installBrowser = (home: string) => {
  const folder = join(home, 'browser');
  const applications = join(home, '.local', 'share', 'applications');
  for (const needed of [folder, applications, join(home, '.config')]) mkdirSync(needed, { recursive: true });
  const program = join(folder, 'browser');
  writeFileSync(join(folder, 'browser.mjs'), PROGRAM);
  // A desktop entry starts a program, so this wrapper runs the script with the same Node as the
  // tests and passes the address on.
  writeFileSync(program, `#!/bin/sh\nexec '${process.execPath}' '${folder}/browser.mjs' "$@"\n`);
  chmodSync(program, 0o755);
  const types = ['http', 'https'].map((scheme) => `x-scheme-handler/${scheme}`);
  const entry = ['Type=Application', 'Name=Browser', `Exec=${program} %u`, `MimeType=${types.join(';')};`];
  writeFileSync(join(applications, 'browser.desktop'), ['[Desktop Entry]', ...entry, ''].join('\n'));
  const defaults = types.map((type) => `${type}=browser.desktop`);
  writeFileSync(join(home, '.config', 'mimeapps.list'), ['[Default Applications]', ...defaults, ''].join('\n'));
  const choose = (choice: Choice) => writeFileSync(join(folder, 'choice'), choice);
  // The script reads this file before it fetches the page and would fail without it.
  choose('allow');
  return { choose };
};
