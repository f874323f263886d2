/*
 * Runs the picture code without a browser or a network. The tests hand in plain functions that
 * record calls, then compare the record with the expected list. Because the gate, the screencast
 * and the page get their way of sending as an argument, a test can play the slow reader, the
 * browser or the silent server itself.
 */
import { expect, test, vi } from 'vitest';
import { createInput } from './input';
import { refusalOf } from './loading';
import type { PageInput } from './messages';
import { createPictureGate } from './pictures';
import { createScreencast } from './screencast';
import { createWebPage } from './webPage';

// The two 404 rows differ only in `hasPage`: an error page may be shown when there is nothing
// else, but must not replace a page that already runs.
test.each([
  { url: 'https://a.test/', status: 200, hasPage: true, refusal: undefined },
  { url: 'http://a.test/', hasPage: false, refusal: 'without https' },
  { url: 'file:///etc/passwd', hasPage: false, refusal: 'without https' },
  { url: 'https://a.test/', status: 502, hasPage: false, refusal: '502' },
  { url: 'https://a.test/', status: 404, hasPage: true, refusal: '404' },
  { url: 'https://a.test/', status: 404, hasPage: false, refusal: undefined },
  { url: 'https://a.test/', error: 'ConnectionRefused', hasPage: true, refusal: 'down' },
])('$url with $status $error is refused because: $refusal', ({ url, status, error, hasPage, refusal }) => {
  const asked = { requestId: '1', frameId: 'main', request: { url }, responseStatusCode: status };
  const told = refusalOf({ ...asked, responseErrorReason: error }, hasPage);
  // `refusal` is only a fragment of the reason, so the wording around it can change without
  // breaking a row.
  if (refusal) expect(told).toContain(refusal);
  else expect(told).toBeUndefined();
});

const inputOf = () => {
  const sent: Record<string, unknown>[] = [];
  // The method name is dropped, so these tests compare parameters only.
  const input = createInput((_method, params) => sent.push(params as Record<string, unknown>));
  return { ...input, sent, typed: (...events: PageInput[]) => input.enter(events) };
};

test('a drag holds its button until it is released, even if that event is missing', () => {
  const { typed, letGo, sent } = inputOf();
  typed({ type: 'mouseDown', x: 5, y: 5, button: 'right', clickCount: 1 }, { type: 'mouseMove', x: 9, y: 5 });
  letGo();
  letGo();
  typed({ type: 'mouseMove', x: 1, y: 1 });
  // Five calls leave four entries, because the second `letGo` finds no button held. The release
  // happens at x 9, where the last move ended, not at 5, where the press began.
  expect(sent.map(({ type, x, button, buttons }) => [type, x, button, buttons])).toEqual([
    ['mousePressed', 5, 'right', 2],
    ['mouseMoved', 9, 'right', 2],
    ['mouseReleased', 9, 'right', 0],
    ['mouseMoved', 1, 'none', 0],
  ]);
});

test('keys have the names and codes that pages expect', () => {
  const { typed, sent } = inputOf();
  typed(
    ...['Left', 'Enter', 'a', '.'].map((keyCode) => ({ type: 'keyDown', keyCode, modifiers: ['shift', 'control'] })),
  );
  // Modifiers are added up as bits: shift is 8 and control is 2, which gives 10.
  expect(sent).toEqual([
    { type: 'rawKeyDown', key: 'ArrowLeft', windowsVirtualKeyCode: 37, modifiers: 10 },
    { type: 'keyDown', key: 'Enter', windowsVirtualKeyCode: 13, modifiers: 10, text: '\r' },
    { type: 'rawKeyDown', key: 'a', windowsVirtualKeyCode: 65, modifiers: 10 },
    { type: 'rawKeyDown', key: '.', windowsVirtualKeyCode: 0, modifiers: 10 },
  ]);
});

test('a slow reader gets the newest picture next, without delaying others', async () => {
  const sent: string[] = [];
  const left: string[] = [];
  const gate = createPictureGate((png) => sent.push(png.toString()));
  const offer = (text: string) => gate.offer(Buffer.from(text)).then(() => left.push(text));
  const offers = ['one', 'two', 'three'].map(offer);
  // "one" is still with the reader here. "two" was waiting and resolves because "three" took its
  // place, so its sender is not held up.
  await offers[1];
  expect([sent, left]).toEqual([['one'], ['two']]);
  gate.taken();
  // Nobody takes "three", so only closing resolves its offer. Without this, the next line would
  // wait forever.
  gate.close();
  await Promise.all(offers);
  expect(sent).toEqual(['one', 'three']);
});

test('pictures of an earlier or unpainted page are not sent', async () => {
  const delivered: string[] = [];
  const casts: string[] = [];
  const screencast = createScreencast({
    send: async (method) => void casts.push(method) as never,
    deliver: async (png) => void delivered.push(png.toString()),
  });
  const receive = (text: string, sessionId: number) =>
    screencast.receive({ data: Buffer.from(text).toString('base64'), sessionId });
  screencast.look({ width: 10, height: 10, fps: 60 });
  // A screencast begins held, so a view alone starts nothing.
  expect(casts).toEqual([]);
  screencast.release();
  await receive('first', 1);
  screencast.hold();
  await receive('blank', 1);
  screencast.release();
  // The second release started cast 2, so a frame that still carries 1 is dropped although
  // pictures are flowing again.
  await receive('late', 1);
  await receive('second', 2);
  screencast.look(undefined);
  await receive('unwanted', 2);
  expect(delivered).toEqual(['first', 'second']);
});

test('a server that does not answer is reported, and tried again', async () => {
  // Must come before the page is created, which starts its 20-second timer immediately.
  vi.useFakeTimers();
  const sent: string[] = [];
  const failures: string[] = [];
  let tabs = 0;
  let tellEvent = (_event: { method: string; params: object }) => {};
  const page = createWebPage({
    browser: {
      openTab: async (_size, { onEvent }) => {
        tabs += 1;
        tellEvent = onEvent as typeof tellEvent;
        const send = async (method: string) => {
          sent.push(method);
          // Navigation never settles, as with a server that accepts the request and stays silent.
          return method === 'Page.navigate' ? new Promise(() => {}) : {};
        };
        return { id: 'main', send: send as never, close: () => {} };
      },
    },
    address: 'https://a.test/',
    size: { width: 10, height: 10 },
    deliver: async () => {},
    painted: () => {},
    failed: ({ reason }) => failures.push(reason),
  });
  const asked = () => sent.filter((method) => method === 'Page.navigate').length;
  // This comes before there is a tab. The page must not be opened twice.
  page.reload();
  // The failure comes at 20 seconds and the retry 5 seconds later, so 26 seconds cover one failure
  // and two navigations.
  await vi.advanceTimersByTimeAsync(26_000);
  expect([failures, asked()]).toEqual([['the server does not answer'], 2]);
  // The second attempt would fail at 45 seconds. This event ends the waiting, so the next minute
  // adds neither a failure nor a navigation.
  tellEvent({ method: 'Page.frameNavigated', params: { frame: { url: 'https://a.test/' } } });
  await vi.advanceTimersByTimeAsync(60_000);
  expect([failures.length, asked(), tabs]).toEqual([1, 2, 1]);
  page.close();
  vi.useRealTimers();
});
