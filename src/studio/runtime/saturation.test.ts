import { expect, test } from 'vitest';
import { type LoadLevel, nextLoadLevel } from './saturation';

test('a computer counts as saturated from 92 % on, until it is down to 82 %', () => {
  let level: LoadLevel = 'normal';
  const levels = [91, 95, -1, Number.NaN, 85, 82, 85].map((percent) => {
    level = nextLoadLevel(level, percent);
    return level;
  });
  expect(levels.join()).toBe('normal,saturated,saturated,saturated,saturated,normal,normal');
});
