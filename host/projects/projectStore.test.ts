/*
 * These tests run the project store on real folders and files, because its rules concern links,
 * pipes, damaged files and leftovers. Each test gets its own temporary home with an Assets folder,
 * and the store adds Projects beside it. Most tests first create the project "Show", then change
 * its files directly, as a crash or another computer would. After that they call the store again
 * and check both its answer and what is on the disk.
 */
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  truncateSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { createImageLibrary } from '../assets/imageLibrary';
import { png } from '../testing/pictures.fixture';
import { createProjectStore } from './projectStore';

let home = '';
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'varnelo-projects-'));
  mkdirSync(join(home, 'Assets'));
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

const inHome = (...names: string[]) => join(home, ...names);
const inShow = (...names: string[]) => inHome('Projects', 'Show', ...names);
const read = (path: string) => readFileSync(path, 'utf8');

/**
 * Takes the folders as functions, so the store and the library look up the paths under the current
 * home when they need them.
 */
const open = () => {
  const library = createImageLibrary({ assetsDir: () => inHome('Assets'), libraryFile: () => inHome('library.json') });
  return createProjectStore({
    projectsDir: () => inHome('Projects'),
    library,
    appVersion: '1.0',
    log: { info: () => true },
  });
};
/**
 * These are the smallest values that the tests need. The preset id "evening" puts its file at
 * presets/evening.json, a path that later tests rely on.
 */
const MANIFEST = { projectSchemaVersion: 1, name: 'Show', presets: [], assets: [] };
const PRESET = { presetSchemaVersion: 1, id: 'evening', name: 'Evening', workspace: {} };
const PICTURE = { path: 'assets/images/logo.png', fileName: 'logo.png', kind: 'image' } as const;

/**
 * Creating the project also creates its presets and assets/images folders, so the tests can write
 * into them directly.
 */
const withShow = async () => {
  const store = open();
  await store.createProject('Show', MANIFEST);
  return store;
};

test('a project from another computer adds its pictures to the library, once each', async () => {
  const store = await withShow();
  writeFileSync(inHome('Assets', '1-logo.png'), 'picture');
  const dataUrl = `data:image/png;base64,${Buffer.from('drawn').toString('base64')}`;
  // The three assets cover a file on the disk, a picture given as a data URL, and a file that does
  // not exist. The last one is reported by name, but does not stop the save.
  const saved = await store.savePreset('Show', PRESET, [
    { ...PICTURE, filePath: inHome('Assets', '1-logo.png') },
    { ...PICTURE, path: 'assets/images/old.png', fileName: 'old', dataUrl },
    { ...PICTURE, path: 'assets/images/gone.png', fileName: 'gone.png', filePath: inHome('Assets', 'gone.png') },
  ]);
  expect(saved.unreadable).toEqual(['gone.png']);

  // Without the Assets folder, the pictures can only come from the copies inside the project. This
  // is the situation on another computer.
  rmSync(inHome('Assets'), { recursive: true });
  expect(await store.loadPreset('Show', 'evening')).toMatchObject({ preset: { name: 'Evening' } });
  // Somebody else's project may contain a picture so large that it would stop the show.
  writeFileSync(inShow('assets', 'images', 'wall.png'), png(12000, 12000));
  // One path has no file, and the other leads to the picture of 12000 by 12000 pixels. Both must
  // be left out of the answer without an error.
  const missing = ['assets/no.png', 'assets/images/wall.png'].map((path) => ({ ...PICTURE, path }));
  const wanted = [PICTURE, { path: 'assets/images/old.png', fileName: 'old' }, ...missing];
  const { files } = await store.takeAssets('Show', wanted);
  expect(Object.values(files).map(read)).toEqual(['picture', 'drawn']);
  // A second request must give the same paths. New copies would have other names and would fill
  // the library each time a project is opened.
  expect(await store.takeAssets('Show', wanted)).toEqual({ files });
  expect(readdirSync(inHome('Assets'))).toHaveLength(2);
  expect(JSON.parse(read(inHome('library.json'))).names.sort()).toEqual(readdirSync(inHome('Assets')).sort());
});

test('LUTs are copied with a project, but not listed as pictures', async () => {
  const store = await withShow();
  // The file name "Apply LUT" has no extension, so the kind of file can only be seen from the
  // path.
  const table = { path: 'assets/filters/warm.cube', fileName: 'Apply LUT', kind: 'media' } as const;
  writeFileSync(inHome('Assets', '1-warm.cube'), 'table');
  await store.savePreset('Show', PRESET, [{ ...table, filePath: inHome('Assets', '1-warm.cube') }]);
  rmSync(inHome('Assets'), { recursive: true });
  const { files } = await store.takeAssets('Show', [table]);
  expect(read(files[table.path] ?? '')).toBe('table');
  // The table is copied to the library's folder, but the list of pictures is not even created.
  expect(existsSync(inHome('library.json'))).toBe(false);
});

test('a manipulated project cannot access files outside its folder', async () => {
  const store = await withShow();
  const outside = inHome('private.json');
  writeFileSync(outside, JSON.stringify({ ...PRESET, secret: true }));
  writeFileSync(inHome('private.png'), 'private');
  symlinkSync(outside, inShow('presets', 'linked.json'));
  symlinkSync(inHome('private.png'), inShow('assets', 'images', 'logo.png'));
  symlinkSync(home, inShow('assets', 'elsewhere'));
  symlinkSync(home, inHome('Projects', 'Linked'));
  // The link has a temporary name for evening.json with this process's id. A save that wrote
  // through it would replace the content of private.json.
  symlinkSync(outside, inShow('presets', `evening.json.${process.pid}.tmp`));
  // Opening a pipe for reading can wait forever for a writer. As the calls wait for each other,
  // one such file could block all later requests.
  execFileSync('mkfifo', [inShow('presets', 'pipe.json')]);
  writeFileSync(inShow('presets', 'huge.json'), '{}');
  // Truncating to a larger size lengthens the file. 17 MiB is just above the limit of 16 MiB for
  // JSON files.
  truncateSync(inShow('presets', 'huge.json'), 17 * 1024 * 1024);
  // The first path really leads to private.json: the three steps up go from presets to Show,
  // Projects and the home folder.
  const files = ['presets/../../../private.json', 'presets/linked.json', 'presets/pipe.json', 'presets/huge.json'];
  const presets = files.map((file, index) => ({ id: `${index}`, name: file, file }));
  await store.saveProject('Show', { ...MANIFEST, presets });

  for (const { id } of presets) await expect(store.loadPreset('Show', id)).rejects.toThrow(/outside|ordinary|large/);
  // Deleting must succeed for such entries too, or the operator could not get rid of them.
  // Removing a link removes only the link, so private.json must still be there.
  for (const { id } of presets) await store.deletePreset('Show', id);
  expect(read(outside)).toContain('secret');

  expect(await store.takeAssets('Show', [PICTURE, { ...PICTURE, path: 'assets/elsewhere/private.png' }])).toEqual({
    files: {},
  });
  const dataUrl = 'data:,mine';
  for (const path of ['assets/../../../private.png', '/private.png', 'assets/elsewhere/private.png'])
    await expect(store.savePreset('Show', PRESET, [{ ...PICTURE, path, dataUrl }])).rejects.toThrow(/Unsafe|outside/);
  // Here the path is allowed, but a link is in the picture's place. The save succeeds and must not
  // write through it.
  await store.savePreset('Show', PRESET, [{ ...PICTURE, dataUrl }]);
  expect(read(inHome('private.png'))).toBe('private');
  expect(read(outside)).toContain('secret');

  // The name "..hidden" is refused too, because the rule forbids two dots at the start of a name.
  for (const name of ['', '.', '..', '../Show', 'a\\b', '..hidden'])
    await expect(store.openProject(name)).rejects.toThrow('Invalid project name.');
  // "Linked" is a valid name, so only the check of the folder itself can refuse it.
  await expect(store.openProject('Linked')).rejects.toThrow('outside');
});

test('a project with an invalid id does not break the list', async () => {
  const store = await withShow();
  await store.createProject('Other', { ...MANIFEST, name: 'Other' });
  // Nested too deeply for any answer.
  const id = '['.repeat(100_000) + ']'.repeat(100_000);
  writeFileSync(inShow('project.json'), `{"name": "Show", "id": ${id}}`);
  const { projects } = await store.listProjects();
  // Turning the list into JSON would fail if the nested id were part of it. The project must stay
  // in the list, just without its id.
  expect(JSON.parse(JSON.stringify(projects))).toHaveLength(2);
});

test('a damaged project is reported, kept and copied aside once; the others work', async () => {
  const store = await withShow();
  await store.createProject('Other', { ...MANIFEST, name: 'Other' });
  writeFileSync(inShow('project.json'), '{"name": "Sh');
  mkdirSync(inHome('Projects', 'Empty'));
  // With the call below, the damaged file is read four times. One copy must be enough, because its
  // content stays the same.
  for (let count = 0; count < 3; count++) await store.listProjects();
  const { projects } = await store.listProjects();
  expect(Object.fromEntries(projects.map((row) => [row.folder, [row.unreadable, row.corrupt, row.missing]]))).toEqual({
    Other: [undefined, undefined, undefined],
    Show: [true, true, false],
    Empty: [true, false, true],
  });
  const [copy, ...more] = readdirSync(inShow('corrupt'));
  expect(more).toEqual([]);
  // The refused save reads the damaged file once more, and must name the copy that already exists.
  await expect(store.savePreset('Show', PRESET, [])).rejects.toMatchObject({
    message: expect.stringContaining('could not be read'),
    trouble: { corrupt: true, quarantinedTo: inShow('corrupt', copy ?? '') },
  });
  expect(read(inShow('project.json'))).toBe('{"name": "Sh');
});

test('the presets of a project whose own file is damaged are still there', async () => {
  const store = await withShow();
  await store.savePreset('Show', PRESET, []);
  writeFileSync(inShow('project.json'), '{"name": "Sh');
  // The name "Show" now comes from the folder, and the list of presets from the files in it.
  expect(await store.openProject('Show')).toMatchObject({ manifest: { name: 'Show', presets: [{ id: 'evening' }] } });
  expect(await store.loadPreset('Show', 'evening')).toMatchObject({ preset: { name: 'Evening' } });
  // This save writes the rebuilt manifest back, so it must contain the old preset as well as the
  // new one.
  await store.savePreset('Show', { ...PRESET, id: 'morning' }, []);
  expect(JSON.parse(read(inShow('project.json'))).presets).toHaveLength(2);
});

test('the next save removes files that a crash left, but not those of another computer', async () => {
  const store = await withShow();
  const left = ['project.json.7.tmp', 'presets/new.json.7.tmp', 'assets/images/logo.png.7.tmp'];
  for (const name of left) writeFileSync(inShow(name), '{');
  // Only the last two files become old, with a time one second after the start of 1970. The first
  // keeps its current time, so it counts as another computer's unfinished work.
  for (const name of left.slice(1)) utimesSync(inShow(name), 1, 1);
  await store.savePreset('Show', PRESET, []);
  expect(left.filter((name) => existsSync(inShow(name)))).toEqual(['project.json.7.tmp']);
});

test('a project that a newer Studio has changed is not overwritten', async () => {
  const store = await withShow();
  const newer = JSON.stringify({ ...MANIFEST, projectSchemaVersion: 2 });
  writeFileSync(inShow('project.json'), newer);
  const refused = 'project was created by a newer version of VarNelo Studio (schema 2 > 1)';
  await expect(store.savePreset('Show', PRESET, [])).rejects.toThrow(refused);
  // Renaming also writes the manifest, so it must be refused before the folder moves.
  await expect(store.renameProject('Show', 'Gala', 'Gala')).rejects.toThrow(refused);
  expect(read(inShow('project.json'))).toBe(newer);
});

test('presets can be renamed, copied and deleted, even concurrently', async () => {
  const store = await withShow();
  // Each save reads the manifest and writes it back with one more entry. If they overlapped, one
  // could overwrite the entry of another.
  await Promise.all(['a', 'b', 'c'].map((id) => store.savePreset('Show', { ...PRESET, id, name: id }, [])));
  await store.renamePreset('Show', 'a', 'Morning');
  await store.duplicatePreset('Show', 'a', 'd', '');
  const { manifest } = await store.deletePreset('Show', 'b');
  const names = (manifest as { presets: { name: string }[] }).presets.map(({ name }) => name);
  // A renamed preset keeps its place, and a copy goes to the end. The empty name given for the
  // copy became "Morning copy".
  expect(names).toEqual(['Morning', 'c', 'Morning copy']);
  expect(existsSync(inShow('presets', 'b.json'))).toBe(false);

  await store.createProject('Other', MANIFEST);
  await expect(store.createProject('Show', MANIFEST)).rejects.toMatchObject({ trouble: { code: 'EXISTS' } });
  await expect(store.renameProject('Show', 'Other', 'Other')).rejects.toMatchObject({ trouble: { code: 'EXISTS' } });
  await store.renameProject('Show', 'Gala', 'Gala');
  await expect(store.openProject('Show')).rejects.toThrow('This project is no longer there.');
  expect(await store.loadPreset('Gala', 'd')).toMatchObject({ preset: { name: 'Morning copy' } });
});
