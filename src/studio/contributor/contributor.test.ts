/*
 * Runs the real contributor against a simulated service, media server and window storage, under
 * fake time. `launch` builds one Studio around a mutable `world`; tests change that object to
 * decide what the service answers and how the media behaves, then move the clock so that polling,
 * reports and reconnects take place. Results are read from the store's session, the notices, the
 * list of requests made and the count of open publications. Starting twice with the same storage
 * stands for a reload of the page.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PendingInvitation } from '../../../bridge/guests/invitations';
import type { ContributionRecord } from '../../../bridge/guests/production';
import { createStore, patch } from '../../store';
import { emptyComposition } from '../composition';
import { createDialogs, createNotices, type StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { SilentServer } from '../webrtc';
import { createContributor } from './createContributor';
import { hostDecisionOf } from './figures';
import { NOTHING_TO_SEND } from './joinRefusal';

// The clock is replaced before a Studio is launched, because polls, reports and reconnects depend
// on timers that the tests must control.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

type Told = Partial<ContributionRecord> & { endedReason?: string };
/**
 * The shape of a refused request. The default 409 matters in the tests that tell refusals apart by
 * status.
 */
const refuse = (message: string, status = 409) => ({ ok: false, message, status });
/**
 * A visible text in the picture gives Studio something to send. The test that empties
 * `textSources` shows the refusal that follows without it.
 */
const TEXT = { id: 't', name: 'Text', content: 'Hello', x: 0, y: 0, w: 10, h: 10, visible: true };

/** What the window keeps over a reload of its page. */
const createWindowStorage = () => {
  // The map lives as long as the storage object, so handing that object to a second `launch`
  // passes on what the first one saved.
  const items = new Map<string, string>();
  return {
    getItem: (key: string) => items.get(key) ?? null,
    setItem: (key: string, value: string) => void items.set(key, value),
    removeItem: (key: string) => void items.delete(key),
  };
};

/** A Studio that joins other shows. The test controls the service and the media server. */
const launch = (windowStorage = createWindowStorage()) => {
  // The fakes below read this object at the moment they are called, so a test can change the
  // behaviour in the middle of a connection.
  const world = {
    asked: [] as string[],
    /** The service's record of Studio's part in the show. */
    told: { tallyState: 'idle' } as Told,
    /** The status in Studio's last report. */
    reported: '',
    answers: {} as Record<string, () => unknown>,
    /** Whether the media server accepts an offer, connects and can be reached. */
    media: { takes: true, connects: true, isThere: true },
    /** Whether events of the account arrive. */
    hasEvents: false,
    publications: 0,
    sending: 0,
    // Does nothing until the first publication, which replaces it with its own state listener. A
    // test can then report a state of the newest connection.
    lose: (_state: RTCPeerConnectionState) => {},
    nickname: undefined as { onReady: () => void; onCancel?: () => void } | undefined,
    pending: [] as PendingInvitation[],
    /** The storage for "Don't ask me again" on this computer. */
    joinsPhone: 'true' as string | null,
    /** Whether the system's browser opens a page; `undefined` if Studio itself runs in a browser. */
    opensPages: undefined as boolean | undefined,
    // Replaced with the contributor's listener when it subscribes to join links. Calling it acts
    // like opening a link from outside.
    pushLink: (_code: string) => {},
  };
  // The nickname 'ada' is what the first test expects back as the label 'Ada'. The guest list
  // counts as read, so it does not hold back automatic joins unless a test says so.
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    user: { nickname: 'ada', category: 'Musician' } as never,
    textSources: [TEXT] as never,
    isGuestListRead: true,
  });
  // Makes a fake request that logs its name before it answers, so even one that never resolves
  // appears in `asked`. An entry in `answers` replaces the whole answer; otherwise the default is
  // built at call time and marked as ok.
  const call = (name: string, answer: () => object) => async () => {
    world.asked.push(name);
    return world.answers[name]?.() ?? { ok: true, ...answer() };
  };
  const production = { id: 'p', title: 'Harbour' };
  // Built anew for each answer, so a change to `told` shows up in the next report.
  const contribution = () => ({ contribution: { id: 'c', ...world.told } });
  const { open, actions: dialogs } = createDialogs();
  // Stands for the audio track that is sent. Muting flips `enabled` on this same object, which
  // lets a test see it without a new publication.
  const sound = { enabled: true };
  const contributor = createContributor({
    storage: {
      // Answers the same for whatever key is asked, so the stored choice is the only thing this
      // storage models.
      getItem: () => world.joinsPhone,
      setItem: (_key, value) => {
        world.joinsPhone = value;
      },
      removeItem: () => {},
    },
    windowStorage,
    store,
    dialogs,
    notices: createNotices(store),
    token: () => 'token',
    addLog: () => {},
    closeBroadcastHub: () => {},
    onTokenRefused: () => {},
    bridge: {
      production: {
        resolveInvite: call('resolve', () => ({
          production,
          owner: { name: 'Hanna' },
          viewer: { isOwner: false },
          supportedSources: ['camera'],
        })),
        joinContribution: call('join', () => ({ production, ...contribution(), ingest: { video: {} } })),
        heartbeatContribution: (report: { status: string }) => {
          // The status is kept before the answer is produced, so it is known even if the test
          // makes the report fail or hang.
          world.reported = report.status;
          return call('heartbeat', contribution)();
        },
        disconnectContribution: call('disconnect', contribution),
        onJoinLink: (listener: typeof world.pushLink) => {
          world.pushLink = listener;
          return () => {};
        },
      },
      invitations: {
        // Bypasses `call`, because invitations are polled repeatedly and would otherwise fill
        // `asked`, whose exact content some tests compare.
        pending: async () => world.answers.pending?.() ?? { ok: true, invitations: world.pending },
        accept: call('accept', () => ({ inviteCode: 'ABC123', production })),
        decline: call('decline', () => ({})),
        hold: call('hold', () => ({})),
      },
      inviteSettings: { setAutoJoinOwnVero: call('remember', () => ({ settings: null })) },
      // A getter, so `opensPages` can be set after the launch. Undefined leaves the bridge without
      // this part, as in a browser.
      get webOverlay() {
        return world.opensPages === undefined ? undefined : { openExternal: async () => ({ ok: world.opensPages }) };
      },
    } as never,
    accountEvents: { isVero: () => world.hasEvents, watch: () => () => {}, listen: () => () => {} },
    program: { onAir: createStore({ composition: emptyComposition(store.getState()) }) } as never,
    feeds: { sources: createStore({}) } as never,
    sound: { tapMaster: () => ({ track: sound }) } as never,
    guests: { followRoom: () => () => {} },
    // Only keeps the request. The test decides when the nickname is ready by calling `onReady`.
    askForNickname: (request) => {
      world.nickname = request;
    },
    // `publications` counts every attempt ever made, while `sending` goes down again on stop.
    // Together they tell a reused connection from a new one, and show whether one was left open.
    publish: ({ output }, { onConnectionState, onSample }) => {
      const { takes, connects, isThere } = world.media;
      world.publications += 1;
      world.sending += 1;
      output.tapMaster();
      world.lose = onConnectionState;
      const started = async () => {
        // The two errors are different cases: a silent server may be tried for as long as it
        // takes, while a plain refusal counts towards giving up.
        if (!isThere) throw new SilentServer('No answer.');
        if (!takes) throw new Error('Refused.');
        // The start resolves first and the connection state follows after 100 ms, so a server can
        // accept the offer and the media still fail.
        setTimeout(onConnectionState, 100, connects ? 'connected' : 'failed');
        // One sample arrives at once, which fills the metrics in the store before the connection
        // is up.
        onSample({ metrics: { bitrateKbps: 4000 }, entries: [] } as never);
      };
      const stop = async () => {
        world.sending -= 1;
      };
      return { started: started(), stop };
    },
  });
  const session = () => store.getState().contributorSession;
  // The code is typed untidily on purpose: 'ab-c1 23' has to become ABC123. The 200 ms at the end
  // cover the 100 ms that the fake connection takes.
  const join = async () => {
    await contributor.actions.resolveContributionInvite('ab-c1 23');
    await contributor.actions.startProductionContribution();
    await vi.advanceTimersByTimeAsync(200);
  };
  return { ...contributor, world, store, session, join, sound, dialogs: open, pass: vi.advanceTimersByTimeAsync };
};

test('the host sees the picture, mutes it on the same connection, and the leave ends it at once', async () => {
  const studio = launch();
  await studio.join();
  expect(studio.session()).toMatchObject({ phase: 'vero', label: 'Ada', production: { title: 'Harbour' } });
  studio.world.told = { tallyState: 'program', remoteAudioMuted: true };
  // Slightly more than the two seconds between reports, so one further answer brings the new
  // record.
  await studio.pass(2100);
  expect([studio.session().tallyState, studio.sound.enabled]).toEqual(['program', false]);
  expect(hostDecisionOf(studio.session())).toBe('The host has muted you.');
  studio.world.told = { tallyState: 'program', remoteAudioMuted: false };
  await studio.pass(2100);
  // Still one publication after muting and unmuting: the track was switched, and the connection
  // was not made again.
  expect([studio.sound.enabled, studio.world.publications]).toEqual([true, 1]);
  // The host reads it at once. Until then, they could not mute Studio again.
  expect(studio.world.reported).toBe('vero');

  // The service never answers the leave. Sending must therefore stop before the answer, as the
  // check right after the call shows, and the session must become idle by itself within two
  // seconds.
  studio.world.answers.disconnect = () => new Promise(() => {});
  void studio.actions.disconnectProductionContribution();
  expect([studio.world.sending, studio.session().phase]).toEqual([0, 'disconnecting']);
  await studio.pass(2000);
  expect(studio.session()).toMatchObject({ phase: 'idle', tallyState: 'idle' });
});

// The join is cancelled while its request is open, when there is no contribution to disconnect
// yet. Once the late answer names one, exactly one disconnect follows and no media is ever
// published.
test('a cancelled join is withdrawn when its answer arrives late', async () => {
  const studio = launch();
  await studio.actions.resolveContributionInvite('ABC123');
  // A placeholder until the join request is made; the promise below then puts its own resolve
  // function here.
  let answer = (_value: unknown) => {};
  studio.world.answers.join = () =>
    new Promise((resolve) => {
      answer = resolve;
    });
  void studio.actions.startProductionContribution();
  await studio.pass(0);
  await studio.actions.disconnectProductionContribution();
  answer({ ok: true, production: { id: 'p' }, contribution: { id: 'c' }, ingest: {} });
  await studio.pass(0);
  expect(studio.world.asked).toEqual(['resolve', 'join', 'disconnect']);
  expect([studio.session().phase, studio.world.publications]).toEqual(['idle', 0]);
});

// Both kinds of failure use up the same number of attempts. With three publications made and none
// open, the session stays in error until the operator acts.
test.each([
  ['a network that lets no media through', { connects: false }, 3],
  ['a server that refuses', { takes: false }, 3],
])('%s ends the attempts, until the operator tries again', async (_name, media, attempts) => {
  const studio = launch();
  Object.assign(studio.world.media, media);
  await studio.join();
  // Long enough for the automatic attempts and the pauses between them to run out.
  await studio.pass(20_000);
  expect([studio.session().phase, studio.world.publications, studio.world.sending]).toEqual(['error', attempts, 0]);
  Object.assign(studio.world.media, { connects: true, takes: true });
  studio.actions.retryProductionContribution();
  await studio.pass(200);
  expect(studio.session()).toMatchObject({ phase: 'vero', message: '' });
});

// Unlike a refusal, silence does not use up attempts: after 90 seconds the session is still
// recovering at attempt 1.
test('attempts without an answer from the server do not count, and a lost connection is made again', async () => {
  const studio = launch();
  await studio.join();
  // Changed only after the join has connected, so the first publication succeeds and just the
  // later ones meet silence.
  studio.world.media.isThere = false;
  expect(studio.store.getState().contributorMetrics).toMatchObject({ bitrateKbps: 4000 });
  studio.world.lose('disconnected');
  await studio.pass(90_000);
  expect(studio.store.getState().contributorMetrics).toBeNull();
  expect(studio.session()).toMatchObject({ phase: 'recovering', retryAttempt: 1 });
  studio.world.media.isThere = true;
  // Leaves room for the next attempt to begin and for its 100 ms to connect. Success sets the
  // attempt count back to 0.
  await studio.pass(7200);
  expect(studio.session()).toMatchObject({ phase: 'vero', retryAttempt: 0 });
  // Two opposite states arrive with no time between them. Whatever the contributor does with them,
  // one publication may be open afterwards, not two.
  studio.world.lose('disconnected');
  studio.world.lose('connected');
  await studio.pass(5000);
  expect(studio.world.sending).toBe(1);
});

// Each row pairs what the service says with the notice expected, and undefined means that Studio
// keeps sending. An unfamiliar end reason and a 503 leave the show running. A 403 ends it even
// with unfamiliar words, while the sentence about the ended production does so with 409 as well.
test.each<[Told | ReturnType<typeof refuse>, string | undefined]>([
  [{ status: 'revoked' }, 'The host ended your part in this live.'],
  [
    { status: 'disconnected', endedReason: 'away' },
    'You were disconnected from the live for too long, so your part in it ended.',
  ],
  [{ status: 'disconnected', endedReason: 'bored' }, undefined],
  [refuse('This production has ended.', 403), 'The live you joined has ended.'],
  // The service has answered with a plain text.
  [refuse('This production has ended.'), 'The live you joined has ended.'],
  [refuse('Go away.', 403), 'The host ended your part in this live.'],
  [refuse('No time.', 503), undefined],
])('the service says %j', async (said, notice) => {
  const studio = launch();
  await studio.join();
  // Only a refusal has an `ok` field, so its presence decides whether the row replaces the whole
  // answer or just the service's record.
  if ('ok' in said) studio.world.answers.heartbeat = () => said;
  else studio.world.told = said;
  await studio.pass(2100);
  expect(studio.store.getState().noticeModal?.text).toBe(notice);
  expect([studio.session().phase, studio.world.sending]).toEqual(notice ? ['idle', 0] : ['vero', 1]);
});

test('a report that hangs does not delay the next one', async () => {
  const studio = launch();
  await studio.join();
  // Reports made from here on never settle. If each one waited for the one before, the tally set
  // below could not arrive.
  studio.world.answers.heartbeat = () => new Promise(() => {});
  await studio.pass(10_000);
  studio.world.answers = {};
  studio.world.told = { tallyState: 'program' };
  // The hung requests are still open at this point, so the new tally can only come from a report
  // sent after them.
  await studio.pass(7000);
  expect(studio.session().tallyState).toBe('program');
});

test('the dialog says what is wrong with a code, an invite or the picture', async () => {
  const studio = launch();
  const { resolveContributionInvite: resolve, startProductionContribution: start } = studio.actions;
  // Five characters are too few for a code, so the session gets a message about the code itself.
  await resolve('abcde');
  expect(studio.session().message).toBe('The production invite code is invalid.');
  studio.world.answers.resolve = () => refuse('This invite is already in use.');
  // The refused code stays in the session beside the message, and the phase returns to idle, so
  // the operator can try the same code again.
  await resolve('ABC123');
  expect(studio.session()).toMatchObject({
    phase: 'idle',
    inviteCode: 'ABC123',
    message: 'This invite is already in use.',
  });
  studio.world.answers = {};
  // With nothing in the picture, the start stops at 'ready'. The production that was found is
  // kept, and the join can be repeated once a source is back.
  patch(studio.store, { textSources: [] });
  await resolve('ABC123');
  await start();
  expect(studio.session()).toMatchObject({ phase: 'ready', message: NOTHING_TO_SEND });
  patch(studio.store, { textSources: [TEXT] as never });
  // This refusal leads to the nickname request and not to a message in the dialog. When `onReady`
  // is called, the same join goes on and still has the label 'My desk'.
  studio.world.answers.join = () => refuse('Choose a nickname before you join.', 403);
  await start('My desk');
  expect(studio.session()).toMatchObject({ phase: 'ready', message: '' });
  studio.world.answers = {};
  studio.world.nickname?.onReady();
  await studio.pass(200);
  expect(studio.session()).toMatchObject({ phase: 'vero', label: 'My desk' });
});

test('a link never takes the operator out of a show', async () => {
  const studio = launch();
  // A broadcast under recovery counts as an active show, so the link brings a notice in place of
  // the dialog.
  patch(studio.store, { recoveryBanner: { phase: 'recovering', message: '' } });
  studio.world.pushLink('ABC123');
  expect(studio.store.getState().noticeModal).toMatchObject({ title: 'Production already active' });
  patch(studio.store, { recoveryBanner: null, noticeModal: null });
  // The earlier link left nothing behind that blocks this one: the same code now opens the dialog
  // and is resolved at once.
  studio.world.pushLink('ABC123');
  await studio.pass(0);
  expect([studio.dialogs.getState(), studio.session().phase]).toEqual([['join'], 'ready']);
  // The change comes after the code was resolved, so this refusal has to be made at the start of
  // the join, with the phase left at 'ready'.
  patch(studio.store, { system: 'varbinar' });
  await studio.actions.startProductionContribution();
  expect(studio.session()).toMatchObject({ phase: 'ready', message: expect.stringContaining('Leave the webinar') });
});

/**
 * The repeated digit makes an id of 24 characters that is easy to recognise. The owner's name is
 * only a space, so the tests also cover the general name used for a host without one.
 */
const invitation = (digit: string, more = {}) => ({
  id: digit.repeat(24),
  owner: { name: ' ' },
  production: {},
  ...more,
});

test('an invitation is offered once, and declined by its own button only', async () => {
  const studio = launch();
  // The first entry has no owner or production and an id made of a letter outside the hexadecimal
  // digits. It must be passed over without hiding the two after it.
  studio.world.pending = [{ id: 'g'.repeat(24) }, invitation('1'), invitation('2')];
  await studio.pass(4000);
  const first = studio.invitation.getState();
  expect(first).toMatchObject({ id: '1'.repeat(24), ownerName: 'A VarNelo host' });
  // Closing sends nothing to the service, which is why `asked` holds a single 'decline' at the
  // end.
  if (first) studio.actions.closeInvitation(first);
  await studio.pass(4000);
  const second = studio.invitation.getState();
  if (second) studio.actions.declineInvitation(second);
  // The service still lists both invitations. That neither comes back shows that the contributor
  // remembers which ones were answered or closed.
  await studio.pass(4000);
  expect([second?.id, studio.invitation.getState(), studio.world.asked]).toEqual([
    '2'.repeat(24),
    undefined,
    ['decline'],
  ]);
});

test('an invitation stays when its approval does not reach the service', async () => {
  const studio = launch();
  studio.world.pending = [invitation('1')];
  await studio.pass(4000);
  const asked = studio.invitation.getState();
  if (!asked) throw new Error('Nobody is asked.');
  // Status 0 stands for a request that never got an answer. The invitation must survive it, so the
  // operator can approve again.
  studio.world.answers.accept = async () => ({ ok: false, status: 0 });
  await studio.actions.approveInvitation(asked);
  await studio.pass(100);
  expect([studio.invitation.getState()?.id, studio.session().phase]).toEqual([asked.id, 'idle']);
  // Removing the override brings back the default answer, whose code leads straight on to a
  // resolved production.
  delete studio.world.answers.accept;
  await studio.actions.approveInvitation(asked);
  expect([studio.invitation.getState(), studio.session().phase]).toEqual([undefined, 'ready']);
});

test("a link that this Studio has made leads nowhere, and one of the account's other Studios leads there", async () => {
  const studio = launch();
  const slot = { id: 'i', slotId: 'invite:i' };
  // The production's id is 'p' in both calls, so the id alone does not decide. The refusal appears
  // when a relay's link carries the code that the session has resolved.
  const make = (inviteUrl: string) =>
    patch(studio.store, { remoteProduction: { id: 'p', isLeading: true }, relays: [{ ...slot, inviteUrl }] as never });
  await studio.actions.resolveContributionInvite('abc123');
  make('https://a.test/production/join?code=ABC123');
  expect(studio.refusal()).toBe('This is your own production. Send the link to your guest.');
  make('');
  expect(studio.refusal()).toBe('');
});

test('the way back into a show stays at hand, and its link can be opened twice', async () => {
  const studio = launch();
  await studio.actions.resolveContributionInvite('abc123');
  await studio.actions.startProductionContribution('Ada');
  // No time has passed since the start, so the media is not connected and the phase is 'joining'.
  // Opening the link of this very show again is accepted without the notice that another show
  // would bring.
  studio.world.pushLink('ABC123');
  expect([studio.session().phase, studio.store.getState().noticeModal]).toEqual(['joining', null]);
  await studio.actions.disconnectProductionContribution();
  // After leaving, the code remains in the running session. A reload is different: the table below
  // expects it to be gone once the guest has left.
  expect(studio.session()).toMatchObject({ phase: 'idle', inviteCode: 'ABC123' });
});

type Launched = ReturnType<typeof launch>;
/**
 * Returns a function of the Studio, so a table row can hold it before a Studio exists. It changes
 * the record and waits for one report to bring it.
 */
const hearsThat = (told: Told) => (studio: Launched) => {
  studio.world.told = told;
  return studio.pass(2100);
};
// The last column is the code expected after a reload. It is kept when the line or the host was
// merely away, and dropped when the host removed or declined the guest, the show ended, or the
// guest left or signed out.
test.each<[string, (studio: Launched) => unknown, string]>([
  ['nothing else happens', () => {}, 'ABC123'],
  ['the line was away for too long', hearsThat({ status: 'disconnected', endedReason: 'away' }), 'ABC123'],
  ['the host was away for too long', hearsThat({ status: 'disconnected', endedReason: 'host-gone' }), 'ABC123'],
  ['the host has removed the guest', hearsThat({ status: 'revoked' }), ''],
  ['the host has declined', hearsThat({ status: 'disconnected', endedReason: 'declined' }), ''],
  ['the show has ended', hearsThat({ status: 'disconnected', endedReason: 'production-ended' }), ''],
  ['the guest has left', ({ actions }) => actions.disconnectProductionContribution(), ''],
  ['the guest has signed out', ({ dispose }) => dispose(), ''],
  [
    'another host has invited them since',
    async ({ actions }) => {
      await actions.disconnectProductionContribution();
      // This show is only looked up and never joined, yet its code is the one that the next page
      // finds.
      await actions.resolveContributionInvite('XYZ789');
    },
    'XYZ789',
  ],
])('the way back into a show outlasts a reload of the page: %s', async (_what, happens, inviteCode) => {
  const storage = createWindowStorage();
  const studio = launch(storage);
  await studio.join();
  await happens(studio);
  // The storage is read by two launches in turn, because reading the code must not use it up.
  for (const _reload of [1, 2]) expect(launch(storage).session()).toMatchObject({ phase: 'idle', inviteCode });
});

test('after a reload of the page, the guest comes back under the same name', async () => {
  const storage = createWindowStorage();
  const studio = launch(storage);
  await studio.actions.resolveContributionInvite('ABC123');
  // The clock is not moved, so the name is saved by the join itself and does not wait for the
  // media to connect.
  await studio.actions.startProductionContribution('Harbour camera');
  expect(launch(storage).lastName()).toBe('Harbour camera');
  // Disposing stands for signing out: the name is wiped from the storage, so the next launch
  // starts without it.
  studio.dispose();
  expect(launch(storage).lastName()).toBe('');
});

// The reason for the end is the same in both rows. Only whether the guest had been admitted before
// changes what they read.
test.each([
  ['pending', 'The host is not there. Open the link again later.'],
  ['approved', 'The live you joined has ended.'],
] as const)(
  'when the host has not been there for ten minutes, a guest who is %s reads "%s"',
  async (admissionStatus, text) => {
    const studio = launch();
    studio.world.told = { admissionStatus };
    await studio.join();
    // This replaces the whole record, so the last answer has no admission status. The text must
    // rest on what the earlier answers said.
    await hearsThat({ status: 'disconnected', endedReason: 'host-gone' })(studio);
    expect(studio.store.getState().noticeModal).toMatchObject({ text });
  },
);

test('an invitation that could not be read is read again, with or without events', async () => {
  const studio = launch();
  // Events count as working here, but the fake `watch` and `listen` never deliver one. The second
  // read therefore has to come from the contributor itself.
  studio.world.hasEvents = true;
  studio.world.pending = [invitation('1')];
  studio.world.answers.pending = () => refuse('Not now.', 503);
  patch(studio.store, { recoveryBanner: { phase: 'recovering', message: '' } });
  patch(studio.store, { recoveryBanner: null });
  await studio.pass(1000);
  studio.world.answers = {};
  // The refusal is gone, and the invitation must be found within these four seconds.
  await studio.pass(4000);
  expect(studio.invitation.getState()?.id).toBe('1'.repeat(24));
});

test("the operator's phone gets Vero as it was taken, and need not ask again once it has it", async () => {
  const studio = launch();
  studio.world.pending = [invitation('1', { ownVero: true, autoJoin: true })];
  await studio.pass(4000);
  // Nothing has been taken to Vero yet.
  const asked = studio.invitation.getState();
  // The phone gets what has been taken to Vero, so a visible text alone is not enough here, and
  // the refusal tells the operator to use TAKE.
  expect([asked?.isOwnPhone, studio.refusal(true)]).toEqual([true, expect.stringContaining('TAKE')]);
  patch(studio.store, { studioScreenMode: 'single' });
  // The service accepts the join, but the media server stays silent, so the phone does not have
  // the picture yet. The wish not to be asked again must not be saved during this time.
  studio.world.media.isThere = false;
  if (asked) await studio.actions.approveInvitation(asked, { remembers: true });
  await studio.pass(500);
  expect(studio.world.asked).not.toContain('remember');
  // Saving the choice fails once the connection is up. That brings a notice but does not end the
  // contribution.
  studio.world.answers.remember = () => refuse('Not now.');
  studio.world.media.isThere = true;
  await studio.pass(8000);
  expect(studio.session()).toMatchObject({ phase: 'vero', isOwnPhone: true });
  expect(studio.store.getState().noticeModal).toMatchObject({ text: 'Not now.' });
});

/**
 * An admitted guest in the relay list. With one present, a phone must not be joined without
 * asking, since the guest would be heard there too.
 */
const GUEST = { id: 'ana', sourceType: 'mobile-device', contributionId: 'ana', admissionStatus: 'approved' };
test('an automatic join starts as soon as there is a picture to send', async () => {
  const studio = launch();
  studio.world.hasEvents = true;
  studio.world.pending = [invitation('1', { ownVero: true, autoJoin: true })];
  const { user } = studio.store.getState();
  // Taking the user away and putting them back acts as a sign-in, which makes the contributor look
  // at the invitations.
  patch(studio.store, { user: null });
  patch(studio.store, { user });
  await studio.pass(1000);
  expect(studio.session().phase).toBe('idle');
  // There is now a picture to send. Nobody approves anything in this test, so reaching 'vero'
  // shows that the join began by itself.
  patch(studio.store, { studioScreenMode: 'single' });
  await studio.pass(4000);
  expect(studio.session()).toMatchObject({ phase: 'vero', isOwnPhone: true });
});

// The invitation arrives while Studio is busy. When that ends, the state would allow an automatic
// join, but this invitation must go on waiting for an answer.
test.each<[string, object, object]>([
  ['the end of a broadcast', { isVero: true }, { isVero: false }],
  ['the last guest who leaves', { relays: [GUEST] }, { relays: [] }],
])('%s puts nobody on the live of a phone that was there before', async (_what, during, after) => {
  const studio = launch();
  patch(studio.store, { studioScreenMode: 'single', ...during });
  studio.world.pending = [invitation('1', { ownVero: true, autoJoin: true })];
  await studio.pass(8000);
  patch(studio.store, after);
  await studio.pass(8000);
  expect([studio.session().phase, studio.invitation.getState()?.isOwnPhone]).toEqual(['idle', true]);
  // An invitation with a new id arrives while Studio is free and is joined without a question, so
  // the caution belongs to the earlier invitation and not to the phone as such.
  studio.world.pending = [invitation('2', { ownVero: true, autoJoin: true })];
  await studio.pass(8000);
  expect(studio.session()).toMatchObject({ phase: 'vero', isOwnPhone: true });
});

test('a Studio that was restarted during a talk with guests does not put them on the live of a phone', async () => {
  const studio = launch();
  const { user } = studio.store.getState();
  // The guest list is not read yet, so Studio cannot tell whether guests are present and has to
  // hold back the join.
  patch(studio.store, { studioScreenMode: 'single', isGuestListRead: false, user: null });
  studio.world.pending = [invitation('1', { ownVero: true, autoJoin: true })];
  patch(studio.store, { user });
  await studio.pass(1000);
  // The list and its guest arrive in one change. From then on the operator is asked, and the phone
  // is not joined automatically.
  patch(studio.store, { isGuestListRead: true, relays: [GUEST] as never });
  await studio.pass(8000);
  expect([studio.session().phase, studio.invitation.getState()?.isOwnPhone]).toEqual(['idle', true]);
});

/**
 * The gain is well up, so the mute alone has to cause the question. The fade row does the reverse,
 * with a gain of 2 and no mute.
 */
const MUTED = { gain: 75, muted: true };
// Each row sets one reason to ask, on top of a state in which an automatic join would otherwise
// happen. In the first row, the reason is that no choice is stored on this computer.
test.each<[string, string | null, object]>([
  ['until the operator has chosen otherwise there', null, {}],
  ['while it records, because the recording may be private', 'true', { isRecordingLocal: true }],
  ['while guests talk with the host', 'true', { relays: [GUEST] }],
  ['while Vero is muted, as in a closed session', 'true', { channels: { Master: MUTED } }],
  ['while Vero is faded out', 'true', { channels: { Master: { gain: 2, muted: false } } }],
])('a computer asks before it joins the phone %s', async (_when, joinsPhone, state) => {
  const studio = launch();
  studio.world.joinsPhone = joinsPhone;
  studio.world.pending = [invitation('1', { ownVero: true, autoJoin: true })];
  patch(studio.store, { studioScreenMode: 'single', ...state });
  await studio.pass(8000);
  expect([studio.session().phase, studio.invitation.getState()?.isOwnPhone]).toEqual(['idle', true]);
});

test('"Don\'t ask me again" is forgotten when the phone did not get this computer', async () => {
  const studio = launch();
  studio.world.pending = [invitation('1', { ownVero: true })];
  await studio.pass(4000);
  // The phone's live refuses the approval, so the ticked wish was never fulfilled.
  studio.world.answers.accept = () => refuse('The live is over.');
  const asked = studio.invitation.getState();
  if (asked) await studio.actions.approveInvitation(asked, { remembers: true });
  expect(studio.store.getState().noticeModal).toMatchObject({ title: 'Cannot join', text: 'The live is over.' });
  // Another show is then joined and goes live. The old wish must not be saved at that moment, as
  // it belonged to the phone.
  await studio.join();
  expect([studio.session().phase, studio.world.asked.includes('remember')]).toEqual(['vero', false]);
});

// A webinar can be recognised in two ways, by the production's own settings or by a role in the
// invite, and either must be enough.
test.each([
  { production: { id: 'p', webinar: { enabled: true } } },
  { production: { id: 'p' }, invite: { webinarRole: 'attendee' } },
])('a host who opens the link of their own webinar runs it, and the dialog closes', async (answer) => {
  // A bare event target is enough of a window here, because the test needs nothing but the custom
  // event sent through it.
  const page = new EventTarget();
  vi.stubGlobal('window', page);
  const studio = launch();
  const heard = vi.fn();
  // The open dialogs are noted at the moment the event arrives. The empty list expected below
  // therefore proves that the dialog closed before the event was sent, not some time later.
  page.addEventListener('varnelo:open-own-webinar', (event) =>
    heard((event as CustomEvent).detail, studio.dialogs.getState()),
  );
  studio.world.answers.resolve = () => ({ ok: true, ...answer, viewer: { isOwner: true }, supportedSources: [] });
  studio.world.pushLink('ABC123');
  await studio.pass(0);
  // Comes before the checks, so a failed one does not leave the replaced window to later tests.
  vi.unstubAllGlobals();
  expect(heard.mock.calls).toEqual([[{ production: answer.production, inviteCode: 'ABC123' }, []]]);
  expect(studio.session()).toMatchObject({ phase: 'idle', message: '' });
});

const WEBINAR_LINK = 'https://varnelo.example/production/join?code=ABC123';

const OPENED = 'The webinar opened in your browser.';
const NOT_OPENED = 'Open the webinar link you were sent in your browser.';

// `tab` is what the browser returns for an opened page, with null for one it blocked, and
// `opensPages` is the desktop's answer. A bare code holds no address to open, so it gets the
// instruction even where a tab would open.
test.each<[string, string, { tab?: object | null; opensPages?: boolean }, string]>([
  ['a link leads out of a Studio in the browser', WEBINAR_LINK, { tab: {} }, OPENED],
  ['a link that the browser keeps closed does not', WEBINAR_LINK, { tab: null }, NOT_OPENED],
  ['a code does not', 'ABC123', { tab: {} }, NOT_OPENED],
  ['a link leads out of the desktop', WEBINAR_LINK, { opensPages: true }, OPENED],
  ['a link that no program opens does not', WEBINAR_LINK, { opensPages: false }, NOT_OPENED],
])('to a webinar: %s', async (_what, given, { tab, opensPages }, message) => {
  vi.stubGlobal('window', { open: () => tab });
  const studio = launch();
  // Set after the launch, which works because the bridge reads it on each access.
  studio.world.opensPages = opensPages;
  const production = { id: 'p', webinar: { enabled: true } };
  const invite = { webinarRole: 'attendee' };
  // The viewer is not the owner here, so the webinar is opened outside Studio, and the session
  // returns to idle with a message about the result.
  studio.world.answers.resolve = () => ({ ok: true, production, invite, viewer: { isOwner: false } });
  await studio.actions.resolveContributionInvite(given);
  vi.unstubAllGlobals();
  expect(studio.session()).toMatchObject({ phase: 'idle', message });
});
