/*
 * Checks in which order `copyTextToClipboard` tries the ways to the clipboard, and which error it
 * throws when none works. `pageWith` replaces the browser globals with stubs that log each attempt
 * into one array, which a case then compares with the order it expects. The stubs are global, so
 * they are removed after each test.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { copyTextToClipboard } from './copyTextToClipboard';

afterEach(() => vi.unstubAllGlobals());

/**
 * Without `host` the page has no host object at all. With `ok: false` the host is there but
 * refuses.
 */
type Ways = { host?: { ok: boolean; message?: string }; page: boolean; command: boolean };

/** A page in which only some ways to the clipboard work. */
const pageWith = ({ host, page, command }: Ways) => {
  // Returned while still empty and filled during the copying, so it has to be read afterwards.
  const tried: string[] = [];
  const writeText = async () => {
    tried.push('host');
    return host;
  };
  vi.stubGlobal('window', { varnelo: host && { clipboard: { writeText } } });
  vi.stubGlobal('navigator', {
    clipboard: {
      writeText: async () => {
        tried.push('page');
        if (!page) throw new Error('NotAllowedError');
      },
    },
  });
  // The code under test uses `instanceof HTMLElement`, which would throw where that global is not
  // defined.
  vi.stubGlobal('HTMLElement', class {});
  vi.stubGlobal('document', {
    activeElement: null,
    body: { append: () => {} },
    createElement: () => ({ style: {}, select: () => {}, remove: () => {} }),
    execCommand: () => {
      tried.push('command');
      return command;
    },
  });
  return tried;
};

const TOO_LARGE = { ok: false, message: 'The copied text is too large.' };

test.each<{ name: string; ways: Ways; tried: string[]; failure?: string }>([
  { name: 'the host writes', ways: { host: { ok: true }, page: true, command: true }, tried: ['host'] },
  { name: 'the page helps out', ways: { host: TOO_LARGE, page: true, command: true }, tried: ['host', 'page'] },
  { name: 'the page has no permission', ways: { page: false, command: true }, tried: ['page', 'command'] },
  {
    name: 'the reason of the host is reported',
    ways: { host: TOO_LARGE, page: false, command: false },
    tried: ['host', 'page', 'command'],
    failure: 'The copied text is too large.',
  },
  {
    name: 'a browser refuses',
    ways: { page: false, command: false },
    tried: ['page', 'command'],
    failure: 'Clipboard is not available in this browser.',
  },
])('copying: $name', async ({ ways, tried, failure }) => {
  const seen = pageWith(ways);
  const copied = copyTextToClipboard('rtmp://stage');
  // Waits until the copying has settled. Compared earlier, `seen` could lack the later attempts.
  await (failure ? expect(copied).rejects.toThrow(failure) : expect(copied).resolves.toBeUndefined());
  expect(seen).toEqual(tried);
});

test('an empty text cannot be copied', async () => {
  // Needs no stubs, because an empty text is rejected before any global is used.
  await expect(copyTextToClipboard('')).rejects.toThrow('There is no text to copy.');
});
