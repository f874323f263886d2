/*
 * Pins down what records.ts lets into a project folder name, a project file and a preset. Typed
 * names go through sanitizeProjectName, while whole files go through checkProjectManifest or
 * checkPreset, whose errors are matched as one joined string.
 */
import { expect, test } from 'vitest';
import { checkPreset, checkProjectManifest, makePresetRecord, sanitizeProjectName } from './records';

/**
 * One visible character made of three code points. It takes 4 + 3 + 4 = 11 bytes in UTF-8, so 23
 * of them (253 bytes) fit into 255 and a 24th does not.
 */
const EMOJI = '\u{1f469}\u200d\u{1f680}';

test.each([
  ['  My: Show?  ', 'My Show'],
  ['con', 'con Project'],
  ['.. . ', 'Untitled Project'],
  ['..hidden', 'hidden'],
  ['a'.repeat(100), 'a'.repeat(80)],
  [`${'a'.repeat(78)}. more`, 'a'.repeat(78)],
  ['\u{1f600}'.repeat(80), '\u{1f600}'.repeat(63)],
  [EMOJI.repeat(80), EMOJI.repeat(23)],
])('a project called %j gets the folder %j', (typed, folder) => expect(sanitizeProjectName(typed)).toBe(folder));

const manifest = { projectSchemaVersion: 1, name: 'Show', presets: [] };

// The patterns are anchored at both ends, so they also prove what is not reported: the file of
// schema 2 has a wrong presets field too, but only its version is named.
test.each([
  [
    { ...manifest, projectSchemaVersion: 2, presets: 3 },
    /^project was created by a newer version .* \(schema 2 > 1\)$/,
  ],
  [{ ...manifest, presets: [{ id: 'a', streamKey: 'k' }] }, /^manifest contains .*: presets\[0\]\.streamKey$/],
  [{ name: ' ' }, /^missing or invalid projectSchemaVersion; missing project name; presets must be an array$/],
  [[], /^manifest is not an object$/],
])('a project file like %j is refused', (file, reason) => {
  const checked = checkProjectManifest(file);
  expect('errors' in checked ? checked.errors.join('; ') : '').toMatch(reason);
});

test('an asset outside of its project is left out, and the rest stays', () => {
  const assets = ['assets/../../etc', 'assets\\images\\a.png', 'assets/images/a.png'].map((path) => ({ path }));
  expect(checkProjectManifest({ ...manifest, assets })).toMatchObject({
    value: { assets: [{ path: 'assets/images/a.png' }] },
  });
});

test('nothing secret goes into a preset, and a channel may be called whatever the operator likes', () => {
  // "User" and "Token" are forbidden as field names, but here they are names below channels and
  // sourceCustomNames.
  const workspace = { channels: { User: { gain: 75 }, Token: { gain: 1 } }, sourceCustomNames: { user: 'Ada' } };
  const preset = makePresetRecord({ id: 'a', name: 'Evening', workspace });
  expect(checkPreset(preset)).toMatchObject({ value: { name: 'Evening', workspace } });
  const leaking = { ...workspace, channels: { Mic: { password: 'x' } } };
  expect(() => makePresetRecord({ id: 'a', name: 'Evening', workspace: leaking })).toThrow('channels.Mic.password');
});
