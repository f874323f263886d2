/*
 * Checks that a file is parsed as a text table whenever its type does not start with `image/`,
 * even if it has none.
 */
import { expect, test } from 'vitest';
import { readFilterFile } from './filterFile';

test.each(['', 'text/plain', 'application/octet-stream'])('a .cube file of the type "%s" is a table', async (type) => {
  const text = `LUT_3D_SIZE 2\n${'0 0 1\n'.repeat(8)}`;
  const address = URL.createObjectURL(new Blob([text], { type }));
  expect(await readFilterFile(address, 'lut')).toMatchObject({ kind: 'lut', table: { size: 2 } });
});
