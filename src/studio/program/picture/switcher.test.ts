/*
 * Drives createSwitcher by hand: times are plain numbers passed in, and the readiness of a scene's
 * sources is whatever the callback returns, so no clock, canvas or feed is involved. A state
 * enters through offer, goes on air in a later advance, and is then read back through mixAt and
 * wanted. The tests share the helper that starts with one scene already on air.
 */
import { expect, test } from 'vitest';
import type { RenderScene, RenderState } from './messages';
import { createSwitcher, READY_WITHIN_MS } from './switcher';

/**
 * The placeholder serves as the scene's name. The switcher reads no other field but standby, which
 * is undefined here and so drops out of the wanted list.
 */
const sceneOf = (name: string) => ({ placeholder: name }) as RenderScene;
const stateOf = (name: string, number: number, durationMs = 0) =>
  ({ scene: sceneOf(name), take: { number, durationMs } }) as RenderState;

const showing = (name: string) => {
  const switcher = createSwitcher();
  // Goes on air within this one call only if nothing else is being prepared; otherwise the state
  // would just queue up as the next one.
  const take = (state: RenderState, atMs: number) => {
    switcher.offer(state, atMs);
    switcher.advance(atMs, () => 'ready');
  };
  const mixAt = (atMs: number) =>
    Object.fromEntries(
      switcher.mixAt(atMs).map(({ scene, weight }) => [scene.placeholder ?? '', Number(weight.toFixed(3))]),
    );
  // The state asks for a 1000 ms fade, but with nothing shown before it the switcher starts none.
  take(stateOf(name, 1, 1000), 0);
  return { ...switcher, take, mixAt, wantedNames: () => switcher.wanted().map(({ placeholder }) => placeholder) };
};

test('a compositor that starts in the middle of a fade shows the incoming scene, not a fade from black', () => {
  expect(showing('a').mixAt(0)).toEqual({ a: 1 });
});

test('the old scene stays until every source of the new one has a picture, and not much longer', () => {
  const switcher = showing('a');
  switcher.offer(stateOf('b', 2), 100);
  switcher.advance(133, () => 'late');
  expect([switcher.mixAt(133), switcher.wantedNames()]).toEqual([{ a: 1 }, ['a', 'b']]);
  switcher.advance(3000, () => 'empty');
  expect(switcher.mixAt(3000)).toEqual({ a: 1 });
  // The offer came at 100, so at 350 exactly 250 ms have passed, and the limit is inclusive.
  // Before that, 'empty' held the scene back even at 3000.
  switcher.advance(100 + READY_WITHIN_MS, () => 'late');
  expect([switcher.mixAt(3000), switcher.wantedNames()]).toEqual([{ b: 1 }, ['b']]);
});

test('a TAKE does not wait for an earlier one whose source has never delivered', () => {
  const switcher = showing('a');
  const readinessOf = ({ placeholder }: RenderScene) => (placeholder === 'b' ? 'empty' : 'ready');
  switcher.offer(stateOf('b', 2), 10);
  switcher.advance(33, readinessOf);
  switcher.offer(stateOf('c', 3), 40);
  // This call only moves c from waiting to being prepared; it takes the next one to show it.
  switcher.advance(66, readinessOf);
  switcher.advance(100, readinessOf);
  expect(switcher.mixAt(100)).toEqual({ c: 1 });
});

test('a drag is shown even if every step is overtaken by the next, and ends at its last step', () => {
  const switcher = showing('a');
  // All steps carry TAKE number 1. The first is prepared, the second waits, and the third
  // overwrites the second, so c is never shown.
  for (const step of ['b', 'c', 'd']) switcher.offer(stateOf(step, 1), 10);
  switcher.advance(33, ({ placeholder }) => (placeholder === 'b' ? 'ready' : 'late'));
  expect(switcher.mixAt(33)).toEqual({ b: 1 });
  switcher.advance(66, () => 'ready');
  expect(switcher.mixAt(66)).toEqual({ d: 1 });
});

test('a second fade starts from the mix that is on air, and all its scenes keep moving until it ends', () => {
  const switcher = showing('a');
  switcher.take(stateOf('b', 2, 1000), 0);
  switcher.take(stateOf('c', 3, 1000), 750);
  expect(switcher.mixAt(750)).toEqual({ a: 0.25, b: 0.75 });
  expect(switcher.mixAt(1250)).toEqual({ a: 0.125, b: 0.375, c: 0.5 });
  expect(switcher.wantedNames().sort()).toEqual(['a', 'b', 'c']);
  // Only advance drops a finished fade. Until then wanted would still list a and b, although their
  // weights are zero.
  switcher.advance(1750, () => 'ready');
  expect([switcher.mixAt(1750), switcher.wantedNames()]).toEqual([{ c: 1 }, ['c']]);
});

test.each([
  { what: 'a cut ends a fade', state: stateOf('c', 3), mix: { c: 1 } },
  {
    what: 'a new description of the same TAKE does not restart it',
    state: stateOf('c', 2, 1000),
    mix: { a: 0.5, c: 0.5 },
  },
])('$what', ({ state, mix }) => {
  const switcher = showing('a');
  switcher.take(stateOf('b', 2, 1000), 0);
  switcher.take(state, 500);
  expect(switcher.mixAt(500)).toEqual(mix);
});

test('a hundred takes in one long fade draw only four scenes, and the picture does not darken', () => {
  const switcher = showing('a');
  // The last take, number 101, starts at 10,100. At 11,000 its weight is 900 / 30,000 = 0.03, and
  // the three outgoing scenes share the other 0.97.
  for (let take = 2; take < 102; take += 1) switcher.take(stateOf(`scene ${take}`, take, 30_000), take * 100);
  const weights = Object.values(switcher.mixAt(11_000));
  expect(weights).toHaveLength(4);
  expect(weights.reduce((sum, weight) => sum + weight)).toBeCloseTo(1, 2);
});
