/*
 * Tests how the studio opens, keeps and replaces a production, and how it handles guests, links
 * and messages, against a simulated service on a fake clock. Most tests change the `world` of the
 * fixture, announce the change with `arrive` or `changed`, let time run with `pass`, and then read
 * the store, a guest's relay, the waiting room or the backstage chat. `failing` makes calls fail,
 * and `hold` with `release` delays their answers, so that a test decides which of two events comes
 * first. Nothing waits in real time: an asynchronous effect shows up only after `pass` has let
 * pending work run.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AdmissionNotice } from '../../../bridge/guests/admission';
import type { ProductionRecord } from '../../../bridge/guests/production';
import { patch } from '../../store';
import { isRemoteCameraOff } from '../remote';
import type { StudioSystem } from '../runtime';
import { invitationNotices } from './invitationNotices';
import { createTestProduction, invited } from './production.fixture';
import { leadsProduction } from './state';

// The clock must be fake before a fixture is created, so that its timers can be moved by `pass`.
// The fixed date also matters for values in the tests: a message of 2026-04-30 is from yesterday,
// and a room scheduled for 2100 lies ahead.
beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-05-01') });
});
// Going back to real timers drops what a test has left scheduled, and also a clock that it has set
// back, so neither reaches the next test.
afterEach(() => {
  vi.useRealTimers();
});
/**
 * The async variant lets promise callbacks run between timers. `pass(0)` therefore does not move
 * the clock, but still completes calls that the service answers at once.
 */
const pass = (milliseconds: number) => vi.advanceTimersByTimeAsync(milliseconds);

/** A production whose service sends events. */
const openProduction = async () => {
  const studio = createTestProduction();
  // The production opens during this pass. Only then are events reported as alive and a change of
  // everything announced, so a test starts with lists that have been read while events arrive.
  await pass(0);
  studio.world.liveness(true);
  studio.world.changed('all');
  await pass(0);
  return studio;
};

test('a production that could not be opened is tried again, with growing pauses', async () => {
  const { world, store, countOf } = createTestProduction();
  await pass(0);
  // Both calls have to fail before the production is taken out of the store, or the studio would
  // simply open another one at the first try.
  world.failing.set('create', 'The service is away.').set('listContributions', 'The service is away.');
  store.update((state) => ({ ...state, remoteProduction: null }));
  await pass(30_010);
  // The first 1 is the opening at the start, which succeeded. The other five are tries during the
  // 30 seconds without the service: `create` is asked again and again, but not at a constant fast
  // rate.
  expect(countOf('create')).toBe(1 + 4 + 1);
  // Five failed tries leave one line in the log, so a long outage does not fill it.
  expect(world.log.filter((line) => line.includes('could not open'))).toHaveLength(1);
  world.failing.clear();
  await pass(60_000);
  expect(store.getState().remoteProduction?.id).toBe('p1');
});

const OPEN_ROOM = { enabled: true, state: 'open' as const };
const SCHEDULED = { ...OPEN_ROOM, scheduledFor: '2100-01-01' };
/**
 * With these answers nothing is gained by waiting. A noted webinar is given up at once for `p1`,
 * whereas 503 or no answer leaves nothing open at first, while the studio keeps asking.
 */
const REFUSED_FOR_GOOD = [403, 404, 410];

/**
 * What the service says of the productions that an earlier start has noted, and which one is open at once and after two
 * minutes. `w1` is a scheduled webinar, `p1` the usual production, and `p2` a new one.
 */
test.each<{
  says: string;
  /**
   * A number stands for a refusal with that status, and 0 for no answer at all. If `w1` is left
   * out, the earlier start has opened no webinar, so only `p1` is noted.
   */
  w1?: Partial<ProductionRecord> | number;
  p1?: Partial<ProductionRecord> | number;
  /** Afterwards, it says that the production is there. */
  lasts?: 'once' | 'half a minute';
  system?: StudioSystem;
  /**
   * `undefined` for `atOnce` means that no production is open yet, because the studio is still
   * waiting for word about the webinar.
   */
  opens: [atOnce: string | undefined, later: string];
}>([
  { says: 'the webinar is open', w1: { webinar: SCHEDULED }, opens: ['w1', 'w1'] },
  { says: 'it is open, and Studio has left it', w1: { webinar: SCHEDULED }, system: 'studio', opens: ['p1', 'p1'] },
  { says: 'it is open in another Studio', w1: { webinar: SCHEDULED, isLeading: false }, opens: ['p1', 'p1'] },
  { says: 'it is closed', w1: { webinar: { ...SCHEDULED, state: 'rehearsal' } }, opens: ['p1', 'p1'] },
  ...REFUSED_FOR_GOOD.map((w1) => ({ says: `it is gone (${w1})`, w1, opens: ['p1', 'p1'] as [string, string] })),
  { says: 'nothing about it at first', w1: 0, lasts: 'once', opens: ['w1', 'w1'] },
  { says: 'nothing about it for a while', w1: 0, lasts: 'half a minute', opens: [undefined, 'w1'] },
  { says: 'that it is busy for a while (503)', w1: 503, lasts: 'half a minute', opens: [undefined, 'w1'] },
  { says: 'never anything about it', w1: 0, opens: [undefined, 'p1'] },
  { says: 'nothing about it, and Studio has left it', w1: 0, system: 'studio', opens: ['p1', 'p1'] },

  { says: 'the usual one is there', p1: {}, opens: ['p1', 'p1'] },
  { says: 'nothing about it at first', p1: 0, lasts: 'once', opens: ['p1', 'p1'] },
  { says: 'that it is busy at first (429)', p1: 429, lasts: 'once', opens: ['p1', 'p1'] },
  { says: 'a webinar is open in it', p1: { webinar: OPEN_ROOM }, system: 'studio', opens: ['p1', 'p1'] },
  { says: 'it has ended', p1: { status: 'ended' }, opens: ['p2', 'p2'] },
  ...REFUSED_FOR_GOOD.map((p1) => ({ says: `it is gone (${p1})`, p1, opens: ['p2', 'p2'] as [string, string] })),
  { says: 'never anything about it', p1: 0, opens: ['p2', 'p2'] },
])('after a start, the service says: $says', async ({ w1, p1 = {}, lasts, system = 'varbinar', opens }) => {
  // The same map is handed to three starts in a row. It carries what one start notes over to the
  // next, as storage would.
  const kept = new Map<string, string>();
  const before = createTestProduction({}, {}, kept);
  await pass(0);
  if (w1 !== undefined) before.guests.actions.openWebinarProduction({ id: 'w1', webinar: SCHEDULED });
  // The earlier studio has to stop before the next one starts; otherwise both would work with the
  // same `kept` map while the clock runs.
  before.guests.dispose();

  const told = new Map<unknown, Partial<ProductionRecord> | number>();
  const isThere = () => told.set('w1', { webinar: SCHEDULED }).set('p1', {});
  // Only the first look into the map gives the bad answer; later ones find the good entries that
  // `isThere` has already set. `??` is needed instead of `||` because 0 is a real value here: with
  // `w1` 0, `w1 ?? p1` is 0 and not the record of `p1`.
  if (lasts === 'once') vi.spyOn(isThere(), 'get').mockReturnValueOnce(w1 ?? p1);
  else told.set('w1', w1 ?? 404).set('p1', p1);
  const { world, store } = createTestProduction({}, { system }, kept, told);
  // This service opens a new production whenever it is asked for one.
  world.productions = 1;
  const openId = () => store.getState().remoteProduction?.id;
  await pass(0);
  const atOnce = openId();
  await pass(30_000);
  // For "half a minute" the service recovers here, 30 seconds after the start. With `w1` 503,
  // nothing is open at first, the webinar is found after this line, and `w1` is open by the end of
  // the two minutes. For "once" this sets the same entries again and changes nothing.
  if (lasts) isThere();
  await pass(90_000);
  expect([atOnce, openId()]).toEqual(opens);

  // The next start has nothing to wait for.
  const next = createTestProduction({}, { system }, kept, told);
  await pass(0);
  // The outcome must have been noted in `kept`: the production that took two minutes to settle is
  // now open after `pass(0)`, even where the service still says nothing.
  expect(next.store.getState().remoteProduction?.id).toBe(opens[1]);
});

// The parameter is the question at which the service comes back: the one about production `p1`, or
// the call that creates a new one. In both cases the studio has already moved on from `w1`, and
// still has to return to it.
test.each(['p1', 'create'])(
  'after a power cut, the router is back two minutes later, during the question "%s": the webinar goes on',
  async (question) => {
    const kept = new Map<string, string>();
    const before = createTestProduction({}, {}, kept);
    await pass(0);
    before.guests.actions.openWebinarProduction({ id: 'w1', webinar: SCHEDULED });
    before.guests.dispose();

    const backAt = performance.now() + 120_000;
    let isBack = false;
    const isReached = (asked: unknown) => {
      // Once true, `isBack` stays true. It turns only when the chosen question is asked after the
      // two minutes, so that this question is the first one to be answered.
      isBack ||= asked === question && performance.now() > backAt;
      return isBack;
    };
    const told = new Map<unknown, Partial<ProductionRecord> | number>();
    const found = (id: unknown) => (id === 'w1' ? { webinar: SCHEDULED } : {});
    // Until then, questions about any id get 0, which is no answer. Afterwards `w1` is an open
    // webinar and other ids are plain productions.
    vi.spyOn(told, 'get').mockImplementation((id) => (isReached(id) ? found(id) : 0));
    const { world, store } = createTestProduction({}, { system: 'varbinar' }, kept, told);
    world.productions = 1;
    // `create` fails until the service is back, and other calls do not fail here. With the
    // question "create", that very call succeeds, so a new production is on offer, and the webinar
    // must still win.
    vi.spyOn(world.failing, 'get').mockImplementation((call) =>
      call !== 'create' || isReached(call) ? undefined : 'No answer.',
    );
    // Five minutes leave three after the return of the service for the studio to find the webinar
    // again.
    await pass(300_000);
    expect(store.getState().remoteProduction?.id).toBe('w1');
  },
);

test('guests who were there before the page do not ring; the next one does', async () => {
  const { world, arrive } = createTestProduction();
  // Ana is put into the list before any time has passed, so she is already there when the page
  // reads it for the first time. Only ben, who comes after that, may ring.
  world.contributions.push({ id: 'ana', status: 'vero', admissionStatus: 'approved' });
  await pass(10_000);
  expect(world.rings).toBe(0);
  arrive('ben', { admissionStatus: 'approved' });
  await pass(0);
  expect(world.rings).toBe(1);
});

test('who joins a closed session by a link without approval is named, and nobody else', async () => {
  const { arrive, store } = await openProduction();
  const told = async (id: string, autoApproved: boolean) => {
    // The notice of the previous guest is removed first; otherwise it would be taken for one about
    // the next guest.
    patch(store, { noticeModal: null });
    arrive(id, { admissionStatus: autoApproved ? 'approved' : 'pending', autoApproved });
    await pass(0);
    return store.getState().noticeModal?.title;
  };
  patch(store, { isRecordingLocal: true });
  expect(await told('ana', true)).toBe(undefined);
  // Ana came in without approval while only the recording was running, and was not named. Master
  // is the single thing that changes before ben arrives in the same way, so it decides here
  // whether the session counts as closed. Cem is pending, hence not in yet, and is not named
  // either.
  store.update(({ channels, ...state }) => ({
    ...state,
    channels: { ...channels, Master: { gain: 75, muted: true } },
  }));
  expect(await told('ben', true)).toBe('ben has joined without approval');
  expect(await told('cem', false)).toBe(undefined);
});

test('a guest who loads their page again does not ring, and viewers read the name that the operator gave them', async () => {
  const { world, arrive, relay, guests } = await openProduction();
  arrive('ben', { admissionStatus: 'approved' });
  await pass(5000);
  guests.actions.renameRelaySource('production:ben', 'Dr. Ben Hall');
  // The record is kept before the list is emptied, so that ben returns with the same id and with
  // the label that he had, not with the operator's name for him.
  const [ben] = world.contributions;
  const isBackAfter = async (milliseconds: number) => {
    world.contributions = [];
    world.changed('people');
    await pass(milliseconds);
    if (ben) arrive('ben', ben);
    await pass(0);
    return [relay('ben')?.guestName, world.rings];
  };
  // Ten seconds away counts as loading the page again: the count of rings stays at the 1 from his
  // first arrival.
  expect(await isBackAfter(10_000)).toEqual(['Dr. Ben Hall', 1]);
  // After two minutes away he rings like a new arrival, but the name that the operator gave him
  // has outlasted the absence.
  expect(await isBackAfter(120_000)).toEqual(['Dr. Ben Hall', 2]);
});

test('a guest who comes back under another name is asked about, and listed, by the new one', async () => {
  const { world, store, arrive, guests } = await openProduction();
  arrive('ana', { label: 'Ana', admissionStatus: 'approved' });
  await pass(0);
  const [ana] = world.contributions;
  // The id stays the same while the label changes and the admission falls back to pending.
  // Whatever was kept for Ana under this id must not speak for Eve, so she is asked about and her
  // source is not visible.
  world.contributions = ana ? [{ ...ana, label: 'Eve', admissionStatus: 'pending' }] : [];
  world.changed('people');
  await pass(0);
  expect(guests.waitingRoom.getState().guest?.name).toBe('Eve');
  expect(store.getState().remoteSources).toMatchObject([{ name: 'Eve', visible: false }]);
});

test("newer lists replace a decision even after the computer's clock was set back", async () => {
  const { world, arrive, relay, guests } = await openProduction();
  arrive('ana', { admissionStatus: 'approved' });
  await pass(0);
  await guests.actions.setRemoteContributionAudioMuted('production:ana', true);
  // The date jumps back by an hour after the mute. If ages were measured by the date, lists would
  // seem older than this decision for the next hour, and the unmute from elsewhere would be
  // ignored.
  vi.setSystemTime(Date.now() - 3_600_000);
  await pass(1000);
  // In another Studio of the account.
  world.contributions = world.contributions.map((one) => ({ ...one, remoteAudioMuted: false }));
  world.changed('people');
  await pass(0);
  expect(relay('ana')?.remoteAudioMuted).toBe(false);
});

test('while events arrive, nothing is read on a clock, and a guest appears immediately', async () => {
  const { world, arrive, relay, countOf } = await openProduction();
  // Ten minutes without a change must leave this count as it is, since events alone trigger reads
  // while they are alive.
  const before = countOf('listContributions');
  await pass(600_000);
  expect(countOf('listContributions')).toBe(before);
  arrive('ana');
  await pass(0);
  expect(relay('ana')).toMatchObject({ admissionStatus: 'pending' });

  // Without events, the next guest is found on the clock.
  world.liveness(false);
  world.contributions.push({ id: 'ben', admissionStatus: 'pending' });
  await pass(4000);
  expect(relay('ben')).toBeDefined();
});

test('a guest and a message are found a moment later if the first read fails', async () => {
  const { world, arrive, relay, guests } = await openProduction();
  world.failing.set('listContributions', 'The service is away.').set('listBackstageMessages', 'The service is away.');
  arrive('ana');
  world.messages = [{ id: 'one', body: 'one', createdAt: '2026-01-01', sender: {} }];
  world.changed('backstage');
  await pass(100);
  // No event follows from here on. The studio itself has to remember that both reads failed, and
  // repeat them.
  world.failing.clear();
  await pass(10_000);
  expect([relay('ana')?.admissionStatus, guests.backstage.getState().messages.length]).toEqual(['pending', 1]);
});

test('answers that arrive after the end of their production do not bring it back', async () => {
  const { world, store, arrive, guests, hold, release } = await openProduction();
  arrive('ana');
  await pass(0);
  // The three answers are held back, so that they arrive when `p1` has already ended: a list with
  // ana in it, her approval, and a new invite.
  for (const call of ['listContributions', 'setContributionAdmission', 'createInvite'] as const) hold(call);
  world.changed('people');
  const approving = guests.actions.setGuestAdmission('production:ana', 'approved');
  // The failure is caught at once, because the call rejects long before it is awaited below, and
  // would otherwise count as an unhandled rejection.
  const inviting = guests.actions.createRemoteCameraSlot().catch((failure) => failure.message);
  await pass(0);
  await guests.actions.endRemoteProduction();
  await pass(0);
  await release('setContributionAdmission');
  await release('createInvite');
  // The list comes last, when the new production may already be open. Accepting it would put ana
  // into `p2`.
  await release('listContributions');
  await approving;
  expect(await inviting).toBe('Unable to create the invite.');
  await pass(0);
  const { remoteProduction, remoteInvite, relays } = store.getState();
  // The end has opened `p2`. The late invite is not offered, and the number of relays is that of a
  // production without guests, as after the end of a broadcast below.
  expect([remoteProduction?.id, remoteInvite, relays.length]).toEqual(['p2', null, 1]);
});

test('a production is replaced only if the service has forgotten it, not after other failures', async () => {
  const { world, store, arrive, relay } = await openProduction();
  arrive('ana');
  await pass(0);
  // The read now fails with 404, which means that the production is forgotten. As `create` fails
  // too, nothing can take its place yet, so `p1` and ana stay on screen rather than leaving the
  // operator with nothing.
  world.refusedAs = 404;
  world.failing.set('listContributions', 'This production was not found.').set('create', 'Not found.');
  world.changed('people');
  await pass(0);
  expect([store.getState().remoteProduction?.id, relay('ana')?.name]).toEqual(['p1', 'ana']);

  // From here a new production can be created while the old one is still not found. That
  // combination is what leads to `p2`, and ana does not move there with it.
  world.failing.delete('create');
  world.contributions = [];
  await pass(10_000);
  world.failing.clear();
  await pass(10_000);
  expect([store.getState().remoteProduction?.id, relay('ana')]).toEqual(['p2', undefined]);
});

test('a change during a read causes another read', async () => {
  const { arrive, relay, hold, release, countOf } = await openProduction();
  hold('listContributions');
  arrive('ana');
  await pass(0);
  // The read that ana caused is already counted and still waits for its answer.
  const before = countOf('listContributions');
  for (const id of ['ben', 'cy', 'dan']) arrive(id);
  await release('listContributions');
  // Three arrivals during one read lead to a single further read, not three. It starts after the
  // held one, so it includes dan.
  expect([relay('dan')?.name, countOf('listContributions')]).toEqual(['dan', before + 1]);
});

test('a list that is older than an approval does not undo it', async () => {
  const { world, arrive, relay, guests, hold, release } = await openProduction();
  arrive('ana');
  await pass(0);
  // This read is asked for before the approval and the mute but answered after both. Its content
  // is therefore older than the decisions, although it is the last to arrive.
  hold('listContributions');
  world.changed('people');
  await pass(100);
  await guests.actions.setGuestAdmission('production:ana', 'approved');
  await guests.actions.setRemoteContributionAudioMuted('production:ana', true);
  await release('listContributions');
  expect(relay('ana')).toMatchObject({ admissionStatus: 'approved', remoteAudioMuted: true });
  // Had the old list won, ana would be pending again and the operator would be asked about her a
  // second time.
  expect(guests.waitingRoom.getState().guest).toBeNull();
});

test('an answer that holds only what was decided changes nothing else', async () => {
  const { world, store, arrive, relay, guests } = await openProduction();
  const preview = { whepPreviewUrl: 'https://media.test/ana', authorization: { token: 'secret' } };
  // This value is unusual on purpose: a short answer that says nothing about who leads must not
  // turn it back into a default.
  world.isLeading = false;
  arrive('ana', { preview, webinarRole: 'attendee', handRaisedAt: '2026-05-01' });
  await pass(0);
  // From now on an answer holds only the decided field. The list with ana's address has been read
  // before, so everything else about her must come from what the studio already knows.
  Object.assign(world, { isThin: true });
  const { actions } = guests;
  const id = 'production:ana';
  await actions.setGuestAdmission(id, 'approved');
  await actions.setRemoteContributionVideoMuted(id, true);
  await actions.setRemoteContributionAudioMuted(id, true);
  const isReceivable = { authorization: preview.authorization, status: 'receiving', guestName: 'ana' };
  expect(relay('ana')).toMatchObject({ ...isReceivable, remoteVideoMuted: true, remoteAudioMuted: true });
  expect(store.getState().remoteProduction?.isLeading).toBe(false);

  // One field changes at a time, and the others must survive it: becoming a speaker leaves the
  // hand raised, and lowering the hand leaves the role of speaker.
  await actions.setRemoteContributionAudioMuted(id, false);
  await actions.setParticipantWebinar(id, { role: 'speaker' });
  expect(relay('ana')).toMatchObject({ webinarRole: 'speaker', handRaisedAt: '2026-05-01', remoteAudioMuted: false });
  await actions.setParticipantWebinar(id, { lowerHand: true });
  expect(relay('ana')).toMatchObject({ ...isReceivable, webinarRole: 'speaker', handRaisedAt: null });
});

test('a guest whose address came after the approval is still received after the next decision', async () => {
  const { world, arrive, relay, guests } = await openProduction();
  await pass(5000);
  world.isThin = true;
  arrive('ana');
  await pass(0);
  // The approval is answered before ana has an address. The address comes later through the list,
  // so the answer to the mute must be merged into the newest record; merged into the one from the
  // approval, it would lose the `authorization`.
  await guests.actions.setGuestAdmission('production:ana', 'approved');
  const preview = { whepPreviewUrl: 'https://media.test/ana', authorization: { token: 'secret' } };
  world.contributions = world.contributions.map((one) => ({ ...one, preview }));
  world.changed('people');
  await pass(1000);
  await guests.actions.setRemoteContributionAudioMuted('production:ana', true);
  expect(relay('ana')).toMatchObject({ authorization: preview.authorization, remoteAudioMuted: true });
});

test.each([
  { where: 'in the show', answer: 'arrives', room: undefined },
  { where: 'in the show', answer: 'is lost', room: undefined },
  { where: 'at a rehearsal', answer: 'arrives', room: { enabled: true, state: 'rehearsal' as const } },
])('who is let in $where gets it from this Studio if the service names none, and the answer $answer', async (given) => {
  const { world, store, arrive, guests } = await openProduction();
  // With `isLeading` undefined the service does not say which Studio leads, so the studio has to
  // conclude it from its own approval.
  Object.assign(world, { isLeading: undefined, webinar: given.room });
  arrive('ana');
  await pass(0);
  // The call fails, yet the list shows that the approval was carried out. The lead then cannot
  // come from the answer and has to follow from the list.
  if (given.answer === 'is lost') {
    world.failing.set('setContributionAdmission', 'The service did not answer in time.');
    world.contributions = [{ ...world.contributions[0], id: 'ana', admissionStatus: 'approved' }];
  }
  await guests.actions.setGuestAdmission('production:ana', 'approved');
  await pass(20_000);
  expect(leadsProduction(store.getState())).toBe(true);
});

test('a list that was asked for just after an approval may still be the old one', async () => {
  const { world, arrive, relay, guests } = await openProduction();
  await pass(5000);
  arrive('ana');
  await pass(0);
  const old = world.contributions;
  await guests.actions.setGuestAdmission('production:ana', 'approved');
  // This list is built from the approved state before the old one is put back. The new label makes
  // it possible to see later that it has been read.
  const now = world.contributions.map((one) => ({ ...one, label: 'Ana Li' }));
  world.contributions = old;
  await pass(1000);
  // One second after the approval the service still delivers the list from before it. The pending
  // status in it must not undo the decision.
  world.changed('people');
  await pass(0);
  expect(relay('ana')?.admissionStatus).toBe('approved');
  // What has happened in the meantime is seen soon, without an event.
  world.contributions = now;
  // Although events are alive, the studio reads again by itself within three seconds of a
  // decision, because a list that it distrusted may have hidden other changes. In quiet times,
  // nothing is read on a clock.
  await pass(3000);
  expect(relay('ana')).toMatchObject({ admissionStatus: 'approved', guestName: 'Ana Li' });
});

test('the last of several mutes counts, and a guest whom the service keeps muted is shown as muted', async () => {
  const { world, store, arrive, relay, guests, hold, release, countOf } = await openProduction();
  arrive('ana', { admissionStatus: 'approved' });
  await pass(0);
  const isKeyOn = () => store.getState().channels['guest:ana']?.muted;
  hold('setContributionControls');
  // The first mute is sent at once and held. The two in the middle are overtaken before they can
  // be sent, so only the final unmute follows: two calls for four presses.
  for (const isHeld of [true, false, true, false]) guests.holdGuest('production:ana', isHeld);
  // The key follows the operator without waiting for the service, as no answer has been given yet.
  expect(isKeyOn()).toBe(false);
  await release('setContributionControls');
  expect([isKeyOn(), relay('ana')?.remoteAudioMuted, countOf('setContributionControls')]).toEqual([false, false, 2]);

  guests.holdGuest('production:ana', true);
  await pass(0);
  world.failing.set('setContributionControls', 'Not now.');
  // The unmute is refused, so the guest remains muted at the service. The key has to go back to
  // muted, or the operator would believe that ana can be heard.
  guests.holdGuest('production:ana', false);
  await pass(0);
  expect([isKeyOn(), relay('ana')?.audioControlError]).toEqual([true, 'Not now.']);
  expect(store.getState().noticeModal?.text).toBe('ana could not be unmuted. Not now.');
  // Another Studio releases it.
  world.contributions = [{ ...world.contributions[0], id: 'ana', remoteAudioMuted: false }];
  world.changed('people');
  await pass(0);
  expect(relay('ana')?.audioControlError).toBeUndefined();
});

test('a guest who was unmuted soon after the mute is heard, also if the answer is lost', async () => {
  const { world, store, arrive, guests } = await openProduction();
  await pass(5000);
  arrive('ana');
  await pass(0);
  const { setGuestAdmission, setRemoteContributionAudioMuted } = guests.actions;
  await setGuestAdmission('production:ana', 'approved');
  await setRemoteContributionAudioMuted('production:ana', true);
  await pass(1000);
  world.failing.set('setContributionControls', 'The service did not answer in time.');
  // The service has carried out the unmute, only its answer is lost. The list now looks just like
  // one from before the mute, one second earlier, and must not be dismissed as an old one, or ana
  // would stay silent.
  world.contributions = world.contributions.map((one) => ({ ...one, remoteAudioMuted: false }));
  await setRemoteContributionAudioMuted('production:ana', false);
  expect(store.getState().channels['guest:ana']?.muted).toBe(false);
});

test('a camera that is turned off is off here at once, also when the service refuses', async () => {
  const { world, arrive, relay, guests } = await openProduction();
  arrive('ana', { admissionStatus: 'approved' });
  await pass(0);
  const isOff = () => isRemoteCameraOff(relay('ana') ?? { id: '' });
  world.failing.set('setContributionControls', 'Not now.');
  // The promise is not awaited yet, so that the next line sees the state before any answer.
  // Catching here keeps the refusal from failing the test.
  const refused = guests.actions.setRemoteContributionVideoMuted('production:ana', true).catch(() => {});
  expect(isOff()).toBe(true);
  await refused;
  // The service still lists the camera as on during these ten seconds. The operator's choice must
  // outlast those lists, as nobody should reappear on screen because a call was refused.
  await pass(10_000);
  expect(isOff()).toBe(true);
  // Calls still fail here, so turning the camera on again takes effect locally as well.
  await guests.actions.setRemoteContributionVideoMuted('production:ana', false).catch(() => {});
  expect(isOff()).toBe(false);
});

test('an approval whose answer is lost counts as soon as the list shows it', async () => {
  const { world, store, arrive, guests } = await openProduction();
  arrive('ana');
  await pass(0);
  world.failing.set('setContributionAdmission', 'The service did not answer in time.');
  world.contributions = [{ ...world.contributions[0], id: 'ana', admissionStatus: 'approved' }];
  // This is awaited without a catch: a lost answer to an approval must not reject. The approved
  // status in the list then makes ana's source visible.
  await guests.actions.setGuestAdmission('production:ana', 'approved');
  await pass(0);
  expect(store.getState().remoteSources).toMatchObject([{ name: 'ana', visible: true }]);
});

test('the operator is asked about one guest after the other, and may keep one waiting', async () => {
  const { world, arrive, guests } = await openProduction();
  const asked = () => guests.waitingRoom.getState().guest;
  arrive('ana');
  arrive('ben');
  await pass(0);
  // Two arrivals together ring once. The question is about the first, while the notification
  // counts both.
  expect([asked()?.name, world.rings, world.notice?.title]).toEqual(['ana', 1, '2 people are waiting to join']);

  // Keeping ana waiting takes her out of the questions but not out of the door: when ben is
  // declined, nobody is asked about, and the notification still names her.
  guests.actions.keepGuestWaiting('production:ana');
  expect(asked()?.name).toBe('ben');
  await guests.actions.setGuestAdmission('production:ben', 'declined');
  expect(asked()).toBeNull();
  expect(world.notice?.title).toBe('ana is waiting to join');

  await pass(5000);
  // Ben returns under a new id, so the question is recognised as a repeated one by `askedAgain`.
  // It rings again, which brings the count to 2.
  arrive('ben again', { askedAgain: 1 });
  await pass(0);
  expect(asked()).toMatchObject({ name: 'ben again', asksAgain: true });
  expect(world.rings).toBe(2);
});

test('a stranger who loads their page again does not replace the question about the next guest', async () => {
  const { world, arrive, guests } = await openProduction();
  const asked = () => guests.waitingRoom.getState().guest?.name;
  arrive('stranger');
  arrive('ana');
  await pass(0);
  const all = world.contributions;
  const names: unknown[] = [asked()];
  // First the stranger is gone and the question passes to ana; then the stranger is back, even
  // ahead of her in the list. The question must stay with ana, or an approval meant for her could
  // hit the stranger.
  for (const there of [all.slice(1), all]) {
    world.contributions = there;
    world.changed('people');
    await pass(0);
    names.push(asked());
  }
  expect(names).toEqual(['stranger', 'ana', 'ana']);
});

test('somebody whom the operator keeps waiting is not announced again every few seconds', async () => {
  const { world, arrive, guests } = await openProduction();
  const isRemindedOf = async () => {
    // The notification is cleared before the wait, so anything found afterwards is a new reminder
    // from within these 20 seconds.
    world.notice = null;
    await pass(20_000);
    return world.notice !== null;
  };
  arrive('ana');
  await pass(0);
  expect(await isRemindedOf()).toBe(true);
  guests.actions.keepGuestWaiting('production:ana');
  expect(await isRemindedOf()).toBe(false);
});

test('at the door of a webinar, one person rings, and notifications name the others once a minute and after an answer', async () => {
  const { world, arrive, guests, store } = await openProduction();
  patch(store, { system: 'varbinar' });
  /** The notification that has appeared within these milliseconds. */
  const told = async (milliseconds: number) => {
    world.notice = null;
    await pass(milliseconds);
    // The cast is needed because the type checker still takes `notice` for the null that was
    // assigned above, and does not know that it may change during the wait.
    const { buttons } = (world.notice as AdmissionNotice | null) ?? {};
    return buttons?.map(({ label }) => label).filter((label) => !label.endsWith('all'));
  };
  const come = (name: string) => arrive(name, { admissionStatus: 'pending', webinarRole: 'attendee' });
  come('ana');
  expect(await told(0)).toEqual(['Decline', 'Approve']);
  expect(world.notice?.body).toBe('Let them into your webinar?');
  // These three arrive within 45 seconds of ana's notification, and none of them causes one. The
  // next 20 seconds pass the full minute, and all three are named together.
  for (const name of ['ben', 'cy', 'dee']) {
    come(name);
    expect(await told(15_000)).toBeUndefined();
  }
  expect(await told(20_000)).toEqual(['Approve ben', 'Approve cy', 'Approve dee']);
  // Nobody new has come, so the people who were already named are not announced again, even after
  // two minutes.
  expect(await told(120_000)).toBeUndefined();
  await guests.actions.setGuestAdmission('production:dee', 'approved');
  expect(await told(60_000)).toBeUndefined();

  // An answer given in a notification brings up the next one at once with those who remain. Ben
  // has just been approved and dee before him in the studio, which leaves ana and cy.
  world.answer({ action: 'approve', ids: ['production:ben'] });
  expect(await told(0)).toEqual(['Approve ana', 'Approve cy']);
  world.failing.set('setContributionAdmission', 'The service is away.');
  world.answer({ action: 'decline', ids: ['production:ana', 'production:cy'] });
  await pass(0);
  expect([world.notice?.body, world.rings]).toEqual(['Your answer was not saved: The service is away.', 1]);
});

test('a failed answer from a desktop notification is reported there, and can be repeated', async () => {
  const { world, arrive, relay, guests } = await openProduction();
  arrive('ana');
  await pass(0);
  world.failing.set('setContributionAdmission', 'The service is away.');
  // The second id belongs to nobody. It must not keep the answer for ana from being tried and its
  // failure from being reported.
  world.answer({ action: 'approve', ids: ['production:ana', 'production:nobody'] });
  await pass(0);
  expect(world.notice).toMatchObject({ body: 'Your answer was not saved: The service is away.' });
  // `isSaving` has to be false again after the failure, so that the question can be answered once
  // more.
  expect(guests.waitingRoom.getState().guest).toMatchObject({ error: 'The service is away.', isSaving: false });

  world.failing.clear();
  world.answer({ action: 'approve', ids: ['production:ana'] });
  await pass(0);
  expect([relay('ana')?.admissionStatus, world.notice]).toEqual(['approved', null]);
});

test('a new link does not end earlier ones, and is the one that is offered', async () => {
  const { world, store, guests } = await openProduction();
  const { createRemoteCameraSlot } = guests.actions;
  // One used link exists beforehand, so the three new ones are `i2` to `i4`. The last is the one
  // offered, and creating it must leave the earlier two active.
  world.invites = [invited({ id: 'i1', status: 'used', useCount: 1 })];
  await createRemoteCameraSlot({ invitee: ' omar ' });
  await createRemoteCameraSlot({ maxUses: 2.6, group: 'stage' });
  expect(store.getState().noticeModal?.title).toBe('Invitation sent');
  await createRemoteCameraSlot();
  await pass(0);
  expect(world.invites.map(({ status }) => status)).toEqual(['used', 'active', 'active', 'active']);
  expect(store.getState().remoteInvite).toMatchObject({ id: 'i4', universalLink: 'https://a.test/i4' });
  expect([...world.landing]).toEqual([['i3', 'stage']]);
  // Links let people in, so no address of one may turn up in the log.
  expect(world.log.join()).not.toContain('a.test');
});

test('another group for a link that has been sent moves nobody who is in', async () => {
  const { world, arrive, guests, groups } = await openProduction();
  // Both are in through link `i1`, but under different users: ana has her own id, and the laptop
  // belongs to `ines`. Ben, who used the same link, is still waiting.
  for (const id of ['ana', 'own laptop'])
    arrive(id, { inviteId: 'i1', admissionStatus: 'approved', userId: id === 'ana' ? id : 'ines' });
  arrive('ben', { inviteId: 'i1' });
  await pass(0);
  world.landing.set('i1', 'stage');
  guests.actions.setLinkGroup('i1', 'experts');
  // Before the link changes to "experts", ana gets the old group "stage" written down as her own,
  // and so stays where she is. Neither the laptop nor ben gets such an entry.
  expect([...groups]).toEqual([['guest:ana', 'stage']]);
  expect(world.landing.get('i1')).toBe('experts');
});

test('people who wait to join appear even if the links cannot be read, and no link is lost', async () => {
  const { world, store, arrive, relay, guests } = await openProduction();
  await guests.actions.createRemoteCameraSlot();
  world.failing.set('listInvites', 'Not now.');
  arrive('ana');
  await pass(0);
  expect([relay('ana')?.admissionStatus, store.getState().remoteInvite?.id]).toEqual(['pending', 'i1']);
  // The link appears exactly once: the failed read neither removes it nor adds it a second time.
  expect(store.getState().relays.filter(({ inviteId }) => inviteId === 'i1')).toHaveLength(1);
  await pass(5000);
  // Five more seconds of a failing list add no further line to the log.
  expect(world.log.filter((line) => line.includes('Not now.'))).toHaveLength(1);
});

test('a host without a nickname is asked for one, and the invitation follows', async () => {
  const { world, guests } = await openProduction();
  world.failing.set('createInvite', 'Choose a nickname before you invite guests.');
  await expect(guests.actions.createRemoteCameraSlot()).rejects.toThrow('nickname');
  world.failing.clear();
  expect(world.nicknameAsked?.actionLabel).toBe('Create link');
  // Nothing here asks for the invite again. `onReady` itself has to repeat the call that was
  // rejected, and the operator need not press twice.
  world.nicknameAsked?.onReady();
  await pass(0);
  expect(world.invites).toHaveLength(1);
});

test('messages arrive without an open chat, none is missed, and they stay when the broadcast begins', async () => {
  const { world, store, guests, hold, release } = await openProduction();
  const texts = () => guests.backstage.getState().messages.map(({ body }) => body);
  const write = (id: string) => {
    world.messages = [
      ...world.messages,
      { id, body: id, createdAt: `2026-01-0${world.messages.length + 1}`, sender: {} },
    ];
    world.changed('backstage');
  };
  hold('listBackstageMessages');
  write('one');
  await pass(0);
  // The second message comes while the read for the first is still held. Its event must lead to
  // another read, or it would be missing until the next change.
  write('two');
  await release('listBackstageMessages');
  expect(texts()).toEqual(['one', 'two']);

  store.update((state) => ({ ...state, isVero: true, veroStreamId: 's' }));
  await guests.actions.sendBackstageMessage(' Hello ');
  expect(texts()).toEqual(['Hello', 'one', 'two']);

  world.failing.set('listBackstageMessages', 'The service is away.');
  world.changed('backstage');
  await pass(0);
  expect(guests.backstage.getState()).toMatchObject({ state: 'error', error: 'The service is away.' });
  // A failed read reports the error but leaves the messages that were already loaded.
  expect(texts()).toHaveLength(3);
  // This is one character above the limit of 2,000.
  await expect(guests.actions.sendBackstageMessage('x'.repeat(2001))).rejects.toThrow('limited to 2,000 characters');
});

test("after a start, yesterday's messages are not announced, but the next one is", async () => {
  const { world, guests } = createTestProduction();
  const message = (id: string, createdAt: string) => ({ id, body: id, createdAt, sender: { role: 'contributor' } });
  world.messages = [message('old', '2026-04-30')];
  await pass(0);
  expect([guests.backstage.getState().messages.length, guests.backstage.getState().news]).toEqual([1, null]);
  // This message, too, is dated the day before the clock's date. It counts as news because it
  // comes after the first read, not because it is from today.
  world.messages.push(message('new', '2026-04-30T01:00'));
  world.changed('backstage');
  await pass(0);
  expect(guests.backstage.getState().news?.id).toBe('new');
});

test('what a producer writes from another computer is news, and what the operator writes here is not', async () => {
  const { world, guests } = await openProduction();
  const arrives = async (id: string) => {
    const sender = { role: 'owner' };
    world.messages = [...world.messages, { id, body: id, createdAt: new Date().toISOString(), sender }];
    world.changed('backstage');
    await pass(0);
    return guests.backstage.getState().news?.id;
  };
  // Both messages below come back with the role `owner`, so the role cannot tell them apart. The
  // one that was just sent from here has to be recognised as the operator's own.
  await guests.actions.sendBackstageMessage('From here');
  expect(await arrives('From here')).toBeUndefined();
  expect(await arrives('Two minutes left')).toBe('Two minutes left');
});

test("in another show, messages are those of that show, and afterwards those of Studio's own guests", async () => {
  const { world, store, guests } = await openProduction();
  const message = (id: string, sender: object) => ({ id, body: id, createdAt: new Date().toISOString(), sender });
  world.messages = [message('own guest', { role: 'contributor' })];
  // The host's own message is last in this list but carries the `contributionId` of the session.
  // It is therefore skipped, and "host" is the news.
  world.hostMessages = [
    message('host', { role: 'owner' }),
    message('me', { role: 'contributor', contributionId: 'c' }),
  ];
  const join = (phase: 'vero' | 'idle', contributionId: string) =>
    store.update((state) => ({
      ...state,
      contributorSession: { ...state.contributorSession, phase, contributionId },
    }));
  const backstage = guests.backstage.getState;
  // What is half written for one room must not be sent to the other one.
  const ownRoomId = backstage().roomId;
  join('vero', 'c');
  expect(backstage().roomId).not.toBe(ownRoomId);
  await pass(0);
  expect([backstage().messages.length, backstage().news?.id]).toEqual([2, 'host']);
  join('idle', '');
  await pass(0);
  // Leaving the show brings back the same room id as before, and only the message of Studio's own
  // guest, with nothing left from the other show.
  expect(backstage()).toMatchObject({ roomId: ownRoomId, messages: [{ id: 'own guest' }] });
});

test.each([
  { whose: "somebody else's show", isOwnPhone: false, asked: undefined, room: 'c' },
  { whose: "the live of the host's own phone", isOwnPhone: true, asked: 'ana', room: 'p1' },
])('in $whose, the host is asked about "$asked" at the door', async ({ isOwnPhone, asked, room }) => {
  const { world, store, arrive, guests } = await openProduction();
  // Both rows join with the same phase and contribution, and differ only in `isOwnPhone`. With a
  // phone of their own, the hosts keep their door and the room of `p1`; in another show, ana
  // neither rings nor is asked about.
  store.update((state) => ({
    ...state,
    contributorSession: { ...state.contributorSession, phase: 'vero', contributionId: 'c', isOwnPhone },
  }));
  arrive('ana', { admissionStatus: 'pending' });
  await pass(0);
  expect([guests.waitingRoom.getState().guest?.name, world.rings]).toEqual([asked, asked ? 1 : 0]);
  // Her messages, too, would reach nobody else.
  expect(guests.backstage.getState().roomId).toBe(room);
});

test('the first invitation is to the show with its new title, and later ones stay with the guests', async () => {
  const { store, guests, countOf } = await openProduction();
  const invite = async (streamTitle: string) => {
    patch(store, { streamTitle });
    await guests.actions.createRemoteCameraSlot();
    return [countOf('create'), store.getState().remoteProduction?.id];
  };
  // This service opens a new production each time.
  expect(await invite('Lesson 2')).toEqual([2, 'p2']);
  // The first invitation has replaced `p1` to carry the new title. Now a link to `p2` is out, and
  // a further production would separate those who use it from the rest, so the new title creates
  // nothing.
  expect(await invite('Lesson 3')).toEqual([2, 'p2']);
  expect(store.getState().relays.filter(({ inviteId }) => inviteId)).toHaveLength(2);
});

test('the end of a broadcast disconnects the guests, and a new production opens', async () => {
  const { world, store, arrive, guests } = await openProduction();
  arrive('ana', { webinarRole: 'attendee' });
  await pass(0);
  // The service refuses the end, so `p1` has to stay known; without it, the studio could not try
  // to end it again.
  world.failing.set('end', 'Not now.');
  await guests.endWithBroadcast();
  expect(store.getState()).toMatchObject({
    noticeModal: { title: 'Production cleanup pending' },
    remoteProduction: { id: 'p1' },
  });
  // Closing a webinar's room opens nothing, so the guests must still be disconnected.
  await guests.actions.closeWebinarRoom();
  await pass(30_000);
  // Once the service works again, the pending end is completed without another call from here.
  // Ana's channel goes with it, only Mic and Master remain, and `p2` opens.
  world.failing.clear();
  await pass(60_000);
  const { relays, channels, remoteProduction } = store.getState();
  expect([relays.length, Object.keys(channels), remoteProduction?.id]).toEqual([1, ['Mic', 'Master'], 'p2']);
});

const invitee = { userId: 'u', respondBy: null, respondedAt: null, reason: null };
/**
 * Negative minutes give a time ahead, as for "e" below. The time is taken at the call, which must
 * happen inside a test, where the fake clock is set.
 */
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();

test('the operator is told once, and soon, that somebody invited by name is not coming', () => {
  const declined = (id: string, minutes: number) =>
    invited({ id, name: 'Omar', invitee: { ...invitee, response: 'declined', respondedAt: minutesAgo(minutes) } });
  const silent = (id: string, minutes: number) =>
    invited({ id, invitee: { ...invitee, response: 'pending', respondBy: minutesAgo(minutes) } });
  // Only "a" and "d" lead to a notice. "a" declined 4 minutes ago, while the 6 minutes of "b" are
  // too long ago to be worth telling, and "c" is in the set of those already told. The time to
  // answer ran out a minute ago for "d", but "e" has another minute. "d" has no name, hence "Your
  // guest".
  const invites = [declined('a', 4), declined('b', 6), declined('c', 1), silent('d', 1), silent('e', -1)];
  expect(invitationNotices(invites, new Set(['c'])).map(({ text }) => text)).toEqual([
    'Omar declined your invitation to join the broadcast.',
    "Your guest didn't answer your invitation.",
  ]);
});
