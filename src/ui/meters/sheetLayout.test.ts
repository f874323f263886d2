/*
 * Checks which meters of a scrolling row are chosen, and how their boxes become whole device
 * pixels on a shared canvas.
 */
import { expect, test } from 'vitest';
import { layOutSheet, metersInView } from './sheetLayout';

const VIEW = { left: 100, top: 0, right: 400, bottom: 200 };
const meterAt = (left: number, top = 20) => ({
  box: { left, top, right: left + 10, bottom: top + 112 },
  channels: 2,
  isLying: false,
});

test('at every scroll position, all visible meters are drawn, on a canvas of the same size', () => {
  const widths = new Set<number>();
  for (let scrolled = 0; scrolled <= 32 * 85 - 300; scrolled += 1) {
    const row = Array.from({ length: 32 }, (_, index) => meterAt(VIEW.left + 60 + index * 85 - scrolled));
    // Reversed, because the result must depend on the positions and not on the order of the input.
    const drawn = metersInView(row.toReversed(), VIEW);
    const seen = row.filter(({ box }) => box.right > VIEW.left && box.left < VIEW.right);
    expect(drawn).toEqual(expect.arrayContaining(seen));
    widths.add(layOutSheet(drawn, 1).width);
  }
  // Meters that start less than 300 + 10 pixels after the first are counted: 0, 85, 170 and 255,
  // so four, which span 265.
  expect([...widths]).toEqual([3 * 85 + 10]);
});

test('a meter that is not displayed is not drawn', () => {
  expect(metersInView([{ box: { left: 0, top: 0, right: 0, bottom: 0 } }], VIEW)).toEqual([]);
});

test('meters are aligned with the pixels of the elements below', () => {
  // Each edge is rounded before subtracting: 95.4 gives 191 and 10.2 gives 20, so x is 171.
  // Rounding the distance 85.2 * 2 would give 170.
  const { places, ...sheet } = layOutSheet([meterAt(10.2, 34), meterAt(95.4)], 2);
  expect(places).toMatchObject([
    { x: 0, y: 28, width: 20, height: 224 },
    { x: 171, y: 0, width: 20, height: 224 },
  ]);
  expect(sheet).toMatchObject({ left: 10.2, top: 20, width: 191, height: 252 });
});
