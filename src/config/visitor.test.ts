/*
 * Checks how devices are sorted into phones and others, and which paths count as the guests' page.
 */
import { expect, test } from 'vitest';
import { isPhoneDevice, isPublicGuestRoute } from './visitor';

/**
 * Defaults that pass for a phone by touch and size; each row overrides some of them.
 */
const phoneSized = { maxTouchPoints: 5, coarsePointer: true, screenShortSide: 400 };

// A name decides before the size does: an iPhone stays a phone at 900. Android without "Mobile"
// goes by size, where 400 is a phone and 600, the limit itself, is not.
test.each([
  { userAgent: 'Mozilla (iPhone; CPU)', isPhone: true, screenShortSide: 900 },
  { userAgent: 'Mozilla (Linux; Android 16) Mobile', isPhone: true },
  { userAgent: 'Mozilla (iPad; CPU)', isPhone: false },
  { userAgent: 'Mozilla (Linux; Android 16)', isPhone: true },
  { userAgent: 'Mozilla (Linux; Android 16)', isPhone: false, screenShortSide: 600 },
  { userAgent: 'Mozilla (Windows NT)', isPhone: false, coarsePointer: false },
])('$userAgent, $screenShortSide: a phone $isPhone', ({ isPhone, ...device }) => {
  expect(isPhoneDevice({ ...phoneSized, ...device })).toBe(isPhone);
});

// Slashes at the end are ignored, but a further path segment is not.
test.each([
  ['/guest', true],
  ['/guest//', true],
  ['/guest/a', false],
  ['/', false],
])('%s is the guests’ page: %s', (path, isGuests) => {
  expect(isPublicGuestRoute(path)).toBe(isGuests);
});
