import { expect, test } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Page } from '../../shell/index';
import { ApiFailure } from '../api/failures';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { registerCommentHandlers } from './commentHandlers';
import { registerPublicProfileHandlers } from './publicProfileHandlers';
import type { UserRecords } from './userApi';
import { registerWorkspaceLayoutHandlers } from './workspaceLayoutHandlers';

type Asked = { path: string; method?: string; body?: unknown };

/** Calls one channel of a host whose user API answers or fails as given. */
const ask = async (channel: string, payload: object, given: { data?: unknown; failure?: object } = {}) => {
  const asked: Asked[] = [];
  const bridge = createBridgeHandlers(mainWindowBridge);
  const host: UserRecords = {
    bridge,
    account: { tokenFromPayload: (request) => (request as { token?: string }).token ?? '' },
    clients: {
      userAxios: async (path, { method, body } = {}) => {
        // The request is recorded before a failure is thrown, so refused and failed calls can be
        // told apart: a refused one leaves `asked` empty.
        asked.push({ path, method, body });
        if (given.failure) throw new ApiFailure('', given.failure);
        return { status: 200, data: given.data };
      },
    },
  };
  registerWorkspaceLayoutHandlers(host);
  registerPublicProfileHandlers(host);
  registerCommentHandlers({ ...host, diagnose: () => {} });
  return { answer: await bridge.call(channel, payload, {} as Page), asked };
};
const token = 'token';
const layout = { schemaVersion: 2, accounts: {} };

// The layout has to arrive as the same structure, wrapped in `layout`, and come back the same way.
// The handlers must not reshape it.
test('the layout is stored at the service unchanged', async () => {
  const path = 'users/studio-workspace-layout';
  const saved = await ask('workspace-layout:save', { token, layout }, { data: { updatedAt: 'now' } });
  expect(saved).toEqual({ answer: { ok: true, updatedAt: 'now' }, asked: [{ path, method: 'PUT', body: { layout } }] });
  const loaded = await ask('workspace-layout:load', { token }, { data: { layout, updatedAt: 'now' } });
  expect(loaded.answer).toEqual({ ok: true, layout, updatedAt: 'now' });
});

// An answer with no layout counts as "none stored" only if it holds nothing besides `ok` and
// `updatedAt`. The unknown field `status` makes the last row a failure, and so does the empty
// text, which is not a record.
test.each([
  { data: { layout: null }, isNone: true },
  { data: { ok: true, updatedAt: null }, isNone: true },
  { data: {}, isNone: true },
  { data: '', isNone: false },
  { data: { status: 'ok' }, isNone: false },
])('$data means that the service has no layout: $isNone', async ({ data, isNone }) => {
  const { answer } = await ask('workspace-layout:load', { token }, { data });
  // The layout is null in every row, so `ok` alone tells the page whether it may send its own
  // layout.
  expect(answer).toMatchObject({ ok: isNone, layout: null });
});

// Unlike for the layout, an empty text or null is accepted here, because the profile is requested
// with `mayBeMissing`. Undefined is neither of the two and fails, as does other text.
test.each([
  { data: '', isNone: true },
  { data: null, isNone: true },
  { data: { profile: null }, isNone: true },
  { data: 'Welcome on board', isNone: false },
  { data: undefined, isNone: false },
])('$data means that the host has no profile yet: $isNone', async ({ data, isNone }) => {
  const { answer } = await ask('public-profile:load', { token }, { data });
  expect(answer).toMatchObject({ ok: isNone, profile: null });
});

test('a profile is shortened to the limits of the service', async () => {
  // The biography is longer than the limit of 2000, `websiteUrl` is missing, and `role` is not
  // part of a profile.
  const profile = { bio: 'a'.repeat(2500), linkedinUrl: 'https://linkedin.example/ines', role: 'admin' };
  const { answer, asked } = await ask('public-profile:save', { token, profile }, { data: { profile: { bio: 'a' } } });
  expect(answer).toEqual({ ok: true, profile: { bio: 'a' } });
  // `toEqual` treats an undefined property like a missing one, so `role: undefined` checks that
  // the field was not sent.
  expect(asked[0]?.body).toEqual({ profile: { ...profile, bio: 'a'.repeat(2000), role: undefined, websiteUrl: '' } });
});

test('a comment is sent unchanged, and a refusal has the message of the service', async () => {
  const comment = { id: 'desktop-1', value: 'Hello', isCommentByStreamer: true };
  const sent = await ask('user:post-comment', { token, streamId: 'one', comment }, { data: { comment } });
  expect(sent.answer).toEqual({ ok: true, status: 200, data: { comment } });
  expect(sent.asked).toEqual([{ path: 'comments/', method: 'POST', body: { streamId: 'one', comment } }]);
  // The expected message is the one in this data, not the handler's own fallback.
  const failure = { status: 404, data: { message: 'This broadcast has ended.' } };
  const { answer } = await ask('user:post-comment', { token, streamId: 'one', comment }, { failure });
  expect(answer).toEqual({ ok: false, status: 404, message: 'This broadcast has ended.' });
});

// Every row lacks one thing that its handler checks. The first wraps the layout in an array, which
// must not pass for a record.
test.each([
  {
    channel: 'workspace-layout:save',
    payload: { token, layout: [layout] },
    message: 'A valid workspace layout is required.',
  },
  { channel: 'workspace-layout:save', payload: { layout }, message: 'User token is missing. Please sign in again.' },
  { channel: 'public-profile:load', payload: {}, message: 'User token is missing. Please sign in again.' },
  {
    channel: 'user:post-comment',
    payload: { token, comment: { value: 'Hello' } },
    message: 'Stream ID is missing. Start a live stream before sending chat messages.',
  },
  {
    channel: 'user:post-comment',
    payload: { token, streamId: 'one', comment: { value: '  ' } },
    message: 'Comment text is empty.',
  },
])('$channel refuses without a request: $message', async ({ channel, payload, message }) => {
  const { answer, asked } = await ask(channel, payload);
  // Comparing both together proves that the refusal came without any request.
  expect([answer, asked]).toEqual([expect.objectContaining({ ok: false, message }), []]);
});

// A failure without a status is reported as 0 and leaves the sign-in valid. A 403 makes it invalid
// by its number, while 511 is neither 401 nor 403 and gets there through
// `isMissingOrInvalidVarNeloKey`. The fallback text appears where the service gave no message.
test.each([
  { failure: {}, expected: { status: 0, authInvalid: false, message: 'Unable to load your profile.' } },
  {
    failure: { status: 403, data: { message: 'Not you' } },
    expected: { status: 403, authInvalid: true, message: 'Not you' },
  },
  { failure: { status: 511 }, expected: { status: 511, authInvalid: true, message: 'Unable to load your profile.' } },
])('a failure has the message of the service: $failure', async ({ failure, expected }) => {
  const { answer } = await ask('public-profile:load', { token }, { failure });
  expect(answer).toEqual({ ok: false, profile: null, ...expected });
});
