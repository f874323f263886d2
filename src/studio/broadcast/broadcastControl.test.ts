/*
 * Drives the broadcast control through whole shows on a fake clock: starts, ends, restarts, lost
 * destinations and changes on air. A test acts as the operator through the fixture's actions and
 * as the service through `answer`, `hear` and `world`, then reads the store, the log and the
 * recorded requests. Many tests stop just before a limit and then pass it, so the order of `pass`,
 * `answer` and `hear` is part of what they check. Unless a test changes the state, the
 * destinations are `hall` and `web`, in that order, and sessions count up from `stream-1`.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { patch } from '../../store';
import { type DestinationRecord, whyLost } from '../destinations';
import { isBroadcasting, openNotices } from '../runtime';
import { defaultQuality } from '../scenes';
import { createTestBroadcast, STREAM_KEY, type TestBroadcast } from './broadcast.fixture';
import { KEPT_AFTER_MS } from './health/trials';
import { OWNER_REPLACED } from './socket/mediaSocketHandlers';
import type { RemoteCameraEvent } from './socket/remoteCameras';

// The fixture's meter and `pass` need the fake clock, which also lets waits of ten minutes run at
// once.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The refusal of a start while the account is on air somewhere else. Tests expect it to be told
 * apart by its code: it ends a recovery instead of using up an attempt.
 */
const ELSEWHERE = { code: 'VERO_OPEN_ON_ANOTHER_DEVICE', message: '' };

/** This service does not name the receiving destinations, so after a few questions all count as receiving. */
const RECEIVED_AFTER_MS = 2000;

/** On air for long enough that the destinations are known to keep the show. */
const onAir = async () => {
  const studio = createTestBroadcast();
  // With `delete` answered at once, a restart does not wait up to two seconds for the last
  // publisher's goodbye. `end` still waits, so a test decides what becomes of a request to end.
  studio.world.prompt.add('delete');
  await studio.goOnAir();
  await studio.pass(RECEIVED_AFTER_MS + KEPT_AFTER_MS);
  return studio;
};
/**
 * In the order of the store's list, so the first entry is `hall` and the second `web` unless a
 * test changes the list.
 */
const statuses = ({ state }: TestBroadcast) => state().destinations.map(({ status }) => status);
const issue = ({ hear }: TestBroadcast, type: string, destinationId: string) =>
  hear((socket) => socket.onStreamIssue({ type: `destination_${type}`, destinationId }));
/**
 * The service reports an end without giving a reason. On air and with no end requested, this
 * counts as a loss and leads to a recovery.
 */
const lose = ({ hear }: TestBroadcast) => hear((socket) => socket.onStreamFinished({}));

describe('going on air', () => {
  test('without a destination, the operator is asked for one, and the service gets no request', async () => {
    const studio = createTestBroadcast({ destinations: [] });
    await studio.toggleVero();
    // The empty `waiting` proves that no session was requested: `ingest` is not in `prompt`, so
    // such a call would still stand there.
    expect(studio.world).toMatchObject({ askedForDestination: 1, waiting: [] });
    expect(studio.state().noticeModal).toBeNull();
  });

  test('while another Studio of the account has the show, a start has not failed: no recording takes its place', async () => {
    const studio = createTestBroadcast();
    studio.toggleVero();
    await studio.answer('ingest', ELSEWHERE);
    // The end reason carries the service's code, so that whoever reads the state can tell this
    // case from a start that broke down.
    expect(studio.state()).toMatchObject({ isStartingVero: false, veroEndReason: ELSEWHERE.code });
  });

  // Each row gives the exact title, a part of the text, and the way in which the start fails. The
  // rows cover a refused session, an account that is busy elsewhere, a rejected offer and a start
  // that nobody confirms.
  test.each<[string, string, (studio: TestBroadcast) => Promise<unknown>]>([
    [
      'Vero Stream Failed',
      'could not start.\n\nNo ***.',
      ({ answer }) => answer('ingest', { message: `No ${STREAM_KEY}.` }),
    ],
    ['Vero open on another device', 'End it there first', ({ answer }) => answer('ingest', ELSEWHERE)],
    ['On the phone', 'End it there first', ({ answer }) => answer('ingest', { ...ELSEWHERE, title: 'On the phone' })],
    [
      'Vero Stream Failed',
      'Rejected.',
      ({ answer }) => answer('ingest').then(() => answer('offer', { message: 'Rejected.' })),
    ],
    [
      'Vero Stream Failed',
      'did not start in time',
      async ({ answer, pass, state }) => {
        await answer('ingest');
        await answer('offer');
        // Session and offer are accepted, but no report says that the broadcast is on air. At 29.9
        // seconds the start still runs, and the last 100 ms complete the limit of 30 seconds.
        await pass(29_900);
        expect(state().isStartingVero).toBe(true);
        await pass(100);
      },
    ],
  ])('a start that fails says "%s": %j', async (title, text, fail) => {
    const studio = createTestBroadcast();
    studio.toggleVero();
    await fail(studio);
    // A start that fails is told in a notice. `veroFailure` stays null, because it reports a
    // broadcast that has failed, not a start that was refused.
    expect(studio.state()).toMatchObject({
      noticeModal: { title, text: expect.stringContaining(text) },
      isStartingVero: false,
      veroFailure: null,
    });
  });

  test('the notice about a start that has failed goes with the next start, also from the corner', async () => {
    // While a local recording runs, the notice goes to the corner instead of covering the Studio.
    // It must still be cleared by the next start, as a dialog would be.
    const studio = createTestBroadcast({ isRecordingLocal: true });
    studio.toggleVero();
    await studio.answer('ingest', { message: 'No.' });
    expect(studio.state().noticeModal).toMatchObject({ title: 'Vero Stream Failed', isInCorner: true });
    await studio.goOnAir();
    expect(studio.state()).toMatchObject({ isVero: true, noticeModal: null });
  });

  test('a failure that the service reports during the start is shown once', async () => {
    const studio = createTestBroadcast();
    studio.toggleVero();
    await studio.answer('ingest');
    // The service reports a failure after it has given a session but before the broadcast is on
    // air. This takes the other path, to `veroFailure`.
    await studio.hear((socket) => socket.onStreamFailed(undefined));
    // Goes well past the 30 seconds that a start may take. If the limit of the failed start were
    // still running, a second message would appear as a notice.
    await studio.pass(60_000);
    expect(studio.state()).toMatchObject({
      veroFailure: { message: 'Your live stream failed. Please try again.' },
      noticeModal: null,
    });
  });

  // The left value is the system in the Studio's state, the right one is the name under which the
  // request for a session must carry it.
  test.each([
    ['studio', 'varnelo'],
    ['varbinar', 'varbinar'],
  ] as const)('the service learns that it is a broadcast of the %s', async (system, studioSystem) => {
    const studio = createTestBroadcast({ system });
    await studio.goOnAir();
    expect(studio.world.requested).toMatchObject({ studioSystem });
  });

  test('without a socket, Studio asks the service, and only an answer about this broadcast counts', async () => {
    const studio = createTestBroadcast();
    // The account has a broadcast, but of another session. Studio must not take it for its own, or
    // it would show that it is on air while its own start is still pending.
    studio.world.activeVero.streamId = 'of-the-phone';
    studio.toggleVero();
    await studio.answer('ingest');
    await studio.answer('offer');
    await studio.pass(3000);
    expect(studio.state().isVero).toBe(false);
    studio.world.activeVero.streamId = 'stream-1';
    // No socket report arrives in this test, so Studio can learn of the start only by asking. 750
    // ms are enough for the next question after the id has changed.
    await studio.pass(750);
    expect(studio.state().isVero).toBe(true);
  });

  test('destinations that failed or were selected during the start are not shown on air', async () => {
    const studio = createTestBroadcast();
    studio.toggleVero();
    await studio.answer('ingest');
    // The report arrives before the broadcast is on air. It must be remembered, or `web` would be
    // shown as receiving once the start is complete.
    await issue(studio, 'failed', 'web');
    const { destinations } = studio.state();
    // Puts a copy named `late` behind the first destination, so the order becomes `hall`, `late`,
    // `web`. The session was already requested, so `late` has no part in this broadcast.
    patch(studio.store, {
      destinations: destinations.flatMap((one, index) => (index ? one : [one, { ...one, id: 'late' }])),
    });
    await studio.answer('offer');
    await studio.hear((socket) => socket.onStreamVero());
    // At the moment of going on air, `hall` is still Ready, because nothing shows yet that it
    // receives. Two seconds later it counts as receiving, `late` stays Ready, and `web` stays
    // Offline while it is tried again.
    expect(statuses(studio)).toEqual(['Ready', 'Ready', 'Offline']);
    await studio.pass(RECEIVED_AFTER_MS);
    expect(statuses(studio)).toEqual(['VERO', 'Ready', 'Offline']);
    expect(studio.state().reconnectingDestinationIds).toEqual(['web']);
  });
});

describe('going off air', () => {
  test('if the service refuses the end, the broadcast keeps running and stays protected', async () => {
    const studio = await onAir();
    studio.toggleVero();
    await studio.answer('end', { message: 'Busy.' });
    expect(studio.state()).toMatchObject({ isVero: true, noticeModal: { title: 'Broadcast Still Vero' } });
    // After a refusal the picture must still be sent, and the show must not be counted as ended,
    // or guests and scenes would stop during a running broadcast.
    expect([studio.world.publishers.size, studio.world.endedShows]).toEqual([1, 0]);
    patch(studio.store, { noticeModal: null });
    // The refused request to end no longer counts. If it did, this loss would be taken for the end
    // that the operator asked for, and nothing would restart the broadcast.
    await lose(studio);
    expect(studio.state().recoveryBanner?.phase).toBe('recovering');
  });

  test('while the service ends one destination after the other, none of them comes back on air', async () => {
    const studio = await onAir();
    studio.toggleVero();
    // A service that ends a show closes its destinations one by one, and each closing can look
    // like a failure. This report names the destination by `id`, not by `destinationId`.
    await studio.hear((socket) => socket.onStreamIssue({ type: 'destination_failed', id: 'web' }));
    await studio.pass(30_000);
    // Thirty seconds would be enough for several retries of a lost destination. None may be sent
    // while the end is pending, because it would put the destination back on air.
    expect(studio.world.told).toEqual([]);
    // The operator takes the request back, so the loss that was held back now counts: `web` is
    // added again within one second.
    studio.keepVero();
    await studio.pass(1000);
    expect(studio.world.told).toMatchObject([{ added: 'web' }]);
  });

  // Stands for the operator who dismisses the dialog. The request to end stays open, and the tests
  // below depend on that difference.
  const closeNotice = ({ store }: TestBroadcast) => patch(store, { noticeModal: null });
  // A clear refusal by the service, in contrast to the 504 of a gateway further down, which says
  // nothing about whether the broadcast has ended.
  const BUSY = { message: 'Busy.', status: 409 };

  // Each row is another way in which a pending end is settled. The shared body first brings the
  // show into the same state: end requested, ten seconds without an answer, and the notice open.
  test.each<[string, (studio: TestBroadcast) => unknown]>([
    ['the operator stops sending', ({ stopSending }) => stopSending()],
    ['the answer comes late', ({ answer }) => answer('end')],
    [
      'the operator closes the dialog, and the answer comes late',
      (studio) => {
        closeNotice(studio);
        return studio.pass(60_000).then(() => studio.answer('end'));
      },
    ],
    [
      'the operator closes the dialog, and the service reports the end',
      (studio) => {
        closeNotice(studio);
        return lose(studio);
      },
    ],
    [
      'a gateway gives up on the answer, and the service reports the end',
      async (studio) => {
        closeNotice(studio);
        // A gateway's timeout leaves open whether the service has ended the show. The operator is
        // told so, and the request still counts, so the report that follows is the expected end
        // and not a loss.
        await studio.answer('end', { message: 'Gateway timeout.', status: 504 });
        expect(studio.state().noticeModal?.text).toContain('did not confirm the end');
        closeNotice(studio);
        await lose(studio);
      },
    ],
    ['the service reports the end whose answer was lost', lose],
    ['the connection is lost', ({ hear }) => hear((socket) => socket.onStreamFailed({ message: 'Gone.' }))],
  ])('an end without an answer is reported after ten seconds, and counts when %s', async (_name, then) => {
    const studio = await onAir();
    studio.toggleVero();
    await studio.pass(10_000);
    expect(studio.state().noticeModal?.action).toEqual({ kind: 'stop-sending' });
    // Raises the banner about a weak connection on purpose. It must disappear together with the
    // broadcast, which is checked at the end.
    for (const publisher of studio.world.publishers) publisher.onConnectionState('disconnected');
    expect(studio.state().recoveryBanner?.phase).toBe('degraded');
    await then(studio);
    // Longer than the one second after which a recovery would make its first attempt, so a restart
    // that should not happen would show up in the checks below.
    await studio.pass(5000);
    expect(studio.state()).toMatchObject({ noticeModal: null, recoveryBanner: null });
    expect([isBroadcasting(studio.state()), studio.world.publishers.size]).toEqual([false, 0]);
    // Several signals can tell of the same end, such as a late answer and a report. The show must
    // be ended exactly once for the rest of the Studio.
    expect(studio.world.endedShows).toBe(1);
  });

  test('a second request ends the broadcast, even if the first one fails', async () => {
    const studio = await onAir();
    studio.toggleVero();
    await studio.pass(10_000);
    patch(studio.store, { noticeModal: null });
    studio.toggleVero();
    await studio.pass();
    // Takes both `end` calls out by hand, because `answer` would settle the newer one first. Here
    // the older must fail before the newer succeeds.
    const [first, second] = studio.world.waiting.splice(0);
    // The failure of the older request must not cancel the end: the newer one is still open, and
    // its success two steps later ends the broadcast.
    first?.answer({ message: 'Gateway timeout.' });
    await studio.pass();
    second?.answer();
    await studio.pass(20_000);
    expect(studio.state()).toMatchObject({ isVero: false, veroFailure: null, recoveryBanner: null });
    expect(studio.world.endedShows).toBe(1);
  });

  // The opposite of the table above: in these rows the request to end no longer counts, so the
  // disappearance of the broadcast is a loss that must be recovered.
  test.each<[string, (studio: TestBroadcast) => unknown]>([
    [
      'operator keeps it, and it is lost',
      (studio) => {
        studio.keepVero();
        return lose(studio);
      },
    ],
    [
      'operator keeps it, and the service has ended it',
      (studio) => {
        studio.keepVero();
        // The operator wants to go on, but the service has carried out the earlier request. The
        // broadcast is gone against the operator's wish, so it is restarted.
        return studio.answer('end');
      },
    ],
    [
      'service refuses late, and it is lost',
      async (studio) => {
        closeNotice(studio);
        // A refusal counts even when it comes after the notice and after the dialog was closed.
        // From then on the operator's show is meant to continue.
        await studio.answer('end', BUSY);
        expect(studio.state().noticeModal?.text).toContain('Busy.');
        closeNotice(studio);
        await lose(studio);
      },
    ],
    [
      'service has not answered for two minutes, and it is lost',
      async (studio) => {
        closeNotice(studio);
        // Together with the ten seconds in the shared body, this makes two minutes. After that
        // time a loss is no longer taken for the answer to the old request.
        await studio.pass(110_000);
        await lose(studio);
      },
    ],
  ])('a broadcast whose end was not answered is restarted if the %s', async (_name, then) => {
    const studio = await onAir();
    studio.toggleVero();
    await studio.pass(10_000);
    await then(studio);
    expect(studio.state().recoveryBanner?.phase).toBe('recovering');
    await studio.pass(3000);
    await studio.confirm();
    // The new session is `stream-2`, which proves a real restart and not merely a banner that has
    // closed.
    expect(studio.state()).toMatchObject({ isVero: true, veroStreamId: 'stream-2' });
  });

  test('ending a show during a recovery also ends it for guests and at the service; cancelling a start does not', async () => {
    const studio = await onAir();
    await lose(studio);
    // The loss itself already tells the service that `stream-1` has failed, so its id stands in
    // both lists.
    expect([studio.world.ended, studio.world.failed]).toEqual([['stream-1'], ['stream-1']]);
    await studio.endVero();
    // No attempt is running now, so the id comes from the remembered failed session. The service
    // hears of `stream-1` a second time, this time as an ordinary end: twice in `ended`, once in
    // `failed`.
    expect([studio.world.ended, studio.world.failed]).toEqual([['stream-1', 'stream-1'], ['stream-1']]);
    expect([isBroadcasting(studio.state()), studio.world.endedShows]).toEqual([false, 1]);
    studio.toggleVero();
    await studio.answer('ingest');
    // This start has a session but was not on air yet. Stopping it must leave the count of ended
    // shows at 1, and so must disposing of the control.
    studio.stopSending();
    studio.dispose();
    expect([isBroadcasting(studio.state()), studio.world.endedShows]).toEqual([false, 1]);
  });

  // The last column lists the sessions that the service must be told have failed. After END VERO
  // the late session is a normal end, and after a sleep it is a failure, too.
  test.each<[why: string, end: (studio: TestBroadcast) => unknown, failed: string[]]>([
    ['END VERO', ({ endVero }) => endVero(), ['stream-1']],
    ['a sleep', ({ endAfterSleep }) => endAfterSleep('The computer was asleep.'), ['stream-1', 'stream-2']],
  ])('the service learns why a session ends that a recovery gets only after %s', async (_why, end, failed) => {
    const studio = await onAir();
    await lose(studio);
    await studio.pass(1000);
    end(studio);
    // The request for a session was out when the show ended, and the service grants it only now.
    // Nobody will use `stream-2`, so it has to be ended at the service, or the account would stay
    // occupied.
    await studio.answer('ingest');
    expect(studio.world.ended).toContain('stream-2');
    expect(studio.world.failed).toEqual(failed);
  });

  test.each(['onStreamFinished', 'onStreamFailed'] as const)('a replaced broadcast stays ended (%s)', async (event) => {
    const studio = await onAir();
    // Another owner has taken over the broadcast. Starting again would take it away from that
    // owner, so both events must lead to a final end when they carry this reason.
    await studio.hear((socket) => socket[event]({ reason: OWNER_REPLACED }));
    await studio.pass(60_000);
    expect(studio.state()).toMatchObject({ isVero: false, noticeModal: { title: 'This live was ended' } });
    // The generation counts starts. It is still 1 after a minute, so no recovery has begun in the
    // background.
    expect(studio.machine.generation()).toBe(1);
  });
});

describe('recovery', () => {
  test('three attempts without a dialog, after 1, 3 and 6 seconds, then the report', async () => {
    const studio = await onAir();
    // These twenty seconds, together with the time that `onAir` lets pass, make up the `uptimeSec:
    // 32` that the report below must contain.
    await studio.pass(20_000);
    await studio.hear((socket) => socket.onStreamFailed({ message: `Cannot send ${STREAM_KEY}` }));
    for (const [index, delayMs] of [1000, 3000, 6000].entries()) {
      // One millisecond before the delay ends, the banner already shows the attempt's number, but
      // nothing has started. The next millisecond starts it, and `answer` would throw if no
      // request for a session waited then.
      await studio.pass(delayMs - 1);
      expect(studio.state()).toMatchObject({
        recoveryBanner: { attempt: index + 1 },
        isStartingVero: false,
        noticeModal: null,
      });
      await studio.pass(1);
      await studio.answer('ingest', { message: 'Down.' });
    }
    const { veroFailure, recoveryBanner } = studio.state();
    expect(recoveryBanner).toBeNull();
    // The dialog may stand there until the next day.
    expect(veroFailure?.terminal?.userReason).toMatch(
      /ended on \w+day at \d\d:\d\d\. The streaming server reported that the broadcast failed\.$/,
    );
    // The report must hold the first cause with the key masked, the error of the last attempt, the
    // count of attempts, the destinations and the time on air, in this order.
    expect(veroFailure?.report).toMatch(
      /Cannot send \*\*\* \| attempt failed: Down\..*3\/3.*hall, web.*uptimeSec: 32 /s,
    );
    // Searches the whole failure as text, so the key cannot remain in a field that the
    // expectations above do not look at.
    expect(JSON.stringify(veroFailure)).not.toContain(STREAM_KEY);
  });

  // The time counts from the moment when the broadcast was reported as restored. After one minute
  // the earlier attempt still counts, so the next is the second; after two minutes the count
  // begins anew.
  test.each([
    [60_000, 2],
    [120_000, 1],
  ])('a failure %i ms after a restart is attempt %i', async (afterMs, attempt) => {
    const studio = await onAir();
    await lose(studio);
    await studio.pass(1000);
    await studio.confirm();
    // The restart is not called restored when it is on air, but when its destinations have kept
    // the show. Before this time has passed, the banner would show another phase.
    await studio.pass(RECEIVED_AFTER_MS + KEPT_AFTER_MS);
    expect(studio.state().recoveryBanner?.phase).toBe('restored');
    await studio.pass(afterMs);
    expect(studio.state().recoveryBanner).toBeNull();
    await lose(studio);
    expect(studio.state().recoveryBanner?.attempt).toBe(attempt);
  });

  test('a broadcast restarts as it began, by itself or by hand, whatever was chosen for the next one', async () => {
    const studio = await onAir();
    const { quality, destinations } = studio.state();
    const [hall, web] = destinations;
    if (!hall || !web) throw new Error('There are two destinations.');
    // Changes what the next show will use while this one runs: `hall` is deselected, a copy of
    // `web` is added, and resolution and title are different. A recovery must ignore these
    // choices.
    patch(studio.store, {
      destinations: [{ ...hall, enabled: false }, web, { ...web, id: 'next time' }],
      quality: { ...quality, resolution: '1280x720' },
      streamTitle: 'Tomorrow',
    });
    // Reduces the accepted request to the ids of its destinations, so that the comparison does not
    // depend on their other fields.
    const asked = () => ({ ...studio.world.requested, ids: studio.world.requested?.destinations?.map(({ id }) => id) });
    const asBegun = { ids: ['hall', 'web'], quality: { resolution: quality.resolution }, title: '' };
    await lose(studio);
    await studio.pass(1000);
    await studio.confirm();
    expect(asked()).toMatchObject({ ...asBegun, isRecovery: true });
    // The recovery goes by the settings of the running show, but it must not overwrite what the
    // operator has prepared in the store.
    expect(studio.state()).toMatchObject({ veroDestinationIds: ['hall', 'web'], streamTitle: 'Tomorrow' });

    // The second and third attempt follow soon after the first, so the count is not reset and the
    // delays grow to 3 and 6 seconds.
    for (const delayMs of [3000, 6000]) {
      await lose(studio);
      await studio.pass(delayMs);
      await studio.confirm();
    }
    await lose(studio);
    expect(studio.state().veroFailure).not.toBeNull();
    studio.restartBroadcast();
    // A double press must lead to one start. The count of sessions below proves it: the first
    // show, three recoveries and one restart by hand make five.
    studio.restartBroadcast();
    await studio.confirm();
    // A press may follow a change for a weak line.
    expect(asked()).toMatchObject({ ...asBegun, quality: { resolution: '1280x720' }, isRecovery: false });
    expect(studio.world.opened).toHaveLength(5);

    studio.stopSending();
    // A new show, unlike a restart, takes the choices from the store: `hall` is deselected, so
    // `web` and the copy are requested under the new title.
    await studio.goOnAir();
    expect(asked()).toMatchObject({ ids: ['web', 'next time'], title: 'Tomorrow' });
  });

  test('a broadcast is restored when a destination has kept it, not when the service has it', async () => {
    const studio = await onAir();
    await lose(studio);
    await studio.pass(1000);
    const destinations = [
      { destinationId: 'hall', publishing: false },
      { destinationId: 'web', status: 'failed' },
    ];
    // The service has the new session, but `hall` is not publishing yet and `web` has failed. The
    // viewers still see nothing, so the banner must not say that the show is back.
    studio.world.activeVero = { streamId: 'stream-2', destinations };
    await studio.confirm();
    await studio.pass(5000);
    expect([studio.state().recoveryBanner?.phase, ...statuses(studio)]).toEqual(['degraded', 'Ready', 'Offline']);
    // An entry without `publishing: false` and without a failure counts as receiving. One second
    // later `hall` is on air and the warning is gone, but nothing is called restored yet.
    studio.world.activeVero.destinations = [{ destinationId: 'hall' }, { destinationId: 'web', status: 'failed' }];
    await studio.pass(1000);
    expect([studio.state().recoveryBanner, ...statuses(studio)]).toEqual([null, 'VERO', 'Offline']);
    // Only after `hall` has kept the show for this time is the return announced. `web` stays
    // Offline and does not hold the announcement back.
    await studio.pass(KEPT_AFTER_MS);
    expect([studio.state().recoveryBanner?.phase, ...statuses(studio)]).toEqual(['restored', 'VERO', 'Offline']);
  });

  test('a platform that accepts the program slowly also gets that time after a recovery', async () => {
    const studio = await onAir();
    await lose(studio);
    await studio.pass(1000);
    const destinations = ['hall', 'web'].map((destinationId) => ({ destinationId, publishing: false }));
    studio.world.activeVero = { streamId: 'stream-2', destinations };
    await studio.confirm();
    // Much longer than the 13 seconds after which the loss of all destinations ends a session.
    // Since they are connecting and not lost, the session must survive.
    await studio.pass(60_000);
    expect([studio.state().recoveryBanner?.phase, ...statuses(studio)]).toEqual(['degraded', 'Ready', 'Ready']);
    studio.world.activeVero.destinations = [{ destinationId: 'hall' }, { destinationId: 'web' }];
    await studio.pass(5000);
    expect([studio.state().veroStreamId, ...statuses(studio)]).toEqual(['stream-2', 'VERO', 'VERO']);
    // No change was sent to the service: destinations that connect slowly are not removed and
    // added again, which would make them start over.
    expect(studio.world.told).toEqual([]);
  });

  test('while the internet is down, one fresh session waits for the destinations, for ten minutes at most', async () => {
    const studio = await onAir();
    const fail = () => Promise.all(['hall', 'web'].map((id) => issue(studio, 'failed', id)));
    // Plays one full round: both destinations are lost on air, a new session is opened, and both
    // fail again during its start, before the broadcast is on air.
    const restart = async () => {
      await fail();
      // The loss of all destinations is noticed after 13 seconds, and the first attempt follows
      // one second later, so the request for a session waits after 14 seconds.
      await studio.pass(14_000);
      await studio.answer('ingest');
      await fail();
      await studio.answer('offer');
      await studio.hear((socket) => socket.onStreamVero());
    };
    await restart();
    // In three minutes no further session may be opened. The destinations failed in a fresh
    // session, too, so another one would not help, and Studio waits in `stream-2`.
    await studio.pass(180_000);
    expect(studio.state()).toMatchObject({
      veroStreamId: 'stream-2',
      recoveryBanner: { message: expect.stringContaining('None of your destinations receives the show') },
    });
    // A platform that has ended the stream takes it again for a moment.
    await issue(studio, 'recovered', 'hall');
    // The destination comes back, but is lost again after seven seconds. That is too short to
    // count as kept, so neither the banner nor the log may speak of a restored broadcast.
    await studio.pass(7000);
    await issue(studio, 'failed', 'hall');
    await studio.pass(14_000);
    expect(studio.state().recoveryBanner?.phase).toBe('degraded');
    expect(studio.world.log.join()).not.toContain('restored');
    await issue(studio, 'recovered', 'hall');
    // This time `hall` keeps the show for the full period, and the phase changes to restored.
    await studio.pass(KEPT_AFTER_MS);
    expect(studio.state().recoveryBanner?.phase).toBe('restored');

    await studio.pass(100_000);
    await restart();
    // The second wait goes beyond ten minutes, so Studio gives up. Three sessions were opened in
    // all: the first show and one for each of the two rounds.
    await studio.pass(11 * 60_000);
    expect(studio.state()).toMatchObject({ isVero: false, veroFailure: { terminal: { attempts: 1 } } });
    expect(studio.world.opened).toHaveLength(3);
  });

  test('connected accounts that refuse the show get a fresh session, and have no pencil', async () => {
    const studio = createTestBroadcast();
    studio.world.prompt.add('delete');
    // Turns both servers into connected accounts. Such destinations have no key that the operator
    // could correct here, so the message must not send anyone to the pencil.
    patch(studio.store, { destinations: studio.state().destinations.map((one) => ({ ...one, type: 'platform' })) });
    const refuse = () =>
      studio.hear((socket) => {
        // Both accounts refuse the show and quote the key in their reason. The reason must reach
        // the operator, with the key masked.
        for (const destinationId of ['hall', 'web'])
          socket.onStreamIssue({ type: 'destination_failed', destinationId, message: `No ${STREAM_KEY}.` });
      });
    await studio.goOnAir();
    await refuse();
    await studio.pass(14_000);
    // The first loss still leads to a fresh session, and the banner already names the reason. The
    // expressions use the `s` flag because the message has several lines.
    expect(studio.state().recoveryBanner?.message).toMatch(/^Connection interrupted.*“web”: No \*\*\*\./s);
    await studio.confirm();
    await refuse();
    await studio.pass(120_000);
    // After the second refusal the reason is followed directly by the promise that the broadcast
    // resumes by itself, with no advice about a key in between.
    expect(studio.state().recoveryBanner?.message).toMatch(/“web”: No \*\*\*\.\nYour broadcast resumes by itself/);
    await studio.pass(10 * 60_000);
    expect(studio.state().veroFailure?.terminal?.userReason).toContain('“web”: No ***.');
  });

  // Servers close a connection with a wrong key after different times. Some take data first, so
  // the service reports a return that does not last, and Studio must not be misled by it.
  test.each([
    { takesForMs: 0, named: 'at once' },
    { takesForMs: 800, named: 'after 0.8 s' },
    { takesForMs: 2500, named: 'after 2.5 s' },
    { takesForMs: 7000, named: 'after 7 s' },
  ])('a refused key is named within 20 s, and can be corrected on air, if the server closes $named', async (given) => {
    const studio = createTestBroadcast();
    const [hall] = studio.state().destinations;
    if (!hall) throw new Error('The fixture has servers.');
    patch(studio.store, { destinations: [hall] });
    studio.world.activeVero = { streamId: 'stream-1', destinations: [{ destinationId: 'hall', publishing: false }] };
    await studio.goOnAir();
    /** This service reports each connection as soon as it takes the first data. */
    const refuse = async () => {
      // A server that closes at once takes no data, so no return is reported in the row with 0 ms.
      if (given.takesForMs > 0) await issue(studio, 'recovered', 'hall');
      await studio.pass(given.takesForMs);
      await issue(studio, 'failed', 'hall');
    };
    // Keeps each message once, in the order in which it first appeared. The check below thus
    // allows no banner at first and then one text; any third wording would fail.
    const read = new Set<string | undefined>();
    // Twenty rounds with one extra second each: 20 seconds in the row that closes at once, and 160
    // seconds in the row that holds on for seven.
    for (let round = 0; round < 20; round += 1) {
      await refuse();
      expect(whyLost(studio.state().destinations[0] ?? hall, studio.state().keptDestinationIds)).toContain(
        'Check the key',
      );
      await studio.pass(1000);
      read.add(studio.state().recoveryBanner?.message);
    }
    expect([...read]).toEqual([
      undefined,
      expect.stringMatching(/^Nobody receives.*Check the key, the server and.*pencil.*internet connection/s),
    ]);
    // A refused key is not a fault of the session, so no fresh session may be opened, even though
    // nobody receives the show.
    expect([studio.world.opened, statuses(studio)]).toEqual([['stream-1'], ['Offline']]);

    // The corrected key must lead to a new try without a press of a button. Clearing `told` first
    // makes sure that only requests after the correction are counted.
    patch(studio.store, { destinations: studio.state().destinations.map((one) => ({ ...one, streamKey: 'right' })) });
    studio.world.told.length = 0;
    await studio.pass(2000);
    expect(studio.world.told.map(({ added }) => added)).toEqual(['hall']);
    // This return counts at once: the banner closes and the destination is on air without the
    // waiting time, because its key has changed since the refusals.
    await issue(studio, 'recovered', 'hall');
    expect(studio.state()).toMatchObject({ recoveryBanner: null, reconnectingDestinationIds: [] });
    expect(statuses(studio)).toEqual(['VERO']);
  });

  test('a line may break any number of times', async () => {
    const studio = await onAir();
    // Twice as many breaks as the three attempts that a recovery has. Each restart succeeds, so
    // the breaks must not add up to giving up.
    for (let round = 0; round < 6; round += 1) {
      for (const { onConnectionState } of [...studio.world.publishers]) onConnectionState('failed');
      // A failed connection is noticed after two seconds, and the restart follows one second
      // later, so the request for a session waits before these four seconds are over.
      await studio.pass(4000);
      await studio.confirm();
      await studio.pass(10_000);
    }
    expect(studio.state()).toMatchObject({ isVero: true, veroStreamId: 'stream-7', veroFailure: null });
  });

  test('an outage uses up no attempt, and ends the broadcast only after ten minutes', async () => {
    const studio = await onAir();
    studio.world.isReachable = false;
    await lose(studio);
    await studio.pass(100_000);
    // After 100 seconds without the service the banner still names attempt 1. An outage is not the
    // broadcast's fault, so the attempts are kept for the time when the service answers again.
    expect(studio.state().recoveryBanner).toMatchObject({
      attempt: 1,
      message: expect.stringMatching(/^You are off air: VarNelo cannot be reached/),
    });
    studio.world.isReachable = true;
    // Two seconds are enough to notice the return. The text changes before the restart is
    // complete, because the statement that the service cannot be reached is no longer true.
    await studio.pass(2000);
    expect(studio.state().recoveryBanner?.message).toMatch(/^Connection interrupted/);
    await studio.confirm();
    expect(studio.state()).toMatchObject({ isVero: true, veroStreamId: 'stream-2' });

    await studio.pass(100_000);
    studio.world.isReachable = false;
    await lose(studio);
    // This outage lasts longer than ten minutes, so the broadcast is given up. The report counts 0
    // attempts, because none could be made.
    await studio.pass(603_000);
    expect(studio.state()).toMatchObject({ recoveryBanner: null, veroFailure: { terminal: { attempts: 0 } } });
    await studio.pass(60_000);
    // Generation 2 is the first show and its one recovery. Asking whether the service is back does
    // not begin a start, and after giving up nothing begins one either.
    expect(studio.machine.generation()).toBe(2);
  });

  // Something answers in plain text instead of in the service's own form. In the first row this
  // begins before the restart; in the second the request for a session is already out and gets
  // that text itself.
  test.each<[string, (studio: TestBroadcast) => unknown]>([
    [
      'every call',
      ({ world }) => Object.assign(world, { isReachable: false, words: `Key ${STREAM_KEY} is not paid.` }),
    ],
    [
      'only the start',
      async ({ pass, answer, world }) => {
        await pass(1000);
        await answer('ingest', { message: `Key ${STREAM_KEY} is not paid.`, status: 0, isPlainText: true });
        Object.assign(world, { isReachable: false, words: `Key ${STREAM_KEY} is not paid.` });
      },
    ],
  ])(
    'while the service refuses %s in plain text, the operator reads why, and it is tried again',
    async (_what, refuse) => {
      const studio = await onAir();
      await lose(studio);
      await refuse(studio);
      await studio.pass(1000);
      // The words are quoted with the key masked and without their final full stop, since the
      // sentence around them brings its own.
      expect(studio.state().recoveryBanner?.message).toMatch(
        /^You are off air: VarNelo answers “Key \*\*\* is not paid”\./,
      );
      await studio.pass(10 * 60_000);
      expect(studio.state().veroFailure?.message).toContain('VarNelo answered “Key *** is not paid”.');
    },
  );

  test('a media server that is down uses up no attempt either, even if the service answers', async () => {
    const studio = await onAir();
    await lose(studio);
    await studio.pass(1000);
    // Even rounds refuse the session, odd rounds grant it and refuse the offer. Both come with
    // status 503, and in none of the ten rounds may the number of the attempt rise.
    for (let round = 0; round < 10; round += 1) {
      if (round % 2) await studio.answer('ingest');
      await studio.answer(round % 2 ? 'offer' : 'ingest', { message: 'Media is away.', status: 503 });
      expect(studio.state().recoveryBanner).toMatchObject({
        attempt: 1,
        message: expect.stringMatching(/^You are off air: VarNelo cannot be reached/),
      });
      await studio.pass(2000);
    }
    await studio.confirm();
    expect(studio.state().isVero).toBe(true);
  });

  test('the operator does not read that VarNelo cannot be reached once it answers again', async () => {
    const studio = await onAir();
    const shown = () => studio.state().recoveryBanner?.message;
    await lose(studio);
    await studio.pass(1000);
    studio.world.isReachable = false;
    // The request was sent while the service was up and fails with status 0, so the outage begins
    // in the middle of an attempt and not between two of them.
    await studio.answer('ingest', { message: 'No answer.', status: 0 });
    await studio.pass(10_000);
    expect(shown()).toMatch(/^You are off air: VarNelo cannot be reached/);
    studio.world.isReachable = true;
    await studio.pass(2000);
    expect(shown()).toMatch(/^Connection interrupted/);

    await studio.answer('ingest');
    // Now the service grants sessions, but the media server refuses the offer. The operator is
    // still off air for a cause that another session does not remove.
    await studio.answer('offer', { message: 'Media is away.', status: 503 });
    await studio.pass(2000);
    await studio.answer('ingest');
    // A granted session does not prove that the media server is back, because it was granted in
    // the last round, too. The text changes only when the offer is accepted.
    expect(shown()).toMatch(/^You are off air: VarNelo cannot be reached/);
    await studio.answer('offer');
    expect(shown()).toMatch(/^Connection interrupted/);
  });

  test("a restart waits until the server knows of the last session's end, but not for ever", async () => {
    const studio = await onAir();
    // Now nothing succeeds by itself, not even `delete`, so the goodbye of the last publisher
    // stays open and holds up the restart.
    studio.world.prompt.clear();
    await lose(studio);
    await studio.pass(1900);
    // The delay of one second is long over, but the goodbye may take up to two. Opening a session
    // before then could collide with the old one at the server.
    expect(studio.world.waiting.map(({ name }) => name)).not.toContain('ingest');
    await studio.pass(100);
    await studio.confirm();
    // The old calls are answered when the new broadcast is already on air. Their answers belong to
    // `stream-1` and must not touch `stream-2`.
    await studio.answer('delete');
    await studio.answer('end');
    expect(studio.state()).toMatchObject({ isVero: true, veroStreamId: 'stream-2' });
  });

  test('a restart that hangs is given up after 45 seconds; if the account is live elsewhere, recovery ends', async () => {
    const studio = await onAir();
    await lose(studio);
    // One second of delay and 45 seconds for the attempt that nobody answers. The banner then
    // moves on to attempt 2, which begins three seconds later.
    await studio.pass(46_000);
    expect(studio.state().recoveryBanner?.attempt).toBe(2);
    await studio.pass(3000);
    // Two requests for a session wait now. `answer` settles the newer one, so the refusal reaches
    // the running attempt and not the one that was given up.
    await studio.answer('ingest', ELSEWHERE);
    await studio.pass(60_000);
    expect(studio.state()).toMatchObject({
      recoveryBanner: null,
      noticeModal: { title: 'Vero open on another device' },
      // The clock of the scenes goes on in the room.
      veroEndReason: 'MEDIA_SERVER_FAILURE',
    });
    // The first show and two attempts make three. A minute after the refusal there is still no
    // further one, because another device has the show.
    expect(studio.machine.generation()).toBe(3);
  });

  test.each<[string, (studio: TestBroadcast) => unknown]>([
    ['the operator ends it', ({ endVero }) => endVero()],
    ['the account is live elsewhere', ({ pass, answer }) => pass(1000).then(() => answer('ingest', ELSEWHERE))],
    [
      'the Studio gives up',
      async ({ pass, answer }) => {
        for (const delayMs of [1000, 3000, 6000]) {
          await pass(delayMs);
          await answer('ingest', { message: 'Down.' });
        }
      },
    ],
  ])('destinations that were lost are ready for the next broadcast when %s', async (_name, end) => {
    const studio = await onAir();
    // Both destinations are marked as lost on air. After the end this mark would be wrong: it says
    // something about a show that no longer runs, not about the next one.
    for (const id of ['hall', 'web']) await issue(studio, 'failed', id);
    await studio.pass(13_000);
    expect([studio.state().recoveryBanner?.phase, ...statuses(studio)]).toEqual(['recovering', 'Offline', 'Offline']);
    await end(studio);
    expect([studio.state().recoveryBanner, ...statuses(studio)]).toEqual([null, 'Ready', 'Ready']);
  });
});

describe('the watchdog', () => {
  // Returns an event for the table below that reports the given state of the connection to all
  // publishers that still run.
  const connection = (state: RTCPeerConnectionState) => (studio: TestBroadcast) => {
    for (const publisher of studio.world.publishers) publisher.onConnectionState(state);
  };
  const nothingLeaves = ({ world }: TestBroadcast) => Object.assign(world, { isSending: false });
  const nobodyAnswers = ({ world }: TestBroadcast) => Object.assign(world, { isAnswered: false });
  const socketDrops = ({ hear }: TestBroadcast) => hear((socket) => socket.onDisconnect());
  const allDie = (studio: TestBroadcast) => Promise.all(['hall', 'web'].map((id) => issue(studio, 'failed', id)));

  // Six seconds are three samples of the fixture's meter. The second row shows which cause wins:
  // if the connection is also disconnected, the stopped picture is put down to the connection and
  // not to a stall.
  test.each([
    { cause: 'stall', afterMs: 6000, events: [nothingLeaves] },
    { cause: 'socket-lost', afterMs: 6000, events: [nothingLeaves, connection('disconnected')] },
    { cause: 'socket-lost', afterMs: 6000, events: [nobodyAnswers] },
    { cause: 'socket-lost', afterMs: 2000, events: [connection('failed')] },
    { cause: 'destination-lost', afterMs: 13_000, events: [allDie] },
  ])('$cause after $afterMs ms', async ({ cause, afterMs, events }) => {
    const studio = await onAir();
    await studio.pass(10_000);
    for (const event of events) await event(studio);
    // One millisecond before the limit the show is still on air, and the next one ends it. The log
    // then names the cause, which is what tells the rows apart.
    await studio.pass(afterMs - 1);
    expect(studio.state().isVero).toBe(true);
    await studio.pass(1);
    expect(studio.world.log.join('\n')).toContain(`Cause: ${cause} @`);
  });

  test('a lost socket does not end a broadcast while the picture flows, and Studio asks for missed reports', async () => {
    const studio = await onAir();
    await socketDrops(studio);
    // The socket only carries reports. For a minute it is gone while the meter still shows a
    // flowing picture, so there is no reason to interrupt the viewers.
    await studio.pass(60_000);
    const destinations = [{ destinationId: 'hall' }, { destinationId: 'web', status: 'failed' }];
    studio.world.activeVero = { streamId: 'stream-1', destinations };
    // The loss of `web` happened while no report could arrive. Studio therefore asks for the list
    // when the socket is back, and finds it there.
    await studio.hear((socket) => socket.onConnect());
    expect(studio.state()).toMatchObject({ veroStreamId: 'stream-1', reconnectingDestinationIds: ['web'] });
    expect(statuses(studio)).toEqual(['VERO', 'Offline']);
  });

  test('a platform that accepts the program slowly is neither on air nor lost', async () => {
    const studio = createTestBroadcast();
    studio.world.activeVero = { streamId: 'stream-1', destinations: [{ destinationId: 'hall', publishing: false }] };
    await studio.goOnAir();
    await studio.pass(50_000);
    // After 50 seconds `hall` is listed as not yet publishing, and `web` is not listed at all.
    // Neither proves a loss, so both stay Ready and the session goes on.
    expect([studio.state().veroStreamId, ...statuses(studio)]).toEqual(['stream-1', 'Ready', 'Ready']);
    studio.world.activeVero.destinations = [{ destinationId: 'hall' }, { destinationId: 'web' }];
    await studio.pass(5000);
    expect(statuses(studio)).toEqual(['VERO', 'VERO']);
    // `web` was listed as receiving before and is absent now. In contrast to the start of this
    // test, that absence means a loss, which shows after the wait below.
    studio.world.activeVero.destinations = [{ destinationId: 'hall' }];
    await studio.hear((socket) => socket.onConnect());
    await studio.pass(12_000);
    expect(statuses(studio)).toEqual(['VERO', 'Offline']);
  });

  test('a connection that is too slow for a destination is reported, and the destination stays on air', async () => {
    const studio = await onAir();
    patch(studio.store, {
      destinations: studio.state().destinations.map((one) => ({ ...one, name: `Church ${one.id}` })),
    });
    // The service may name it only by its id.
    await issue(studio, 'slow', 'web');
    expect(studio.state().noticeModal).toMatchObject({
      title: '“Church web” is receiving the show too slowly',
      text: expect.stringContaining('deselect a destination and press “Apply live changes”'),
      isInCorner: true,
    });
    expect(statuses(studio)).toEqual(['VERO', 'VERO']);
  });

  describe('a destination that drops the show in its first seconds and takes it again', () => {
    // Takes the broadcast to the moment of the return: on air for 3 seconds, then `hall` is lost
    // for 6 seconds and disappears from the list, then it is reported as back. The other
    // destinations are listed throughout.
    const returnAfterDrop = async (type: DestinationRecord['type'], ids: string[]) => {
      const studio = createTestBroadcast();
      const destinations = studio.state().destinations.filter(({ id }) => ids.includes(id));
      patch(studio.store, { destinations: destinations.map((one) => ({ ...one, type })) });
      const others = ids.filter((id) => id !== 'hall').map((destinationId) => ({ destinationId }));
      studio.world.activeVero = { streamId: 'stream-1', destinations: [{ destinationId: 'hall' }, ...others] };
      await studio.goOnAir();
      await studio.pass(3000);
      await issue(studio, 'failed', 'hall');
      studio.world.activeVero.destinations = others;
      await studio.pass(6000);
      await issue(studio, 'recovered', 'hall');
      return studio;
    };

    test.each(['rtmp', 'platform'] as const)('keeps its session, and nobody is alarmed (%s)', async (type) => {
      const studio = await returnAfterDrop(type, ['hall']);
      // Checks each second of the trial period. `hall` still counts as reconnecting until the time
      // is complete, because it could drop the show again, but no banner may alarm the operator.
      for (let seconds = 0; seconds < KEPT_AFTER_MS / 1000; seconds += 1) {
        expect(studio.state()).toMatchObject({ recoveryBanner: null, reconnectingDestinationIds: ['hall'] });
        await studio.pass(1000);
      }
      expect(statuses(studio)).toEqual(['VERO']);
      expect(studio.state()).toMatchObject({
        veroStreamId: 'stream-1',
        recoveryBanner: null,
        reconnectingDestinationIds: [],
      });
    });

    // In both rows something happens between the return and the end of the trial. The trial must
    // then not put `hall` on air when its time is over.
    test.each<[string, (studio: TestBroadcast) => unknown]>([
      [
        'the operator removes it',
        ({ store, state }) =>
          patch(store, {
            destinations: state().destinations.map((one) =>
              one.id === 'hall' ? { ...one, enabled: false, veroStatus: 'stopped' } : one,
            ),
          }),
      ],
      [
        'Studio has missed its next loss',
        ({ world, hear }) => {
          // Studio gets no report of this loss, but reads it from the list after the socket
          // reconnects. `web` shows that a healthy destination is not affected.
          world.activeVero.destinations = [{ destinationId: 'hall', status: 'failed' }, { destinationId: 'web' }];
          return hear((socket) => socket.onConnect());
        },
      ],
    ])('is not on air if %s', async (_what, change) => {
      const studio = await returnAfterDrop('rtmp', ['hall', 'web']);
      await change(studio);
      await studio.pass(KEPT_AFTER_MS);
      expect(statuses(studio)).toEqual(['Offline', 'VERO']);
    });
  });

  test.each([
    ['1920x1080', 'choose a lower resolution'],
    ['1280x720', 'use a cable instead of Wi-Fi'],
  ])('at %s, the notice about a slow connection says what can be done', async (resolution, advice) => {
    const studio = createTestBroadcast({ quality: { ...defaultQuality, resolution } });
    // With a single destination there is nothing to deselect, so the advice depends on the
    // resolution: a lower one if that helps, otherwise a better line.
    patch(studio.store, { destinations: studio.state().destinations.slice(0, 1) });
    await studio.goOnAir();
    await issue(studio, 'slow', 'hall');
    expect(studio.state().noticeModal?.text).toContain(advice);
  });

  test.each<[string, (studio: TestBroadcast) => unknown]>([
    [
      'that destination is removed',
      ({ store, state }) => patch(store, { destinations: state().destinations.slice(0, 1) }),
    ],
    ['the broadcast ends', ({ stopSending }) => stopSending()],
  ])('the notice about a slow connection closes when %s', async (_what, change) => {
    const studio = await onAir();
    await issue(studio, 'slow', 'hall');
    // Opens two notices, so the test can show that removing one destination closes its own notice
    // and leaves the other open.
    await issue(studio, 'slow', 'web');
    await change(studio);
    const open = openNotices(studio.state()).map(({ title }) => title);
    expect(open).not.toContain('“web” is receiving the show too slowly');
    // Covers both rows in one line: if the show goes on, the notice about `hall` must still be
    // open, and if the show has ended, it must be closed.
    expect(open.includes('“hall” is receiving the show too slowly')).toBe(studio.state().isVero);
  });

  const WEB = { destinationId: 'web' };
  // `shown` gives the expected status of `hall`, then of `web`. An entry that Studio cannot assign
  // stands for a destination that it misses in the list. Example: `web` is connecting and `77`
  // receives, so `77` must be `hall`, which gives VERO and Ready.
  test.each([
    { lists: 'all under its own ids', atFirst: [], later: [{ id: '77' }, { id: '78' }], shown: ['VERO', 'VERO'] },
    { lists: 'one under its own id', atFirst: [WEB, { id: '77' }], shown: ['VERO', 'VERO'] },
    { lists: 'one without an id', atFirst: [WEB, { platform: 'Custom RTMP' }], shown: ['VERO', 'VERO'] },
    { lists: 'nobody at first, then only one', atFirst: [], later: [WEB], shown: ['VERO', 'VERO'] },
    {
      lists: 'one under its own id while the other connects',
      atFirst: [{ ...WEB, publishing: false }, { id: '77' }],
      shown: ['VERO', 'Ready'],
    },
    {
      lists: 'one under its own id when the other has failed',
      atFirst: [{ ...WEB, status: 'failed' }, { id: '77' }],
      shown: ['VERO', 'Offline'],
    },
  ])('a healthy broadcast stays if the service lists $lists', async ({ atFirst, later = atFirst, shown }) => {
    const studio = createTestBroadcast();
    studio.world.activeVero = { streamId: 'stream-1', destinations: atFirst };
    await studio.goOnAir();
    await studio.pass(RECEIVED_AFTER_MS);
    // A row without `later` keeps one list throughout, so its final result already holds here. In
    // the others, both destinations must first be on air before the list changes.
    expect(statuses(studio)).toEqual(later === atFirst ? shown : ['VERO', 'VERO']);
    studio.world.activeVero.destinations = later;
    await studio.hear((socket) => socket.onConnect());
    // A wrong match would make destinations look lost, and the session would be replaced after
    // some seconds. A minute leaves enough time for that to show.
    await studio.pass(60_000);
    expect([studio.state().veroStreamId, ...statuses(studio)]).toEqual(['stream-1', ...shown]);
  });

  // The first row checks that entries with unknown ids also end a reported loss. In the second the
  // service renames an entry, and the absence of `hall` must not be read as a loss, because `77`
  // has taken its place.
  test.each([
    { what: 'all were lost for a moment', lost: ['hall', 'web'], atFirst: [{ id: '77' }, { id: '78' }] },
    { what: 'one had the id of Studio before', atFirst: [{ id: 'hall' }, WEB], later: [{ id: '77' }, WEB] },
  ])('healthy destinations stay if the service lists them under its own ids, and $what', async (given) => {
    const studio = createTestBroadcast();
    studio.world.activeVero = { streamId: 'stream-1', destinations: given.atFirst };
    await studio.goOnAir();
    await studio.pass(RECEIVED_AFTER_MS);
    for (const id of given.lost ?? []) await issue(studio, 'failed', id);
    studio.world.activeVero.destinations = given.later ?? given.atFirst;
    await studio.hear((socket) => socket.onConnect());
    await studio.pass(60_000);
    expect([studio.state().veroStreamId, ...statuses(studio)]).toEqual(['stream-1', 'VERO', 'VERO']);
  });

  describe("the operator's own servers, to which the service gives other ids", () => {
    // An entry under the service's own id that does not receive yet. Studio cannot tell from the
    // id which of its servers this is.
    const CONNECTING = { id: '77', status: 'connecting' };
    // The report names the server as the operator does, but with the service's id. The name is
    // therefore the link between the entry in the list and the server in Studio.
    const refuse = ({ hear }: TestBroadcast, destinationName: string, destinationId = '77') =>
      hear((socket) =>
        socket.onStreamIssue({
          type: 'destination_failed',
          platform: 'Custom RTMP',
          destinationId,
          destinationName,
          message: 'Not accepted.',
        }),
      );
    // Gives the servers the names in order and drops those without one, so one name leaves a show
    // with `hall` only.
    const goOnAir = async (destinations: object[], names: string[]) => {
      const studio = createTestBroadcast();
      studio.world.prompt.add('delete');
      const named = studio.state().destinations.flatMap((one, index) => {
        const name = names[index];
        return name ? [{ ...one, name }] : [];
      });
      patch(studio.store, { destinations: named });
      studio.world.activeVero = { streamId: 'stream-1', destinations };
      await studio.goOnAir();
      return studio;
    };

    test('one that refuses the show is offline while it is tried again, and the other one stays on air', async () => {
      const studio = await goOnAir([CONNECTING, { id: '78', status: 'publishing' }], ['Church', 'Hall']);
      await studio.pass(4000);
      // One of two receives, but nothing says which. Showing either as on air would be a guess, so
      // both wait as Ready.
      expect(statuses(studio)).toEqual(['Ready', 'Ready']);
      // The report ties `77` to Church, so the receiving entry `78` must be Hall. Both get a
      // definite status from this one report.
      await refuse(studio, 'Church');
      // Looks each second, because the retries of Church could otherwise make a status flicker
      // without being noticed at the end.
      for (let seconds = 0; seconds < 60; seconds += 1) {
        await studio.pass(1000);
        expect(statuses(studio)).toEqual(['Offline', 'VERO']);
      }
      expect(studio.state().veroStreamId).toBe('stream-1');
    });

    test('if the only one refuses the show, the operator reads that nobody receives it, until its key is corrected', async () => {
      const studio = await goOnAir([CONNECTING], ['Church']);
      await studio.pass(5000);
      await refuse(studio, 'Church');
      await studio.pass(60_000);
      expect(studio.state().recoveryBanner?.message).toMatch(/^Nobody receives your show. “Church”: Not accepted\./);
      patch(studio.store, { destinations: studio.state().destinations.map((one) => ({ ...one, streamKey: 'new' })) });
      await studio.pass(5000);
      // The corrected server appears under a new id. It must be recognised as Church all the same,
      // and the banner that nobody receives the show must close.
      studio.world.activeVero.destinations = [{ id: '79', status: 'publishing' }];
      await studio.pass(3000);
      expect([studio.state().recoveryBanner, ...statuses(studio)]).toEqual([null, 'VERO']);
    });

    test('of two that refused the show, the corrected one is on air', async () => {
      const studio = await goOnAir([], ['Church', 'Hall']);
      await refuse(studio, 'Church', '77');
      await refuse(studio, 'Hall', '78');
      // The list keeps only `78`, which the report has tied to Hall. This matters later: the entry
      // that joins it can then only be Church.
      studio.world.activeVero = { streamId: 'stream-1', destinations: [{ id: '78', status: 'failed' }] };
      await studio.pass(60_000);
      const corrected = studio
        .state()
        .destinations.map((one) => (one.name === 'Church' ? { ...one, streamKey: 'new' } : one));
      patch(studio.store, { destinations: corrected });
      // The new entry receives. It must count for the corrected Church, while Hall stays Offline,
      // and the banner closes since somebody receives the show again.
      studio.world.activeVero.destinations.push({ id: '79', status: 'publishing' });
      await studio.pass(15_000);
      expect([studio.state().recoveryBanner?.message, ...statuses(studio)]).toEqual([undefined, 'VERO', 'Offline']);
    });

    test('of two that were lost in the first seconds, only the one that returns is on air', async () => {
      const receiving = { id: '77', status: 'publishing' };
      const studio = await goOnAir([receiving, { id: '78', status: 'publishing' }], ['Church', 'Hall']);
      await studio.pass(RECEIVED_AFTER_MS);
      for (const name of ['Church', 'Hall']) await refuse(studio, name, '');
      // One receiving entry remains for two lost servers. The list alone does not say whose it is;
      // the report below names Church.
      studio.world.activeVero.destinations = [receiving];
      await studio.hear((socket) =>
        socket.onStreamIssue({ type: 'destination_recovered', platform: 'Custom RTMP', destinationName: 'Church' }),
      );
      await studio.pass(30_000);
      // After 30 seconds the trial of Church is over. Hall must not profit from the entry that
      // belongs to Church.
      expect(statuses(studio)).toEqual(['VERO', 'Offline']);
    });

    test('of two with the same name, nobody knows which one refuses the show, so the healthy one is not interrupted', async () => {
      const studio = await goOnAir([], ['Church', 'Church']);
      await studio.pass(RECEIVED_AFTER_MS);
      studio.world.activeVero.destinations = [CONNECTING, { id: '78', status: 'publishing' }];
      // The service may give it another id each time, or none.
      for (const id of ['77', '79', '', '']) await refuse(studio, 'Church', id);
      await studio.pass(60_000);
      expect([studio.state().veroStreamId, ...statuses(studio)]).toEqual(['stream-1', 'VERO', 'VERO']);
    });

    test('a server of the same name that is not in the show does not matter', async () => {
      const studio = createTestBroadcast();
      const [hall, web] = studio.state().destinations;
      if (!hall || !web) throw new Error('The fixture has two servers.');
      // Both servers have the same name, but `hall` is deselected. The name is thus unique within
      // the show, and the report can be assigned to `web`.
      patch(studio.store, {
        destinations: [
          { ...hall, name: 'Church', enabled: false },
          { ...web, name: 'Church' },
        ],
      });
      await studio.goOnAir();
      await refuse(studio, 'Church');
      expect(statuses(studio)).toEqual(['Ready', 'Offline']);
    });

    test("the Studio's own id means one server, whoever else has its name", async () => {
      const studio = await goOnAir([], ['Church', 'Church']);
      await studio.pass(RECEIVED_AFTER_MS);
      // `web` is an id of Studio, so it decides, and the shared name is not consulted. In the test
      // before the last one, the ids were unknown and the same name made the report useless.
      await refuse(studio, 'Church', 'web');
      expect(statuses(studio)).toEqual(['VERO', 'Offline']);
    });
  });

  test('a lost destination that is removed stays out, and the loss of the others is noticed', async () => {
    const studio = await onAir();
    await issue(studio, 'failed', 'web');
    // The removal is refused once, so Studio has to ask again. Until the service has agreed, `web`
    // must not come back through its retries, either.
    studio.world.refusesChanges = true;
    patch(studio.store, { destinations: studio.state().destinations.filter(({ id }) => id !== 'web') });
    await studio.pass(1000);
    studio.world.refusesChanges = false;
    await studio.pass(60_000);
    // The refused request and its repetition are equal: both remove `web`, and neither adds
    // anything. A third would mean that Studio does not notice the success.
    expect(studio.world.told).toEqual(Array(2).fill({ sent: 'hall', added: '', removed: 'web' }));
    await issue(studio, 'failed', 'hall');
    await studio.pass(13_000);
    // `hall` is now the only destination, so its loss leaves nobody. If the removed `web` still
    // counted, the show would seem to have another receiver.
    expect(studio.state().recoveryBanner?.phase).toBe('recovering');
  });

  test('a lost destination is tried again when its server is corrected', async () => {
    const studio = await onAir();
    await issue(studio, 'failed', 'web');
    // Uses up the four tries that a lost destination has. Only then does the test show that the
    // correction itself begins a new series.
    await studio.pass(60_000);
    const corrected = studio
      .state()
      .destinations.map((one) => (one.id === 'web' ? { ...one, streamKey: 'right' } : one));
    patch(studio.store, { destinations: corrected });
    await studio.pass(1000);
    // Four tries before the correction and one within a second after it.
    expect(studio.world.told).toHaveLength(5);
    expect(studio.state().reconnectingDestinationIds).toEqual(['web']);
  });

  test('a weak connection is shown, and so is its return', async () => {
    const studio = await onAir();
    connection('disconnected')(studio);
    expect(studio.state().recoveryBanner?.phase).toBe('degraded');
    connection('connected')(studio);
    // The connection has recovered by itself: the return is shown, and the session is still
    // `stream-1`, so nothing was restarted.
    expect(studio.state()).toMatchObject({ recoveryBanner: { phase: 'restored' }, veroStreamId: 'stream-1' });
  });

  test('a lost destination is tried four times, and again when it is lost again', async () => {
    const studio = await onAir();
    await issue(studio, 'failed', 'web');
    for (const [index, delayMs] of [1000, 2000, 4000, 8000].entries()) {
      // Each failed try can bring another report. It must not shorten the delay, nor start a
      // second series of tries beside the first.
      await issue(studio, 'failed', 'web');
      await studio.pass(delayMs - 1);
      expect(studio.state().reconnectingDestinationIds).toEqual(['web']);
      // The delay doubles from 1 to 8 seconds. One millisecond before each try the number of
      // requests equals the index: 0, 1, 2 and 3.
      expect(studio.world.told).toHaveLength(index);
      await studio.pass(1);
    }
    await studio.pass(60_000);
    expect(studio.world.told).toEqual(Array(4).fill({ sent: 'hall,web', added: 'web', removed: '' }));
    // After the fourth try `web` is given up: it is Offline and no longer listed as reconnecting.
    // `hall` has stayed on air throughout.
    expect([studio.state().reconnectingDestinationIds, statuses(studio)]).toEqual([[], ['VERO', 'Offline']]);

    // A new loss begins a new series, although the last one was used up. The return after the
    // first try stops it, so the total is five and not more.
    await issue(studio, 'failed', 'web');
    await studio.pass(1000);
    await issue(studio, 'recovered', 'web');
    await studio.pass(60_000);
    expect(studio.world.told).toHaveLength(5);
    expect([studio.state().veroStreamId, statuses(studio)]).toEqual(['stream-1', ['VERO', 'VERO']]);
  });
});

test('a phone that the media server reports becomes a guest with a channel', async () => {
  const studio = await onAir();
  const report = (event: RemoteCameraEvent, payload: object) =>
    studio.hear((socket) => socket.onRemoteCamera(event, payload));
  // Gives the guest's status, whether it is enabled, where it is shown, and whether a sound
  // channel for it exists. Without a guest, the first three are undefined.
  const shown = () => {
    const { relays, channels } = studio.state();
    const phone = relays.find(({ id }) => id === 'p1');
    return [phone?.status, phone?.enabled, phone?.stage, Object.keys(channels).includes('Ana Audio')];
  };
  // A report without an id cannot be assigned to a guest and must not create one.
  await report('remote-camera-slot-created', {});
  expect(shown()).toEqual([undefined, undefined, undefined, false]);
  await report('remote-camera-slot-created', { slotId: 'p1', guestName: 'Ana' });
  expect(shown()).toEqual(['waiting', true, 'preview', true]);
  await report('remote-camera-preview-ready', { slotId: 'p1', previewUrl: 'https://media.test/p1.flv' });
  expect(studio.state().relays[0]).toMatchObject({ status: 'ready', previewUrl: 'https://media.test/p1.flv' });
  // The reports name the phone by `slotId`, `id` or `relayId`. The test uses all three, and each
  // must find the same guest.
  await report('remote-camera-connected', { id: 'p1', status: 'ready' });
  expect(shown()).toEqual(['ready', true, 'preview', true]);
  await report('remote-camera-ended', { relayId: 'p1' });
  expect(shown().slice(0, 3)).toEqual(['ended', false, 'hidden']);
  patch(studio.store, { relays: [] });
  // The operator has removed the guest. A late report about the phone must not bring it back into
  // the list.
  await report('remote-camera-disconnected', { slotId: 'p1' });
  expect(studio.state().relays).toEqual([]);
});

describe('changing the destinations on air', () => {
  // Acts as the operator in the list of destinations: exactly the given ids are selected, and
  // unknown ones are added as copies of the first. Nothing is sent to the service by this; that
  // takes `applyVeroDestinationChanges` or Studio's own follow-up.
  const select = ({ store, state }: TestBroadcast, ...ids: string[]) => {
    const { destinations, veroDestinationIds } = state();
    const [template] = destinations;
    // Deselecting a destination that was lost on air also marks it as stopped. Others that are
    // deselected keep their state until the change is applied.
    const isLost = ({ id, status }: DestinationRecord) => status === 'Offline' && veroDestinationIds.includes(id);
    const known = destinations.map((one): DestinationRecord => {
      const enabled = ids.includes(one.id);
      return { ...one, enabled, ...(!enabled && isLost(one) && { veroStatus: 'stopped' }) };
    });
    const fresh = ids.filter((id) => !destinations.some((one) => one.id === id));
    patch(store, {
      destinations: [
        ...known,
        ...fresh.flatMap((id) =>
          template ? [{ ...template, id, name: id, enabled: true, status: 'Ready' as const }] : [],
        ),
      ],
    });
  };
  const receiving = (...ids: string[]) => ids.map((destinationId) => ({ destinationId, publishing: true }));
  // One line of text per destination: id, status and progress of the change, with a dash where
  // there is no progress to show.
  const shown = ({ state }: TestBroadcast) =>
    state().destinations.map(({ id, status, veroStatus }) => `${id} ${status} ${veroStatus ?? '-'}`);

  test('a change names the format that the broadcast began with', async () => {
    const studio = createTestBroadcast({ quality: { ...defaultQuality, orientation: 'portrait' } });
    await studio.goOnAir();
    // The quality for the next show is changed while this one runs in portrait. The service must
    // still hear portrait, or added destinations would get the wrong format.
    patch(studio.store, { quality: defaultQuality });
    select(studio, 'hall');
    studio.applyVeroDestinationChanges();
    await studio.pass();
    expect(studio.world.toldLandscape).toBe(false);
  });

  test('one request removes a destination and adds another; the rest is not touched', async () => {
    const studio = await onAir();
    select(studio, 'hall', 'club');
    studio.world.changed = { destinations: receiving('hall') };
    studio.applyVeroDestinationChanges();
    // The second press comes while the first change is still under way and must not send another
    // request.
    studio.applyVeroDestinationChanges();
    await studio.pass(500);
    expect(studio.world.told).toEqual([{ sent: 'hall,club', added: 'club', removed: 'web' }]);
    // Until the service confirms the change, both destinations are in between: `web` still counts
    // as on air and is stopping, `club` is Ready and starting.
    expect(shown(studio)).toEqual(['hall VERO -', 'web VERO stopping', 'club Ready starting']);
    // Its end is no loss, whatever the service calls it.
    await issue(studio, 'failed', 'web');
    studio.world.activeVero = { streamId: 'stream-1', destinations: receiving('hall', 'club') };
    await studio.pass(1000);
    // The list now shows `club` and no longer `web`. Because `web` was removed on purpose, it is
    // stopped without an error, although the service called its end a failure.
    expect(shown(studio)).toEqual(['hall VERO -', 'web Offline stopped', 'club VERO vero']);
    expect(studio.state().destinations[1]?.veroError).toBeUndefined();
    expect(studio.state()).toMatchObject({ veroDestinationIds: ['hall', 'club'], veroDestinationUpdating: false });
  });

  test.each([
    { says: 'nothing', destinations: [], status: 'unconfirmed', text: 'Could not be confirmed: club.' },
    {
      says: 'a failure',
      destinations: [...receiving('hall', 'web'), { destinationId: 'club', status: 'failed' }],
      status: 'failed',
      text: 'publishing: club.',
    },
  ])('one of which the service says $says is named, stays selected, and can still arrive', async (given) => {
    const studio = await onAir();
    select(studio, 'hall', 'web', 'club');
    // In the first row the list is empty and confirms nothing; in the second it names the failure
    // of `club`. The text of the notice must keep these two apart.
    studio.world.activeVero = { streamId: 'stream-1', destinations: given.destinations };
    studio.applyVeroDestinationChanges();
    await studio.pass(12_000);
    expect(shown(studio)[2]).toBe(`club Offline ${given.status}`);
    expect(studio.state().noticeModal?.text).toContain(given.text);
    // `club` is selected but not yet part of the show, so a loss of it does not count among the
    // receiving destinations.
    expect(studio.state().veroDestinationIds).toEqual(['hall', 'web']);

    // The service reports the arrival after the notice. `club` then joins the show without another
    // press by the operator.
    await issue(studio, 'recovered', 'club');
    expect(studio.state().veroDestinationIds).toEqual(['hall', 'web', 'club']);
  });

  test('a destination that is accepted after a minute is starting until then', async () => {
    const studio = await onAir();
    select(studio, 'hall', 'web', 'club');
    // The list names the others but not `club`. That is a statement, unlike an empty list: the
    // service works and `club` has just not arrived, so Studio waits longer than the 12 seconds of
    // the test above.
    studio.world.activeVero = { streamId: 'stream-1', destinations: receiving('hall', 'web') };
    studio.applyVeroDestinationChanges();
    await studio.pass(55_000);
    expect([shown(studio)[2], studio.state().noticeModal]).toEqual(['club Ready starting', null]);
    studio.world.activeVero = { streamId: 'stream-1', destinations: receiving('hall', 'web', 'club') };
    await studio.pass(6000);
    expect(shown(studio)[2]).toBe('club VERO -');
    expect(studio.state().veroDestinationIds).toEqual(['hall', 'web', 'club']);
  });

  test('an added server that refuses the show has failed, and can be removed', async () => {
    const studio = await onAir();
    select(studio, 'hall', 'web', 'club');
    // The service lists `club` under its own id `79`, without a status. Taken alone, this entry
    // would look like a destination that receives.
    studio.world.activeVero = { streamId: 'stream-1', destinations: [...receiving('hall', 'web'), { id: '79' }] };
    studio.applyVeroDestinationChanges();
    await studio.pass(2000);
    const named = { platform: 'Custom RTMP', destinationId: '79', destinationName: 'club' };
    // Name and id together show that `79` is `club`. From here on the entry must not count as its
    // arrival, however long it stays in the list.
    await studio.hear((socket) => socket.onStreamIssue({ type: 'destination_failed', ...named }));
    await studio.pass(60_000);
    expect(shown(studio)).toEqual(['hall VERO -', 'web VERO -', 'club Offline failed']);
    expect(studio.state().noticeModal?.text).toContain('Did not start publishing: club.');
  });

  test('an added server that the service lists under its own id comes on air, too', async () => {
    const studio = await onAir();
    select(studio, 'hall', 'web', 'club');
    // Three unknown ids stand for three selected destinations, so there is nobody left who could
    // be missing, and `club` counts as arrived.
    studio.world.activeVero = { streamId: 'stream-1', destinations: receiving('77', '78', '79') };
    studio.applyVeroDestinationChanges();
    await studio.pass(15_000);
    expect([shown(studio)[2], studio.state().noticeModal]).toEqual(['club VERO -', null]);
  });

  test('the operator has time to replace a lost destination, and is told when none is left', async () => {
    const studio = await onAir();
    await Promise.all(['hall', 'web'].map((id) => issue(studio, 'failed', id)));
    await studio.pass(5000);
    // Chooses a replacement before the 13 seconds are over after which the loss of all would end
    // the session. Nobody receives the show until the change is applied, so the operator is told.
    select(studio, 'club');
    expect(studio.state().noticeModal?.title).toBe('Nobody receives this broadcast');
    // Without the choice of `club`, the session would have been replaced long ago. It must wait,
    // or the operator's change would meet another broadcast.
    await studio.pass(60_000);
    studio.world.activeVero = { streamId: 'stream-1', destinations: receiving('club') };
    studio.applyVeroDestinationChanges();
    await studio.pass(2000);
    expect(studio.state()).toMatchObject({ veroStreamId: 'stream-1', veroDestinationIds: ['club'] });
  });

  test('a deselected destination that never received is also removed at the service', async () => {
    const studio = await onAir();
    select(studio, 'hall', 'web', 'club');
    studio.applyVeroDestinationChanges();
    await studio.pass(12_000);
    // `club` was added at the service but did not arrive. Deselecting it must remove it there
    // without a press of a button, or it could come on air later against the operator's choice.
    select(studio, 'hall', 'web');
    await studio.pass(6000);
    expect(studio.world.told.at(-1)).toEqual({ sent: 'hall,web', added: '', removed: 'club' });
  });

  test('if the service refuses a change, everything stays as it was', async () => {
    const studio = await onAir();
    select(studio, 'hall', 'club');
    studio.world.refusesChanges = true;
    await studio.applyVeroDestinationChanges();
    // `web` keeps its place on air, because its removal was refused, too. Only `club`, which was
    // to be added, is marked as failed.
    expect(shown(studio)).toEqual(['hall VERO -', 'web VERO -', 'club Ready failed']);
    expect(studio.state()).toMatchObject({
      veroDestinationIds: ['hall', 'web'],
      noticeModal: { title: 'Destination Update Failed' },
    });
  });

  // Status 0 says that the answer was lost, not that the change was refused. Studio has to find
  // out from the list what the service has done.
  const UNANSWERED = { message: 'No answer.', status: 0 };
  // Each row gives what the list shows afterwards. With `club` in it, the change was made; with
  // `web` still in it, it was not; an empty list leaves it open, and the notice says so.
  test.each([
    {
      name: 'was made all the same',
      receiving: receiving('hall', 'club'),
      rows: ['hall VERO -', 'web Offline stopped', 'club VERO vero'],
      ids: ['hall', 'club'],
      title: undefined,
    },
    {
      name: 'never reached the service',
      receiving: receiving('hall', 'web'),
      rows: ['hall VERO -', 'web VERO -', 'club Ready failed'],
      ids: ['hall', 'web'],
      title: 'Destination Update Failed',
    },
    {
      name: 'may have been made',
      receiving: [],
      rows: ['hall VERO -', 'web Offline stopped', 'club Offline unconfirmed'],
      ids: ['hall'],
      title: 'Destination Update Not Confirmed',
    },
  ])('a change whose answer is lost, and which $name', async (given) => {
    const studio = await onAir();
    select(studio, 'hall', 'club');
    studio.world.activeVero = { streamId: 'stream-1', destinations: given.receiving };
    // Holds the change back so that the test can lose its answer. The name is put back afterwards,
    // because later requests must succeed by themselves.
    studio.world.prompt.delete('change');
    studio.applyVeroDestinationChanges();
    await studio.answer('change', UNANSWERED);
    studio.world.prompt.add('change');
    await studio.pass(13_000);
    expect(shown(studio)).toEqual(given.rows);
    expect(studio.state()).toMatchObject({ veroDestinationIds: given.ids, veroDestinationUpdating: false });
    expect(studio.state().noticeModal?.title).toBe(given.title);

    // In every case, deselecting the destination removes it and closes the notice.
    select(studio, ...given.ids);
    await studio.pass(6000);
    // Where a notice was shown, `club` may still be known to the service, so its removal is sent.
    // In the first row `club` belongs to the show and stays.
    if (given.title) expect(studio.world.told.at(-1)?.removed).toBe('club');
    expect(studio.state().noticeModal).toBeNull();
  });

  test('a destination that returns during a change does not undo it', async () => {
    const studio = await onAir();
    await issue(studio, 'failed', 'hall');
    select(studio, 'hall', 'club');
    studio.world.prompt.delete('change');
    studio.applyVeroDestinationChanges();
    await studio.pass(2000);
    // The retry of `hall` was due after one second, but the change is still open. Sending it now
    // could name destinations from before the change.
    expect(studio.world.told).toHaveLength(1);
    await studio.answer('change');
    // The retry follows the answer and goes by the new selection. It names `club` and not `web`,
    // so it does not bring back what the operator has removed.
    expect(studio.world.told[1]).toEqual({ sent: 'hall,club', added: 'hall', removed: '' });
  });

  test('an answer that comes after the end does not affect the next broadcast', async () => {
    const studio = await onAir();
    studio.world.prompt.add('end');
    select(studio, 'hall', 'club');
    studio.world.prompt.delete('change');
    studio.applyVeroDestinationChanges();
    await studio.pass();
    // Ends the show while the change is still unanswered. `end` is answered at once here, so the
    // next show can begin without an open request to end.
    await studio.endVero();
    await studio.goOnAir();
    await studio.pass(RECEIVED_AFTER_MS);
    const before = shown(studio);
    expect(before).toEqual(['hall VERO -', 'web Ready -', 'club VERO -']);
    // This answer belongs to the first show. The second has the same destinations, so an answer
    // that was applied by their ids alone would change its rows.
    await studio.answer('change');
    await studio.pass(15_000);
    expect(shown(studio)).toEqual(before);
    expect(studio.state()).toMatchObject({ noticeModal: null, veroDestinationIds: ['club', 'hall'] });
  });
});
