import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createAccountSettings, safeAccountId } from './accountSettings';
import { createStudioFiles, isForeignUserProfilePath, STUDIO_SUBFOLDERS } from './studioFiles';
import { uniqueFilePath } from './writing';

/** Like a link to a network drive that is gone. */
vi.mock('node:fs/promises', async (importOriginal) => {
  const disk = await importOriginal<typeof import('node:fs/promises')>();
  const mkdir = (path: string, options: object) =>
    path.includes('hanging') ? new Promise(() => {}) : disk.mkdir(path, options);
  return { ...disk, mkdir };
});

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'varnelo-files-'));
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

const missingKey = () => {
  throw new Error('no such key');
};
const studio = (given: Partial<Parameters<typeof createStudioFiles>[0]> = {}) => {
  const settings = createAccountSettings(folder);
  const documentsFolder = join(folder, 'Documents');
  const files = createStudioFiles({
    userDataFolder: folder,
    homeFolder: '/home/ines',
    documentsFolder,
    settings,
    env: {},
    readInstallerKey: missingKey,
    ...given,
  });
  return { settings, files };
};

test.each([
  ['a-b_C9', 'a-b_C9'],
  ['', undefined],
  ['a.b', undefined],
  ['../x', undefined],
  ['x'.repeat(65), undefined],
  [null, undefined],
])('the account id %j is read as %j', (given, taken) => {
  expect(safeAccountId(given)).toBe(taken);
});

test('the folder that an account has chosen is found again, and its other settings survive', async () => {
  const first = studio();
  expect(first.settings.writeStudioConfig({ recordingFolder: '/r' })).toBe(false);
  first.settings.setAccount('ines');
  first.settings.writeStudioConfig({ recordingFolder: '/recordings' });
  await first.files.resolveRoot();
  const root = first.files.root();
  expect(root).toBe(join(folder, 'Documents', 'VarNelo Studio'));
  expect(readdirSync(root).sort()).toEqual([...STUDIO_SUBFOLDERS].sort());

  const next = studio();
  expect(next.settings.readStudioConfig()).toEqual({ recordingFolder: '/recordings', studioFilesPath: root });
  next.settings.setAccount(null);
  expect(existsSync(join(folder, 'varnelo-studio-account.json'))).toBe(false);
  expect(next.settings.readStudioConfig()).toEqual({});
});

test('each account has its own library, and the first one inherits the shared list', () => {
  const { settings, files } = studio();
  mkdirSync(join(folder, 'Library'));
  const listed = () => existsSync(files.webLibraryFile());
  writeFileSync(files.webLibraryFile(), '{}');
  const seen = ['ines', 'omar', 'ines'].map((account) => {
    settings.setAccount(account);
    return listed();
  });
  expect(seen).toEqual([true, false, true]);
});

test.each([
  { missing: "in another user's home", owner: 'anna', isKept: false },
  { missing: 'on a drive that is not connected', owner: 'ines', isKept: true },
])('the usual folder takes the place of one that is $missing, which stays chosen: $isKept', async (given) => {
  const { settings, files } = studio({ homeFolder: join(folder, 'ines') });
  writeFileSync(join(folder, given.owner), 'no folder');
  const stored = join(folder, given.owner, 'Drive', 'VarNelo Studio');
  const usual = join(folder, 'Documents', 'VarNelo Studio');
  settings.setAccount('ines');
  settings.writeStudioConfig({ studioFilesPath: stored });
  await files.resolveRoot();
  expect(files.root()).toBe(usual);
  expect(settings.readStudioConfig()).toEqual({ studioFilesPath: given.isKept ? stored : usual });
  expect(files.trouble()).toBe(
    given.isKept
      ? `${stored} is not there. Connect its drive, then start Studio again. Until then, new files go to ${usual}.`
      : '',
  );
});

test('a drive that hangs is replaced until the next start, and stays chosen', async () => {
  const { settings, files } = studio();
  settings.setAccount('ines');
  const hanging = join(folder, 'hanging', 'VarNelo Studio');
  settings.writeStudioConfig({ studioFilesPath: hanging });
  await files.resolveRoot();
  expect(files.trouble()).toContain(`${hanging} does not respond`);
  expect(files.projectsDir()).toBe(join(folder, 'Projects'));
  expect(settings.readStudioConfig()).toMatchObject({ studioFilesPath: hanging });
});

test('a settings file is replaced as a whole', () => {
  const { settings } = studio();
  settings.setAccount('ines');
  settings.writeStudioConfig({ studioFilesPath: '/one' });
  const open = readFileSync(join(folder, 'varnelo-studio.ines.json'), 'utf8');
  expect(JSON.parse(open)).toEqual({ studioFilesPath: '/one' });
  expect(readdirSync(folder).filter((name) => name.endsWith('.tmp'))).toEqual([]);
});

test('settings that a full disk has refused apply until another account signs in', () => {
  const { settings } = studio();
  settings.setAccount('ines');
  settings.writeStudioConfig({ recordingFolder: '/full', studioFilesPath: '/one' });
  // A folder of this name makes it impossible to write the file.
  const file = join(folder, 'varnelo-studio.ines.json');
  const stored = readFileSync(file);
  rmSync(file);
  mkdirSync(join(file, 'in the way'), { recursive: true });
  expect(settings.writeStudioConfig({ recordingFolder: '/other' })).toBe(false);
  rmSync(file, { recursive: true });
  writeFileSync(file, stored);
  expect(settings.readStudioConfig()).toEqual({ recordingFolder: '/other', studioFilesPath: '/one' });
  settings.setAccount('omar');
  settings.setAccount('ines');
  expect(settings.readStudioConfig().recordingFolder).toBe('/full');
});

test.each([
  ['C:\\Users\\Other\\Documents\\Studio', true],
  ['c:\\users\\public\\Studio', true],
  ['C:\\Users\\INES\\Studio', false],
  ['C:\\Users', false],
  ['D:\\Studio', false],
  ['C:\\Studio', false],
])('an installer folder at %s belongs to another user: %s', (path, foreign) => {
  expect(isForeignUserProfilePath(path, 'C:\\Users\\Ines')).toBe(foreign);
});

test('the older registry key is used when it is the only one', async () => {
  const target = join(folder, 'shared');
  const readInstallerKey = (key: string) =>
    key.includes('Vero') ? `\r\n${key}\r\n    studiofilespath    REG_SZ    ${target}\r\n\r\n` : missingKey();
  const { files } = studio({ readInstallerKey });
  await files.resolveRoot();
  expect(files.root()).toBe(target);
});

test('an isolated root does not change any setting', async () => {
  const target = join(folder, 'isolated');
  const { files, settings } = studio({ env: { VARNELO_E2E: '1', VARNELO_E2E_STUDIO_FILES_ROOT: ` ${target} ` } });
  settings.setAccount('ines');
  expect(files.snapshotsDir()).toBe(join(folder, 'VarNelo Snapshots'));
  await files.resolveRoot();
  expect(files.root()).toBe(target);
  expect(files.snapshotsDir()).toBe(join(target, 'Snapshots'));
  expect(settings.readStudioConfig()).toEqual({});
});

test('a file of the operator is never overwritten', () => {
  for (const name of ['clip.mp4', 'clip-1.mp4', 'notes']) writeFileSync(join(folder, name), '');
  expect(uniqueFilePath(folder, 'clip.mp4')).toBe(join(folder, 'clip-2.mp4'));
  expect(uniqueFilePath(folder, 'notes')).toBe(join(folder, 'notes-1'));
  expect(uniqueFilePath(folder, 'new.png')).toBe(join(folder, 'new.png'));
});
