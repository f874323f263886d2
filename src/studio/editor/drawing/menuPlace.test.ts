/*
 * Checks the three cases of the menu's place. With a menu of 700 and a margin of 8, the second
 * gives 1280 - 8 - 700 = 572.
 */
import { expect, test } from 'vitest';
import { drawingMenuPlace } from './menuPlace';

test.each([
  { name: 'under its toggle', toggleAt: 500, windowWidth: 1280, left: 500 },
  { name: 'inside the window', toggleAt: 1180, windowWidth: 1280, left: 572 },
  { name: 'with its start seen in a narrow window', toggleAt: 500, windowWidth: 600, left: 8 },
])('the drawing menu stands $name', ({ toggleAt, windowWidth, left }) => {
  const toggle = { left: toggleAt, bottom: 42 };
  expect(drawingMenuPlace({ toggle, menuWidth: 700, windowWidth })).toEqual({ left, top: 48 });
});
