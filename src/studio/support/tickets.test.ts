/*
 * Tests the rules, record readers and texts of support tickets as plain functions, without a
 * server or a rendered view. The tables mostly vary one input around a valid ticket or picture, so
 * a failing row points to a single rule. The last group passes raw objects through the normalizers
 * first and then hands the results to the text functions, so the wording is checked on records as
 * the readers yield them.
 */
import { describe, expect, test } from 'vitest';
import { normalizeVarNeloUser } from '../../features/auth/session/studioSession';
import { readWriter } from './sendingTickets';
import { countAnsweredTickets, normalizeTicketDetail, normalizeTicketSummary } from './ticketRecords';
import { acceptScreenshots, validateTicketForm } from './ticketRules';
import { formatTicketDate, ticketClosedNotice, ticketMetaLine, ticketPreviewLine } from './ticketTexts';

/**
 * Each field is valid, so an error in the cases below can come only from the field they replace.
 */
const VALID = { fullName: 'Inés Falk', email: 'ines@pier9.example', category: 'Other', message: 'No sound' };

// The first three names must pass: a single word, a name without Latin letters and one of four
// words. They guard against a rule that asks for a surname or certain letters.
test.each([
  ...['Madonna', '김민준', 'María del Carmen López García'].map((name) => [name, undefined]),
  [' ', 'Enter your name'],
  ['A'.repeat(51), 'Full Name must be at most 50 characters'],
])('the name %s: %s', (fullName = '', error) => {
  expect(validateTicketForm({ ...VALID, fullName }).fullName).toBe(error);
});

// The first address has 250 + 10 = 260 characters and a valid shape, so only the length can refuse
// it. The last message has 1002 characters but 1000 once trimmed, which is exactly the limit.
test.each([
  [{ email: `${'a'.repeat(250)}@b.example` }, { email: 'Email must be at most 254 characters' }],
  [{ email: 'ines@pier9' }, { email: 'Invalid email' }],
  [{ category: '' }, { category: 'Select a ticket category' }],
  [{ message: 'abc   ' }, { message: 'Message must be at least 4 characters' }],
  [{ message: ` ${'a'.repeat(1000)} ` }, {}],
])('a ticket with %j', (fields, errors) => {
  expect(validateTicketForm({ ...VALID, ...fields })).toEqual(errors);
});

// isKnown tells where the value came from: true for the account's name, which beats the typed one,
// and false for the typed name.
test.each([
  ['Inés Falk', 'Somebody Else', { isKnown: true, value: 'Inés Falk' }],
  ['', 'Somebody', { isKnown: false, value: 'Somebody' }],
])(
  'with the account name "%s", the typed name counts only if the account has no valid one',
  (fullName, typed, expected) => {
    expect(readWriter(normalizeVarNeloUser({ _id: 'a', fullName }), { fullName: typed }).fullName).toEqual(expected);
  },
);

/**
 * The check reads only name, type and size, so a plain object will do, and a size of 5 MB needs no
 * such content.
 */
const file = (name: string, type: string, size = 1) => ({ name, type, size }) as File;
const png = file('a.png', 'image/png');
const LARGEST = 5 * 1024 * 1024;
const NO_IMAGE = 'Attachments must be PNG or JPEG images.';

// Six pictures are cut to four without an error, because the limit is applied before the check.
// The GIF ends the loop, so the valid picture after it is not taken either.
test.each([
  { name: 'six pictures', files: Array(6).fill(png), accepted: 4, error: '' },
  { name: 'a GIF between two', files: [png, file('b.gif', 'image/gif'), png], accepted: 1, error: NO_IMAGE },
  { name: 'no type, but a name', files: [file('shot.JPG', '')], accepted: 1, error: '' },
  { name: 'a name that lies', files: [file('shot.png', 'image/webp')], accepted: 0, error: NO_IMAGE },
  { name: 'the largest one', files: [file('a.png', 'image/png', LARGEST)], accepted: 1, error: '' },
  {
    name: 'one byte more',
    files: [file('a.png', 'image/png', LARGEST + 1)],
    accepted: 0,
    error: 'Each attachment must be 5 MB or smaller.',
  },
])('$name: $accepted can be sent', ({ files, accepted, error }) => {
  const taken = acceptScreenshots(0, files);
  expect([taken.accepted.length, taken.error]).toEqual([accepted, error]);
});

describe('a ticket of the service', () => {
  test('is read field by field, and is left out if it has no id', () => {
    expect(normalizeTicketSummary({ reference: 'VN-1' })).toBeUndefined();
    // The expected reference is "VN-" and the last six characters of the id in capitals. An
    // unknown state counts as waiting for the team, and the text "yes" does not count as true.
    expect(normalizeTicketSummary({ id: 'ticket0042abcq', state: 'lost', unread: 'yes' })).toMatchObject({
      reference: 'VN-42ABCQ',
      state: 'waiting-team',
      unread: false,
      replyCount: 0,
    });
    // One web address, one of another scheme and one that is no text: only the first may stay. The
    // reply has no id, an unknown sender and a number as its body, so each of them needs a
    // fallback.
    const attachments = ['https://a.example/1', 'ftp://a.example/2', 3];
    const ticket = { id: 'a1', state: 'closed', attachments, replies: [{ from: 'admin', body: 4 }] };
    expect(normalizeTicketDetail(ticket)).toMatchObject({
      canReply: false,
      attachments: ['https://a.example/1'],
      replies: [{ id: 'reply-0', from: 'user', body: '' }],
    });
    // A closed ticket cannot be answered by default, but an explicit canReply outranks the state.
    expect(normalizeTicketDetail({ ...ticket, canReply: true })?.canReply).toBe(true);
  });

  test('is shown in plain words', () => {
    // Month 2 is March. The date is built from local parts and formatted in local time, so the
    // expected text is the same in every time zone.
    const closedAt = new Date(2026, 2, 5, 9, 7).toISOString();
    const ticket = { id: 'a1', category: 'Other', createdAt: closedAt, replyCount: 2, state: 'answered' };
    const summary = normalizeTicketSummary(ticket);
    expect(summary && ticketMetaLine(summary)).toBe('Other · 5 Mar 2026, 09:07 · 2 replies');
    expect(summary && countAnsweredTickets([summary, { ...summary, state: 'closed' }])).toBe(1);
    expect([formatTicketDate(closedAt, { hasYear: false }), formatTicketDate('soon')]).toEqual(['5 Mar, 09:07', '']);
    // The blank first two lines, one ending in \r\n, must be skipped before the text is cut.
    expect(ticketPreviewLine(`\r\n \n${'a'.repeat(200)}`)).toBe(`${'a'.repeat(139)}…`);
    const closed = normalizeTicketDetail({ ...ticket, closedAt, closedBy: 'auto' });
    expect(closed && ticketClosedNotice(closed)).toBe(
      'This ticket was closed on 5 Mar 2026, 14 days after our answer.',
    );
  });
});
