/*
 * Checks both layers of escaping in a desktop entry: a quote first gains one backslash, then that
 * backslash is doubled.
 */
import { expect, test } from 'vitest';
import { desktopEntry } from './links';

test('the command of a link scheme keeps each argument whole, whatever stands in it', () => {
  const entry = desktopEntry('Studio', 'varnelo-studio', ['/opt/my node', 'a"b', '100%', '$HOME']);
  expect(entry).toContain('Exec="/opt/my node" "a\\\\"b" "100%%" "\\\\$HOME" %u\n');
  expect(entry).toContain('MimeType=x-scheme-handler/varnelo-studio;');
});
