/*
 * Drives the notifier through a bridge, with recording fakes in place of the shell, the window and
 * the account. Notifications and clearings go into one list and answers to the page into another,
 * so a test can check what happened last as well as what was sent. Each test that needs a notifier
 * starts a fresh one, while the links are shared by all of them.
 */
import { expect, test } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Notifications, Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { createAdmissionLinks } from './admissionLinks';
import { registerAdmissionNotifier } from './admissionNotifier';

type Notification = Parameters<Notifications['show']>[0];

/**
 * The key contains spaces, so a link carries it as `key%20of%20this%20run`. The word "this" occurs
 * nowhere else in the link, so replacing it is enough to imitate the link of another run.
 */
const links = createAdmissionLinks('varnelo-studio', 'key of this run');

/** A computer that shows notifications, unless `isShowing` is false. */
const startNotifier = (isShowing = true) => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  const shown: (Notification | 'cleared')[] = [];
  const answers: unknown[] = [];
  const leaving: (() => void)[] = [];
  const onLeaving = (listener: () => void) => {
    leaving.push(listener);
    return () => {};
  };
  const notifier = registerAdmissionNotifier({
    bridge,
    links,
    notifications: {
      show: async (notification) => {
        if (!isShowing) throw new Error('Nobody shows notices.');
        shown.push(notification);
      },
      clear: async () => void shown.push('cleared'),
      end: () => {},
    },
    account: { onSignedOut: onLeaving },
    mainWindow: { push: (_channel, answer) => answers.push(answer), focus: () => {}, onPageNavigated: onLeaving },
    log: { info: () => true },
  });
  const notify = (notice: object) =>
    bridge.call('admission:notify', { title: '', body: '', buttons: [], ...notice }, {} as Page);
  // `last` is typed as a notification, but after a clearing it returns 'cleared'. Call it before
  // anything clears.
  return { ...notifier, notify, shown, answers, leaving, last: () => shown.at(-1) as Notification };
};
const button = (label: string, ids: string[]) => ({ label, action: 'approve', style: 'success', ids });

test('a button answers only for its own guests, and removes the notification', async () => {
  const { notify, last, shown, answers } = startNotifier();
  // Only the first button survives: the second has a blank label, and the third names `r:9`, who
  // is not among the guests of this notice.
  const buttons = [button('Approve Ana', ['r:1']), button(' ', ['r:1']), button('Stranger', ['r:9'])];
  expect(await notify({ ids: ['r:1', 'r:2', 'a b'], title: 'Two', buttons })).toEqual({ ok: true });
  expect(last()).toMatchObject({ title: 'Two', buttons: ['Approve Ana'] });
  last().onButton(0);
  expect([answers, shown.at(-1)]).toEqual([[{ action: 'approve', ids: ['r:1'] }], 'cleared']);
});

test('a notification disappears with its page and with its account', async () => {
  const { notify, shown, leaving } = startNotifier();
  for (const leave of leaving) {
    await notify({ ids: ['r:1'] });
    leave();
  }
  expect(shown.filter((what) => what === 'cleared')).toHaveLength(2);
  expect(shown.at(-1)).toBe('cleared');
});

test('control characters are removed from names', async () => {
  const { notify, last } = startNotifier();
  // The unprintable characters become spaces and the ends are trimmed: `\0` separates "A" and
  // "na", U+202E adds a second space before "waits", and a body of one line break becomes empty.
  await notify({ ids: ['r:1'], title: 'A\0na\u202e waits', body: '\n', buttons: [button('\u0007Approve', ['r:1'])] });
  expect(last()).toMatchObject({ title: 'A na  waits', body: '', buttons: ['Approve'] });
});

test('without valid buttons there are buttons for all guests; without guests there is no notification', async () => {
  const { notify, last, answers } = startNotifier();
  // Of the 60 ids, the first 50 remain. The only button names a guest who is not among them, so
  // the usual pair replaces it, with Decline at index 0.
  await notify({ ids: Array.from({ length: 60 }, (_, index) => `r:${index}`), buttons: [button('X', ['other'])] });
  expect(last()).toMatchObject({ title: 'People are waiting to join', buttons: ['Decline', 'Approve'] });
  last().onButton(0);
  expect(answers).toEqual([{ action: 'decline', ids: expect.objectContaining({ length: 50 }) }]);
  expect(await notify({ ids: ['x'.repeat(161)] })).toEqual({ ok: false });
  expect(await startNotifier(false).notify({ ids: ['r:1'] })).toEqual({ ok: false });
});

/**
 * `addressOf` does not check ids, so `a b` does get into the link. It is dropped when the link is
 * read.
 */
const approve = links.addressOf({ action: 'approve', ids: ['r:1', 'a b', 'r:3'] });

// A link that opens the Studio is taken although it answers nothing. The link with `/promote` has
// the right key, so it is refused for its action alone.
test.each([
  ['that a button has made', approve, true, [{ action: 'approve', ids: ['r:1', 'r:3'] }]],
  ['of another run', approve.replace('this', 'that'), false, []],
  ['that a guest could write', 'varnelo-studio://admission/approve?ids=r%3A1', false, []],
  ['with another action', approve.replace('/approve', '/promote'), false, []],
  ['that only opens the Studio', links.open, true, []],
  ['that invites somebody', 'varnelo-studio://production/join?code=ABC123', false, []],
])('a link %s', (_what, link, isTaken, expected) => {
  const { route, answers } = startNotifier();
  expect([route(link), answers]).toEqual([isTaken, expected]);
});

test('the Windows notification escapes names, and its buttons are links', async () => {
  const { notify, last } = startNotifier();
  await notify({ ids: ['r:1'], title: '<b>Tom & Co</b>', body: 'It\'s "Tom"', buttons: [button('Let <in>', ['r:1'])] });
  // The link has one bare `&`, between the ids and the key, so replacing the first match is
  // enough.
  const link = links.addressOf({ action: 'approve', ids: ['r:1'] }).replace('&', '&amp;');
  expect(last().document()).toBe(
    '<toast activationType="protocol" useButtonStyle="true" launch="varnelo-studio://admission/open">' +
      '<visual><binding template="ToastGeneric"><text>&lt;b&gt;Tom &amp; Co&lt;/b&gt;</text>' +
      '<text>It&apos;s &quot;Tom&quot;</text></binding></visual>' +
      `<actions><action content="Let &lt;in&gt;" activationType="protocol" arguments="${link}" ` +
      'hint-buttonStyle="Success"></action></actions><audio silent="true"></audio></toast>',
  );
});
