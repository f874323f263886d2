import { expect, test } from 'vitest';
import { composedShape } from './renderState';

const pane = { width: 700, height: 500, fps: 60 };
const monitor = { width: 960, height: 540, fps: 30 };
const recording = { width: 1920, height: 1080, fps: 30 };

test.each([
  { views: [pane], orientation: 'landscape', shape: { width: 700, height: 394, fps: 60 } },
  { views: [recording, pane, monitor], orientation: 'landscape', shape: { width: 1920, height: 1080, fps: 60 } },
  { views: [monitor], orientation: 'portrait', shape: { width: 304, height: 540, fps: 30 } },
] as const)('$views.length views in $orientation are composed as $shape', ({ views, orientation, shape }) => {
  expect(composedShape(views, orientation)).toEqual(shape);
});
