/*
 * Checks how loosely written platform names are resolved to an icon and a badge, and what a
 * platform that nobody knows gets as its label and notice.
 */
import { expect, test } from 'vitest';
import { platformLabel } from './catalogue';
import { getPlatformDisclaimerProps } from './disclaimer';
import { platformIconKind, platformKeyOf } from './platformKinds';

// "Instagram" contains "in" but is not taken for LinkedIn, because a short form must equal the
// whole text. "tik tok" fails on its space, since a word must occur unbroken.
test.each([
  ['in', 'linkedin', 'vero'],
  ['Instagram', 'instagram', 'instagram'],
  ['Amazon Live', 'amazonVero', 'vero'],
  ['x', 'x', 'vero'],
  ['tik tok', 'rtmp', 'vero'],
  ['YouTube Live', 'youtube', 'youtube'],
  ['', 'rtmp', 'vero'],
  [undefined, 'rtmp', 'vero'],
])('%s has the icon of %s and the badge of %s', (given, icon, badge) => {
  expect([platformIconKind(given), platformKeyOf(given)]).toEqual([icon, badge]);
});

test('an unknown platform', () => {
  expect(platformLabel('quay')).toBe('quay');
  expect(getPlatformDisclaimerProps('quay')).toMatchObject({ title: 'quay Disclaimer' });
  expect(getPlatformDisclaimerProps('quay', ['publish']).title).toBe('Regarding Permissions');
});
