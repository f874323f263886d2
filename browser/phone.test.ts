/*
 * Checks `isPhone` with devices whose name, touch support and screen size partly contradict each
 * other.
 */
import { expect, test } from 'vitest';
import { isPhone } from './phone';

const LARGE = { width: 1920, height: 1080 };
/**
 * The shorter side, 412, is below the limit of 600. Rows with this size that still expect false
 * are decided by a tablet's name or by the lack of touch.
 */
const SMALL = { width: 900, height: 412 };

test.each([
  ['an iPhone', 'Mozilla/5.0 (iPhone; CPU iPhone OS 18_0 like Mac OS X)', 5, LARGE, true],
  ['an Android phone', 'Mozilla/5.0 (Linux; Android 16; K) Mobile Safari/537.36', 5, LARGE, true],
  ['a phone that asks for desktop pages', 'Mozilla/5.0 (X11; Linux x86_64)', 5, SMALL, true],
  ['a small iPad', 'Mozilla/5.0 (iPad; CPU OS 12_5) Mobile/15E148', 5, SMALL, false],
  ['an Android tablet', 'Mozilla/5.0 (Linux; Android 16; Tablet)', 5, SMALL, false],
  ['a laptop with a touch screen', 'Mozilla/5.0 (Windows NT 10.0; Win64; x64)', 10, LARGE, false],
  ['a small window on a computer', 'Mozilla/5.0 (X11; Linux x86_64)', 0, SMALL, false],
])('%s', (_what, userAgent, maxTouchPoints, screen, expected) => {
  expect(isPhone({ userAgent, maxTouchPoints, screen, hasCoarsePointer: maxTouchPoints > 0 })).toBe(expected);
});
