/*
 * Checks the texts, the alert rule and the guest count of the workspace cards, mostly as tables of
 * input and expected result. The viewer total from the destinations is tested here too. The cases
 * concentrate on the edges: no show, zero, missing or invalid numbers, and entries that must not
 * be counted.
 */
import { expect, test } from 'vitest';
import { totalViewers } from '../../destinations';
import { areDropsVisible, countGuests, formatDroppedFrames, formatNetwork, formatUploadRate } from './cardFigures';

// A rate of 0 counts as a measurement only once updatedAt is set. Before that it reads as still
// calculating.
test.each([
  { sample: { isVero: false, bitrateKbps: 2450 }, shown: '-' },
  { sample: { isVero: true, bitrateKbps: 0 }, shown: 'Calculating…' },
  { sample: { isVero: true, bitrateKbps: 0, updatedAt: 1 }, shown: '<0.1 Mbps' },
  { sample: { isVero: true, bitrateKbps: 2450, updatedAt: 1 }, shown: '2.5 Mbps' },
  { sample: { isVero: true, bitrateKbps: Number.NaN }, shown: 'Unavailable' },
  { sample: { isVero: true, bitrateKbps: -1 }, shown: 'Unavailable' },
])('the upload of $sample is $shown', ({ sample, shown }) => {
  expect(formatUploadRate(sample)).toBe(shown);
});

// Zero frames must give 0.0% and not a division by zero. 3 of 600 is 0.5%.
test.each([
  { frames: { isVero: false, frame: 600, drop: 3 }, shown: '-' },
  { frames: { isVero: true, frame: 0, drop: 3 }, shown: '0.0%' },
  { frames: { isVero: true, frame: 600, drop: 3 }, shown: '0.5%' },
  { frames: { isVero: true, frame: 600 }, shown: '0.0%' },
])('the dropped frames of $frames are $shown', ({ frames, shown }) => {
  expect(formatDroppedFrames(frames)).toBe(shown);
});

// The second case has an average of only 0.02%, but its latest samples add up to 18, and 18 / 5 =
// 3.6 passes the limit of 3. In the last case 3 / 5 = 0.6 and 2 of 600 both stay below it.
test.each([
  { name: 'a high share', frames: { frame: 600, drop: 180 }, lately: [0, 0, 0, 0, 0], isWrong: true },
  {
    name: 'new trouble late in the evening',
    frames: { frame: 400_000, drop: 90 },
    lately: [0, 0, 9, 9],
    isWrong: true,
  },
  { name: 'a frame now and then', frames: { frame: 600, drop: 2 }, lately: [0, 3, 0, 0, 0], isWrong: false },
])('dropped frames call for attention: $name', ({ frames, lately, isWrong }) => {
  expect(areDropsVisible({ isVero: true, ...frames }, lately)).toBe(isWrong);
  // The same losses raise no alert while isVero is false.
  expect(areDropsVisible({ isVero: false, ...frames }, lately)).toBe(false);
});

test.each([
  { health: { online: false, latencyMs: 42 }, shown: 'Offline' },
  { health: { online: true, latencyMs: null }, shown: 'Online' },
  { health: { online: true, latencyMs: 42 }, shown: '42 ms' },
])('the network $health is $shown', ({ health, shown }) => {
  expect(formatNetwork(health)).toBe(shown);
});

// A total wins over the single services, its key may be written "Total" or "total", and a count
// may arrive as text. Without a total, 50 + 60 gives 110.
test.each([
  { name: 'the total of the service', viewCount: { Total: { count: 120 }, youtube: { count: 50 } }, viewers: 120 },
  { name: 'the sum without a total', viewCount: { youtube: { count: 50 }, kick: { count: 60 } }, viewers: 110 },
  { name: 'only real numbers', viewCount: { total: { count: '9' }, a: { count: -5 }, b: { count: 'x' } }, viewers: 9 },
  { name: 'nobody', viewCount: {}, viewers: 0 },
])('viewers are $name', ({ viewCount, viewers }) => {
  expect(totalViewers(viewCount)).toBe(viewers);
});

// Ada waits by status and is on air by stage, so she adds one to both. The first invite is hidden
// and adds the second waiting guest. The third relay has nothing that identifies a guest, and the
// last has a slot that starts with "invite:".
test('a guest who waits on Preview counts as both, an encoder and an unused link as neither', () => {
  const relays = [
    { guestName: 'Ada Lind', stage: 'preview', status: 'waiting' },
    { inviteId: 'i1', stage: 'hidden', status: 'waiting' },
    { stage: 'program', status: 'waiting' },
    { inviteId: 'i2', slotId: 'invite:i2', stage: 'hidden', status: 'waiting' },
  ];
  expect(countGuests(relays)).toEqual({ waiting: 2, onAir: 1 });
});
