/*
 * Keeps the areas of Studio in layers by reading their source code as text. The first check holds
 * AREAS against the folders that exist, since the second relies on its order. The second resolves
 * each relative import and collects one sentence for each that goes sideways, upwards or past an
 * `index.ts`.
 */
import { expect, test } from 'vitest';

/** From the bottom to the top. An area may import only the areas before it, and only through their `index.ts`. */
const AREAS = [
  'filters',
  'composition',
  'drawing',
  'runtime',
  'selection',
  'logs',
  'scenes',
  'watermark',
  'account',
  'feeds',
  'capture',
  'webOverlays',
  'remote',
  'program',
  'sound',
  'media',
  'systems',
  'persistence',
  'webrtc',
  'destinations',
  'chat',
  'broadcast',
  'recording',
  'guests',
  'contributor',
  'sources',
  'teleprompter',
  'editor',
  'webinar',
  'projects',
  'support',
  'news',
  'workspace',
  'settings',
  'deviceSetup',
  'handle',
  'usage',
];

/**
 * The pattern asks for a folder, so files directly in `src/studio` are not read.
 */
const files = import.meta.glob<string>('./*/**/*.{ts,tsx}', { query: '?raw', import: 'default', eager: true });
/**
 * Only single-quoted paths that begin with a dot match, so packages are skipped.
 */
const IMPORT = /(?:\bfrom |\bimport |\bimport\(|\bnew URL\()'(\.[^']+)'/g;
/** Tests and fixtures may import any area, because they build a whole state. */
const isForTests = (file: string): boolean => /\.(test|fixture)\.tsx?$/.test(file);

const faultOf = (file: string, specifier: string): string | undefined => {
  // './chat/a.ts' becomes ['src', 'studio', 'chat', 'a.ts'], so the third part is the area.
  const partsOf = (path: string) => new URL(path, 'file:///src/studio/').pathname.split('/').slice(1);
  const [, , own = ''] = partsOf(file);
  const [root, studio, area = '', ...inside] = partsOf(`${file}/../${specifier}`);
  if (root !== 'src' || studio !== 'studio' || area === own) return undefined;
  // This comes before the exception for tests, so they, too, must go through `index.ts`.
  if (inside.length > 0) return `${file} reaches into ${area}`;
  // Without `includes`, an unknown name would have the index -1 and count as beneath every area.
  const isBeneath = AREAS.includes(area) && AREAS.indexOf(area) < AREAS.indexOf(own);
  return isBeneath || isForTests(file) ? undefined : `${file} imports ${area}, which is not beneath it`;
};

test('areas import only the areas beneath them, through index.ts', () => {
  // `toSorted` copies. Sorting AREAS in place would destroy the order that `faultOf` needs.
  expect([...new Set(Object.keys(files).map((file) => file.split('/')[1]))].sort()).toEqual(AREAS.toSorted());
  const faults = Object.entries(files).flatMap(([file, text]) =>
    [...text.matchAll(IMPORT)].flatMap(([, specifier = '']) => faultOf(file, specifier) ?? []),
  );
  expect(faults).toEqual([]);
});
