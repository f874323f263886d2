/*
 * Checks that the more specific name wins when a user agent names several browsers: those of Edge
 * and Opera also contain `Chrome/` and `Safari/`.
 */
import { expect, test } from 'vitest';
import { browserName } from './browserName';

const CHROME = 'Mozilla/5.0 (X11; Linux x86_64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/156.0.0.0 Safari/537.36';

test.each([
  [CHROME, 'chrome'],
  [`${CHROME} Edg/156.0.0.0`, 'edge'],
  [`${CHROME} OPR/120.0.0.0`, 'opera'],
  ['Mozilla/5.0 (Macintosh) AppleWebKit/605.1.15 (KHTML, like Gecko) Version/18.0 Safari/605.1.15', 'safari'],
  ['', 'other'],
])('%s', (userAgent, name) => expect(browserName(userAgent)).toBe(name));
