/*
 * Checks the bounds and the maximized flag that a saved record and a list of displays lead to. The
 * table tries different records on one laptop display, while the last test keeps the record and
 * changes the displays.
 */
import { expect, test } from 'vitest';
import { resolveWindowPlan } from './mainWindowPlace';

/**
 * The work area ends at 1920 across and at 30 + 1050 = 1080 down. A window at 1840, 1000 therefore
 * shows exactly 80 pixels each way, and one at 1841 shows only 79 across.
 */
const LAPTOP = { workArea: { x: 0, y: 30, width: 1920, height: 1050 } };
const saved = { x: 100, y: 100, width: 1200, height: 800, maximized: false, hasLaunched: true };

test.each([
  { name: 'nothing saved', state: undefined, plan: { bounds: { width: 1672, height: 941 }, maximize: true } },
  {
    name: 'a record that never marked a launch',
    state: { ...saved, hasLaunched: 'true' },
    plan: { bounds: { width: 1672, height: 941 }, maximize: true },
  },
  {
    name: 'where it was left',
    state: saved,
    plan: { bounds: { x: 100, y: 100, width: 1200, height: 800 }, maximize: false },
  },
  {
    name: 'maximized, with its normal place kept',
    state: { ...saved, maximized: true },
    plan: { bounds: { x: 100, y: 100, width: 1200, height: 800 }, maximize: true },
  },
  {
    name: 'a display that is gone',
    state: { ...saved, x: 2500 },
    plan: { bounds: { width: 1200, height: 800 }, maximize: false },
  },
  {
    name: 'just enough of it visible',
    state: { ...saved, x: 1840, y: 1000 },
    plan: { bounds: { x: 1840, y: 1000, width: 1200, height: 800 }, maximize: false },
  },
  {
    name: 'one pixel too little',
    state: { ...saved, x: 1841, y: 1000 },
    plan: { bounds: { width: 1200, height: 800 }, maximize: false },
  },
  {
    name: 'a width that cannot be',
    state: { ...saved, width: -5 },
    plan: { bounds: { x: 100, y: 100, width: 1672, height: 800 }, maximize: false },
  },
])('the window opens: $name', ({ state, plan }) => {
  expect(resolveWindowPlan(state, [LAPTOP])).toMatchObject(plan);
  // toMatchObject accepts additional properties, so a leftover x or y would pass unnoticed.
  // Comparing the keys, which must also be in the same order, catches it.
  expect(Object.keys(resolveWindowPlan(state, [LAPTOP]).bounds)).toEqual(Object.keys(plan.bounds));
});

test('a display without a work area is used completely; without displays, nothing is visible', () => {
  const bounds = { x: 0, y: 0, width: 1920, height: 1080 };
  expect(resolveWindowPlan(saved, [{ bounds }]).bounds).toHaveProperty('x');
  expect(resolveWindowPlan(saved, []).bounds).not.toHaveProperty('x');
});
