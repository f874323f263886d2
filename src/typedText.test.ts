/*
 * Checks typed digits and search matching with tables of pairs: what is typed, and what it must
 * become or find.
 */
import { expect, test } from 'vitest';
import { searchable, withPlainDigits } from './typedText';

test.each([
  ['۱۲۳۴', '1234'],
  ['٠٩', '09'],
  ['１：３０', '1:30'],
  ['१२.५', '12.5'],
  ['0123456789 s', '0123456789 s'],
])('"%s" is the number %s', (typed, plain) => expect(withPlainDigits(typed)).toBe(plain));

// Both sides are folded, and part of the name is enough.
test.each([
  ['jose', 'José Álvarez'],
  ['café', 'Café.mp4'],
  ["cote d'ivoire", 'Côte d’Ivoire'],
  ['live', 'LIVE'],
  ['김', '김민준'],
  ['احمد', 'أحمد'],
  ['שלום', 'שָׁלוֹם'],
])('a search for "%s" finds "%s"', (typed, name) => expect(searchable(name)).toContain(searchable(typed)));
