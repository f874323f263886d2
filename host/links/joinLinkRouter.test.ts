/*
 * Checks which links yield an invite code, and that the router holds a code back until it can be
 * delivered.
 */
import { expect, test, vi } from 'vitest';
import { createJoinLinkRouter, inviteCodeOf } from './joinLinkRouter';

// A code may be in the query, the fragment or the path, and comes out in capitals without hyphens.
// An unusable code in the query does not fall back to the one in the path.
test.each([
  ['varnelo-studio://production/join?code=abc123', 'ABC123'],
  ['varnelo-studio://production/join?code=ab-cd-12', 'ABCD12'],
  ['varnelo-studio://production/join#/invite?code=QWERTY', 'QWERTY'],
  ['varnelo-studio://PRODUCTION/Join/xy7890', 'XY7890'],
  ['varnelo-studio://production/join/abc123?code=abc', undefined],
  ['varnelo-studio://production/leave?code=abc123', undefined],
  ['other://production/join?code=abc123', undefined],
  ['no link', undefined],
])('%s carries the invite code %s', (link, code) => {
  expect(inviteCodeOf('varnelo-studio', link)).toBe(code);
});

test('if two invitations are opened while the page loads, only the second is delivered', () => {
  let loaded = false;
  const delivered: string[] = [];
  const handleOther = vi.fn();
  const router = createJoinLinkRouter({
    scheme: 'varnelo-studio',
    // Before loading, `&&` stops short of the push and gives false, so the router keeps the code.
    deliver: (code) => loaded && delivered.push(code) > 0,
    handleOther,
  });
  router.route('varnelo-studio://production/join?code=FIRST1');
  router.route('varnelo-studio://production/join?code=SECOND2');
  loaded = true;
  router.flush();
  // The second flush finds nothing pending, so the code arrives only once.
  router.flush();
  expect(delivered).toEqual(['SECOND2']);
  router.route('varnelo-studio://oauth/google?state=1');
  expect(handleOther).toHaveBeenCalledWith('varnelo-studio://oauth/google?state=1');
});
