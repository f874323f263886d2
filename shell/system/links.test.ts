/*
 * Compares desktop entries as text, but runs the starter script in a real shell, where a quoting
 * mistake would change the printed arguments.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { desktopEntry, linkStarter } from './links';

const SCHEME = { name: 'Studio', scheme: 'varnelo-studio', icon: '/opt/studio/icon.png' };

test('the command of a link scheme needs no quotes if its folder has no special characters', () => {
  const entry = desktopEntry(SCHEME, '/home/ines/.local/share/varnelo-studio/open-link');
  expect(entry).toContain('Exec=/home/ines/.local/share/varnelo-studio/open-link %u\n');
  expect(entry).toContain('Icon=/opt/studio/icon.png\n');
  expect(entry).toContain('MimeType=x-scheme-handler/varnelo-studio;');
  // Escaping happens twice: the quote and the dollar sign each get one backslash, which is then
  // doubled.
  expect(desktopEntry(SCHEME, '/home/a "b" 100%/$c')).toContain('Exec="/home/a \\\\"b\\\\" 100%%/\\\\$c" %u\n');
});

test('the arguments of the command and the link are passed unchanged', () => {
  const words = ['my node', "it's", '$HOME', '`ls`', '%u'];
  const starter = linkStarter(['/usr/bin/printf', '%s|', ...words]);
  // The shell takes "open-link" as $0, so "$@" holds only the link.
  const said = execFileSync('/bin/sh', ['-c', starter, 'open-link', 'varnelo-studio://a?b&c'], { encoding: 'utf8' });
  // printf repeats its format for each argument, so a bar also follows the last one.
  expect(said).toBe([...words, 'varnelo-studio://a?b&c', ''].join('|'));
});
