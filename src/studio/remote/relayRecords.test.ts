/*
 * Covers what happens when a newer list replaces a known relay: which names and links stay, and
 * which differences count as a change of its media.
 */
import { expect, test } from 'vitest';
import { mergeInviteLinks, relayMediaChanged } from './relayRecords';

test('the links of an invitation survive a list that has none', () => {
  const known = { name: 'Desk', inviteUrl: 'https://a.example/1', appLink: 'app://1' };
  const listed = { id: 'r', name: 'Relay', webUrl: 'https://a.example/web' };
  // The known "Desk" wins over the listed "Relay", while `webUrl` comes from the list because
  // nothing was known for it.
  expect(mergeInviteLinks(known, listed)).toMatchObject({ id: 'r', ...known, webUrl: 'https://a.example/web' });
  // With no earlier record, links that are missing become empty texts, not undefined.
  expect(mergeInviteLinks(undefined, listed)).toMatchObject({ name: 'Relay', inviteUrl: '', appLink: '' });
});

const relay = { whepPreviewUrl: 'https://a.example/whep', admissionStatus: 'pending', authorization: { token: 'a' } };

test.each([
  { name: 'nothing', next: relay, changed: false },
  { name: 'an address that is missing instead of empty', next: { ...relay, previewUrl: '' }, changed: false },
  { name: 'the admission', next: { ...relay, admissionStatus: 'approved' }, changed: true },
  { name: 'the token', next: { ...relay, authorization: { token: 'b' } }, changed: true },
])('a change of $name makes a new attempt: $changed', ({ next, changed }) => {
  expect(relayMediaChanged(relay, next)).toBe(changed);
});
