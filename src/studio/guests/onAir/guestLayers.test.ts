/*
 * Lets six ready guests enter one canvas after another through `withLayerFor` and compares the
 * boxes `seenGuest` gives for them. The reduce hands each new canvas on while `state` stays the
 * initial one, so earlier tiles are avoided only because they are on the canvas.
 */
import { expect, test } from 'vitest';
import { seenGuest } from '../../composition';
import { overlapArea, type RelayRecord } from '../../remote';
import { createDefaultStudioState } from '../../studioState';
import { withLayerFor } from './guestLayers';

test.each([
  { orientation: 'portrait' as const, picture: { videoWidth: 1280, videoHeight: 720 } },
  { orientation: 'landscape' as const, picture: { videoWidth: 720, videoHeight: 1280 } },
])('six guests with $picture in $orientation format do not hide each other', ({ orientation, picture }) => {
  const named = (id: string): RelayRecord => ({ id, name: id, status: 'ready', stage: 'hidden', ...picture });
  const relays = ['ada', 'ben', 'cy', 'dee', 'eve', 'fay'].map(named);
  const state = { ...createDefaultStudioState(null), orientation, relays };
  const { remoteSources } = relays.reduce((canvas, relay) => withLayerFor(canvas, relay, state), state);
  const seen = remoteSources.map((guest) => seenGuest(guest, orientation));
  // Each pair is compared once, and touching is allowed: only more than a quarter of the earlier
  // guest's area counts as hidden.
  const hidden = seen.flatMap((one, at) =>
    seen.slice(at + 1).filter((other) => overlapArea(one, other) > (one.w * one.h) / 4),
  );
  expect(hidden).toEqual([]);
});
