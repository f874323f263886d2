/*
 * Checks how a filter chain is repaired, edited and summed up, without processing a picture. Raw
 * saved values go through `normalizeFilterList`, while chains for the editing tests are built by
 * adding kinds one after another. The functions return new lists, so each test compares what comes
 * back.
 */
import { expect, test } from 'vitest';
import {
  activeSourceFilters,
  addSourceFilter,
  filterChainSignature,
  filterSummaryText,
  filtersNeedTransparency,
  moveSourceFilterBy,
  normalizeFilterList,
  renameSourceFilter,
  type SourceFilter,
  updateFilterSettings,
} from './sourceFilters';

/**
 * `reduce` hands over the chain so far and the next kind, which are the two arguments of
 * `addSourceFilter`. It starts from an empty chain, so ids, names and default settings are made as
 * in real use.
 */
const chainOf = (...kinds: string[]) => kinds.reduce<SourceFilter[]>(addSourceFilter, []);
const only = (raw: object) => normalizeFilterList([raw])[0];

test.each([
  { kind: 'chromaKey', saved: { similarity: 0 }, read: { similarity: 1 } },
  { kind: 'chromaKey', saved: { similarity: 250 }, read: { similarity: 100 } },
  { kind: 'chromaKey', saved: { similarity: '35' }, read: { similarity: 35 } },
  { kind: 'chromaKey', saved: { similarity: '' }, read: { similarity: 40 } },
  { kind: 'chromaKey', saved: { similarity: [50] }, read: { similarity: 40 } },
  { kind: 'chromaKey', saved: { customColor: ' #0F0' }, read: { customColor: '#00ff00' } },
  { kind: 'chromaKey', saved: { customColor: '#00ff0' }, read: { customColor: '#00b140' } },
  { kind: 'imageMask', saved: { blendMode: 'overlay', invert: 'true' }, read: { blendMode: 'alpha', invert: false } },
  { kind: 'imageMask', saved: { image: 7, secret: 1 }, read: { image: '', secret: undefined } },
])('a saved $kind with $saved has $read', ({ kind, saved, read }) => {
  // Only the keys named in `read` are compared, so a row needn't list the other defaults. A key
  // that the catalogue doesn't know, like `secret`, must come back undefined.
  const settings = only({ kind, settings: saved })?.settings ?? {};
  expect(Object.fromEntries(Object.keys(read).map((key) => [key, settings[key]]))).toEqual(read);
});

test('a damaged chain keeps at most twelve valid filters, each with a unique id', () => {
  expect(normalizeFilterList({ 0: { kind: 'lut' } })).toEqual([]);
  // Fifteen entries: the unknown kind and the null drop out, and thirteen filters remain for
  // twelve places. They all share one id, so the first keeps `same` and the other eleven need new
  // ones.
  const saved = [{ kind: 'vignette' }, null, ...Array.from({ length: 13 }, () => ({ id: 'same', kind: 'sharpen' }))];
  const chain = normalizeFilterList(saved);
  expect(new Set(chain.map(({ id }) => id)).size).toBe(12);
  expect(chain[0]).toMatchObject({ id: 'same', name: 'Sharpen', enabled: true, settings: { amount: 25 } });
  expect(addSourceFilter(chain, 'lut')).toEqual(chain);
});

test('every filter in a chain has a unique name', () => {
  const chain = chainOf('chromaKey', 'chromaKey', 'chromaKey');
  expect(chain.map(({ name }) => name)).toEqual(['Chroma Key', 'Chroma Key 2', 'Chroma Key 3']);
  const { id = '' } = chain[1] ?? {};
  // Each rename starts from the same unchanged chain. A blank name falls back to the label of the
  // kind, without the number.
  const renamed = ['  Left wall ', '   ', 'x'.repeat(70)].map((name) => renameSourceFilter(chain, id, name)[1]?.name);
  expect(renamed).toEqual(['Left wall', 'Chroma Key', 'x'.repeat(60)]);
});

test.each([
  [0, -1, 'abc'],
  [0, 10, 'bca'],
  [2, -1, 'acb'],
])('the filter at %d moves by %d', (at, delta, order) => {
  // One-letter ids let the order be read as a word. Moving `a` by 10 stops at the last place and
  // gives `bca`.
  const chain = ['a', 'b', 'c'].map((id) => ({ ...chainOf('sharpen')[0], id }) as SourceFilter);
  const moved = moveSourceFilterBy(chain, chain[at]?.id ?? '', delta);
  expect(moved.map(({ id }) => id).join('')).toBe(order);
});

test('only filters that are on and have their file are run, and can make a picture transparent', () => {
  const [key, mask] = chainOf('chromaKey', 'imageMask') as [SourceFilter, SourceFilter];
  const withFile = updateFilterSettings([mask], mask.id, { image: 'm.png' });
  expect(activeSourceFilters([{ ...key, enabled: false }, mask])).toEqual([]);
  // The mask is on but has no image yet, so it is missing from the signature.
  expect(filterChainSignature([key, mask])).toBe(`chromaKey:${key.id}`);
  expect([[key], [{ ...key, enabled: false }], [mask], withFile].map(filtersNeedTransparency)).toEqual([
    true,
    false,
    false,
    true,
  ]);
  // The mask still has its file and still runs, but `screen` is not one of the blend modes that
  // count as transparent.
  expect(filtersNeedTransparency(updateFilterSettings(withFile, mask.id, { blendMode: 'screen' }))).toBe(false);
});

test.each([
  ['chromaKey', { keyColor: 'custom', customColor: '#ff0000' }, '#ff0000 · similarity 40%'],
  ['colorCorrection', { contrast: 5 }, 'gamma 100% · contrast 5 · saturation 0'],
  ['lut', {}, 'No LUT imported yet'],
  ['lut', { lut: 'a.cube' }, '100%'],
  ['imageMask', { image: 'a.png', opacity: 50 }, 'alpha · 50%'],
  ['backgroundBlur', { strength: 'strong' }, 'Strong'],
])('a %s with %j is summed up as "%s"', (kind, settings, text) => {
  const chain = chainOf(kind);
  expect(updateFilterSettings(chain, chain[0]?.id ?? '', settings).map(filterSummaryText)).toEqual([text]);
});
