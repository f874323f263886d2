/*
 * Renders the card to static markup and checks that the advice to close other programs appears
 * only while isVero is true and many frames are lost.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { StreamHealthCard } from './StreamHealthCard';

test.each([
  ['most pictures are lost', { isVero: true, drop: 81 }, true],
  ['hardly any picture is lost', { isVero: true, drop: 1 }, false],
  ['the show is over', { isVero: false, drop: 81 }, false],
])('%s: says what to do about it (%s)', (_what, { isVero, drop }, isTold) => {
  // Out of 100 frames, drop is also the percentage.
  const card = <StreamHealthCard isVero={isVero} networkHealth={{ online: true }} metrics={{ frame: 100, drop }} />;
  expect(renderToStaticMarkup(card).includes('Close other programs')).toBe(isTold);
});
