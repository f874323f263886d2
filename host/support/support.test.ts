import { afterEach, beforeEach, expect, test } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Notifications, Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { startUserServer, type UserServer } from '../testing/userServer.fixture';
import { readAttachments } from './attachments';
import { registerReplyNotifier } from './replyNotifier';
import { registerTicketHandlers } from './ticketHandlers';

let server: UserServer;
beforeEach(async () => {
  server = await startUserServer();
});
afterEach(() => server.stop());

/**
 * Registers the ticket handlers against the test's server and returns a function that calls them
 * as a page would. The token is taken straight from the payload. A payload without one gives an
 * empty string, which the handlers treat as signed out.
 */
const startHost = () => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  const account = { tokenFromPayload: (given: unknown) => (given as { token?: string }).token ?? '' };
  registerTicketHandlers({ bridge, clients: server.clients(), account });
  return (call: string, payload: object) => bridge.call(`contact-tickets:${call}`, payload, {} as Page);
};
const bytes = (length: number) => new Uint8Array(length).fill(0xfe);
const MB = 1024 * 1024;

test('a ticket is sent as a valid form, in order and with all bytes', async () => {
  server.answers['POST tickets/app-ticket'] = () => ({ body: { reference: 'VN-1' } });
  // More than is read in one piece.
  const content = Uint8Array.from({ length: 2.5 * MB }, (_, index) => index % 251);
  // The quotes and the line break are removed from this name, so it arrives as "a b.png". The
  // space stays.
  const attachments = [{ name: 'a "b"\n.png', type: 'image/png', bytes: content }];
  const ticket = { email: ' Ines@Pier9.example', fullName: 'Inés Falk', category: 'Other', message: ' No sound ' };
  // The empty client is falsy, so it has no part in the form. The list of fields expected below
  // therefore ends with the product.
  const answer = await startHost()('create', { token: 't', ...ticket, product: 'All', client: '', attachments });
  expect(answer).toEqual({ ok: true, reference: 'VN-1' });

  const asked = server.asked('POST tickets/app-ticket')[0]?.body ?? {};
  const { attachments: files, ...fields } = asked as { attachments: File[] };
  // Entries are compared as a list, so their order counts too. Each value is an array because the
  // test server collects all values of a form name.
  expect(Object.entries(fields)).toEqual([
    ['email', ['ines@pier9.example']],
    ['fullName', ['Inés Falk']],
    ['category', ['Other']],
    ['message', ['No sound']],
    ['product', ['All']],
  ]);
  expect(files.map(({ name, type }) => [name, type])).toEqual([['a b.png', 'image/png']]);
  // The 2.5 MB arrive in three pieces of 1, 1 and 0.5 MB. The pattern repeats every 251 bytes,
  // which does not divide a piece evenly, so a repeated or swapped piece would show here.
  expect(Buffer.from(new Uint8Array((await files[0]?.arrayBuffer()) ?? [])).equals(content)).toBe(true);
});

test('only valid pictures are sent, and at most four', () => {
  const png = (length: number) => ({ type: 'image/png', bytes: bytes(length) });
  const gif = { type: 'image/gif', bytes: bytes(1) };
  const sizes = (list: unknown) => readAttachments(list).map(({ size }) => size);
  // The list is cut to four entries before invalid ones are dropped. The GIF uses up one of the
  // four places, so the fifth entry is not considered and three pictures remain.
  expect(sizes([png(1), gif, png(2), png(3), png(4)])).toEqual([1, 2, 3]);
  // The limit is inclusive: exactly 5 MB passes, while one byte more, an empty file and a text in
  // place of bytes are left out.
  expect(sizes([png(5 * MB), png(5 * MB + 1), png(0), { type: 'image/png', bytes: 'text' }])).toEqual([5 * MB]);
  expect(readAttachments([{ type: 'image/jpeg', bytes: bytes(1).buffer }])[0]?.name).toBe('screenshot.jpg');
  // When the host runs in the page, the file comes from the page itself.
  expect(sizes([{ type: 'image/png', bytes: new File([bytes(3)], 'a.png') }])).toEqual([3]);
  expect(sizes(undefined)).toEqual([]);
});

test.each([
  { status: 409, body: { message: 'Closed.' }, expected: { status: 409, closed: true, message: 'Closed.' } },
  { status: 429, body: {}, expected: { status: 429, message: 'Too many requests, please try again later.' } },
  { status: 401, body: { message: 'Who?' }, expected: { status: 401, authInvalid: true, message: 'Who?' } },
])('a reply refused with $status explains the reason', async ({ status, body, expected }) => {
  // The id has 72 characters and is cut to 64 before it is encoded: "a", "/" and 62 times "b". The
  // slash then becomes %2F, so the path is longer than the cut id.
  server.answers[`POST tickets/mine/a%2F${'b'.repeat(62)}/reply`] = () => ({ status, body });
  const reply = { token: 't', ticketId: `a/${'b'.repeat(70)}`, message: 'Hello', attachments: [] };
  // The expected fields are spread last, so the row for 401 replaces the default authInvalid of
  // false.
  expect(await startHost()('reply', reply)).toMatchObject({ ok: false, authInvalid: false, ...expected });
});

test('nothing is sent when nobody is signed in', async () => {
  expect(await startHost()('close', { ticketId: 'a1' })).toMatchObject({ ok: false, status: 401, authInvalid: true });
  // The refusal must come from the host itself, so the server may not have seen a request.
  expect(server.asked('POST tickets/mine/a1/close')).toEqual([]);
});

test('a notification names the author, opens the conversation, and disappears with the account', async () => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  const shown: Parameters<Notifications['show']>[0][] = [];
  const pushed: unknown[] = [];
  let signOut = () => {};
  let cleared = 0;
  registerReplyNotifier({
    bridge,
    account: {
      onSignedOut: (listener) => {
        // Keeps the notifier's listener, so that the test can sign the account out later.
        signOut = listener;
        return () => {};
      },
    },
    mainWindow: { focus: () => pushed.push('focus'), push: (...given) => pushed.push(given) },
    notifications: {
      show: async (one) => {
        // After two stored notifications, each further attempt fails. The handler has to answer
        // that with ok: false instead of passing the error on.
        if (shown.length === 2) throw new Error('Nobody shows notices.');
        shown.push(one);
      },
      clear: async () => void cleared++,
      end: () => {},
    },
  });
  const notify = (reply: object) => bridge.call('contact-tickets:notify', reply, {} as Page);
  // The line break in the name becomes a space, so the body reads "Ma ra answered."
  expect(await notify({ ticketId: 'a1', reference: 'VN-1', authorName: 'Ma\nra' })).toEqual({ ok: true });
  expect(await notify({ ticketId: 'a2', reference: '', authorName: '' })).toEqual({ ok: true });
  expect(await notify({ ticketId: 'a-2' })).toEqual({ ok: false });
  expect(await notify({ ticketId: 'a3' })).toEqual({ ok: false });
  expect(shown.map(({ title, body }) => [title, body])).toEqual([
    ['New reply on ticket VN-1', 'Ma ra answered. Click to open it.'],
    ['New reply on your ticket', 'VarNelo team answered. Click to open it.'],
  ]);
  // Clicking the second notification must carry its own ticket id, a2, and the window must get the
  // focus before the page is told to open the ticket.
  shown[1]?.onClick();
  expect(pushed).toEqual(['focus', ['contact-tickets:open', { ticketId: 'a2' }]]);
  signOut();
  // The count can be read without waiting, because the listener calls clear at once and the stub
  // counts before it first yields.
  expect(cleared).toBe(1);
});
