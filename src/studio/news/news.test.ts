/*
 * Tests the news from the inside out and back: the pure choice of what to show, a whole launch
 * with a fake page and host, and then the rules for versions, dialog texts and release notes. The
 * launches run on fake timers, so minutes and hours of looks pass at once. A test changes the page
 * or the studio store, moves the clock with shown and compares the name of the open news. The
 * tables further down call pure functions and need none of this.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { UpdateState } from '../../../bridge/app/updates';
import { createStore, patch } from '../../store';
import type { StudioState } from '../runtime';
import { chooseNews } from './chooseNews';
import { createNews } from './createNews';
import { evaluateVersionCompatibility, isVersionOlder, type Verdict } from './update/compatibility';
import { describeReload, describeUpdate } from './update/describeUpdate';
import { filterReleaseForCapabilities, releaseNotes } from './whatsNew/releaseNotes';

const STILL = { shown: undefined, waiting: [], isAtWork: false, isBusy: false, isTyping: false };
const notes = { name: 'notes', isAsked: false } as const;
const askedNotes = { name: 'notes', isAsked: true } as const;

// Each row changes only the fields of STILL that it names. News that is open stays in front of
// more important news and survives a press, but a show closes it, unless it is the notes and the
// operator asked for them.
test.each([
  { name: 'nothing waits', moment: {}, shown: undefined },
  { name: 'two wait', moment: { waiting: ['update', 'notes'] }, shown: { name: 'update', isAsked: false } },
  { name: 'on air', moment: { waiting: ['update'], isAtWork: true }, shown: undefined },
  { name: 'a dialog is open or was just closed', moment: { waiting: ['notes'], isBusy: true }, shown: undefined },
  { name: 'somebody types', moment: { waiting: ['notes'], isTyping: true }, shown: undefined },
  { name: 'it is shown already', moment: { shown: notes, waiting: ['update'], isBusy: true }, shown: notes },
  { name: 'a show begins under it', moment: { shown: notes, isAtWork: true }, shown: undefined },
  { name: 'the operator reads on air', moment: { shown: askedNotes, isAtWork: true }, shown: askedNotes },
] as const)('news while $name: $shown', ({ moment, shown }) => {
  expect(chooseNews({ ...STILL, ...moment })).toEqual(shown);
});

/**
 * The phase "idle" leaves the check for updates unsettled, so the notes wait their full 8 seconds.
 * Tests that want them at the first look set "none" instead.
 */
const IDLE: UpdateState = {
  phase: 'idle',
  simulation: false,
  checked: true,
  initialized: true,
  info: null,
  dismissedForSession: false,
  installDeferred: false,
  popupShown: false,
  downloadStarted: false,
  progress: null,
  error: null,
  disabledReason: '',
  currentVersion: '1.0.0',
  channel: 'stable',
  mandatory: false,
  policyMessage: null,
  noticeUrl: null,
  compatibility: null,
};
const info = { version: '2.0.0', releaseNotes: '', releaseDate: '' };

describe('a Studio that has just started', () => {
  // Two launches that share one memory stand for the same Studio started twice.
  const memory = () => {
    const kept = new Map<string, string>();
    return {
      getItem: (key: string) => kept.get(key) ?? null,
      setItem: (key: string, value: string) => void kept.set(key, value),
    } as Storage;
  };
  /** A page with just what the news reads of it. */
  const launch = ({ update = IDLE, storage = memory(), announcement = false } = {}) => {
    // The fake document reads these flags anew at each look, so a test can open a dialog or start
    // typing midway.
    const page = { isDialogOpen: false, isTyping: false };
    const document = {
      hasFocus: () => true,
      querySelector: () => (page.isDialogOpen ? {} : null),
      get activeElement() {
        return { matches: () => page.isTyping };
      },
    };
    const presses = new EventTarget();
    // The start-up has to be "ready", or nothing ever waits. Setting isVero to true is how the
    // tests begin a show.
    const state = { startupPhase: 'ready', isVero: false, veroFailure: null, contributorSession: { phase: 'idle' } };
    const studio = createStore(state as unknown as StudioState);
    const asked: string[] = [];
    const message = { id: 'a1', title: 'Hello', body: '', imageUrl: null, buttonLabel: null, buttonUrl: null };
    // Writes down the name of each call, so that a test can check both their number and their
    // order.
    const answer = (call: string) => async () => {
      asked.push(call);
      return { ok: true, announcement: message };
    };
    // Does nothing until the news subscribes through onState, which puts the real listener here.
    let tell = (_state: UpdateState) => {};
    const news = createNews({
      store: studio,
      bridge: {
        updates: {
          state: async () => update,
          onState: (listener) => {
            tell = listener;
            return () => {};
          },
          // Always refuses, so that a test can follow the reason up to the state that the dialog
          // reads.
          install: async () => {
            asked.push('install');
            return { ok: false, reason: 'a live session or recording is active' };
          },
        },
        ...(announcement && { announcements: { next: answer('next'), shown: answer('shown') } }),
      },
      token: () => 'token',
      storage,
      page: Object.assign(presses, { document, setInterval, clearInterval }) as unknown as Window,
    });
    // Moves the clock, lets pending promises settle and names what is open. The default of 1000 ms
    // is just long enough for one look.
    const shown = async (afterMs = 1000) => {
      await vi.advanceTimersByTimeAsync(afterMs);
      return news.store.getState().shown?.name;
    };
    // The wrapper around tell looks the variable up when it is called; handing out tell itself
    // would fix whichever function it held at launch.
    return { ...news, page, presses, studio, asked, shown, tell: (state: UpdateState) => tell(state) };
  };
  beforeEach(() => {
    // Has to come before launch, which hands the setInterval of that moment to the page.
    vi.useFakeTimers();
  });
  afterEach(() => {
    vi.useRealTimers();
  });

  test('shows the notes if there is no update, until the operator has read them', async () => {
    const storage = memory();
    const first = launch({ storage });
    // With a first look at 1000 ms, the wait of 8000 ms ends at 9000 ms, which is the last look
    // that the next line reaches.
    expect(await first.shown(7000)).toBeUndefined();
    expect(await first.shown(2000)).toBe('notes');
    first.actions.closeNews();
    // Closing keeps the notes away for this launch, but nothing was stored, so the second launch
    // opens them again.
    expect(await first.shown(60_000)).toBeUndefined();

    const second = launch({ storage, update: { ...IDLE, phase: 'none' } });
    expect(await second.shown()).toBe('notes');
    second.actions.markNotesRead();
    // 20 seconds are well past the 8 that the notes wait for an unsettled check, so only the
    // stored version can keep them shut.
    expect(await launch({ storage }).shown(20_000)).toBeUndefined();
  });

  test('offers an update instead, and again after a show', async () => {
    const { page, studio, shown, actions } = launch({ update: { ...IDLE, phase: 'available', info } });
    page.isTyping = true;
    // Typing holds the update back for as long as it lasts, and the first look afterwards opens
    // it.
    expect(await shown(20_000)).toBeUndefined();
    page.isTyping = false;
    expect(await shown()).toBe('update');
    patch(studio, { isVero: true });
    // No time passes here, so it is the watch on the studio that closes the dialog and not the
    // next look.
    expect(await shown(0)).toBeUndefined();
    patch(studio, { isVero: false });
    // The show closed the dialog without an answer from the operator, so the update still waits.
    expect(await shown()).toBe('update');
    actions.dismissUpdate(false);
    // The notes do not step in either: showing the update has withdrawn them for this launch.
    expect(await shown(60_000)).toBeUndefined();
  });

  test.each(['a dialog has closed', 'a press'])('waits a few seconds after %s', async (event) => {
    const { page, presses, shown } = launch({ update: { ...IDLE, phase: 'none' } });
    page.isDialogOpen = true;
    await shown(20_000);
    page.isDialogOpen = false;
    if (event === 'a press') {
      await shown(3000);
      presses.dispatchEvent(new Event('pointerdown'));
    }
    // The last look with the dialog open is at 20 s, so the notes may open at 24 s. The press at
    // 23 s moves that to 27 s: nothing is open at 25 s, and the notes are there by 28 s.
    expect(await shown(2000)).toBeUndefined();
    expect(await shown(3000)).toBe('notes');
  });

  test('does not offer a version that the operator has hidden', async () => {
    const storage = memory();
    const update: UpdateState = { ...IDLE, phase: 'available', info };
    const first = launch({ storage, update });
    await first.shown();
    // The tick that hides the version goes to the storage, so the next launch passes over the
    // update and opens the notes. A mandatory update ignores it.
    first.actions.dismissUpdate(true);
    expect(await launch({ storage, update }).shown()).toBe('notes');
    expect(await launch({ storage, update: { ...update, mandatory: true } }).shown()).toBe('update');
  });

  test('offers a new version in a browser tab that has been open for long, until "Later"', async () => {
    const frontEnds = { 'studio-web': { latest: '1.1' } };
    const policy = { userServerVersion: '3', mediaServerVersion: '3', frontEnds };
    const update: UpdateState = { ...IDLE, phase: 'none', compatibility: policy };
    const { shown, actions, studio } = launch({ update });
    // The policy stays the same throughout this test. The notes come first, and the new version is
    // offered only after the hours that pass below.
    expect(await shown()).toBe('notes');
    actions.closeNews();
    expect(await shown()).toBeUndefined();
    patch(studio, { isVero: true });
    // The show holds the offer back however long it lasts; it opens at the first look afterwards.
    expect(await shown(2 * 60 * 60_000)).toBeUndefined();
    patch(studio, { isVero: false });
    expect(await shown()).toBe('update');
    // The fake host hands out this very object, so a later question about its state would find the
    // dismissal too.
    update.dismissedForSession = true;
    actions.dismissUpdate(false);
    expect(await shown(2 * 60 * 60_000)).toBeUndefined();
  });

  test('asks for a message once, after five minutes and not during a show, and reports that it was seen', async () => {
    const { page, studio, asked, shown, actions } = launch({ announcement: true, update: { ...IDLE, phase: 'none' } });
    await shown();
    // The notes stand before the message in the list and would otherwise open first.
    actions.markNotesRead();
    patch(studio, { isVero: true });
    await shown(10 * 60_000);
    // Ten minutes are more than the five that a message waits, but during a show a look ends
    // before it asks.
    expect(asked).toEqual([]);
    patch(studio, { isVero: false });
    // Two seconds are needed because one look fetches the message and another shows it.
    expect(await shown(2000)).toBe('announcement');
    page.isDialogOpen = true;
    actions.closeNews();
    expect(await shown(20 * 60_000)).toBeUndefined();
    // Twenty more minutes of looks bring no second question and no second report.
    expect(asked).toEqual(['next', 'shown']);
  });

  test('installs a required update as soon as it is downloaded, and shows a refusal', async () => {
    const { asked, updates, tell, shown } = launch({ update: { ...IDLE, phase: 'available', info, mandatory: true } });
    await shown();
    tell({ ...IDLE, phase: 'downloaded', info, mandatory: true });
    await shown();
    // Nothing in this test calls installUpdate; the news of the finished download is enough.
    expect(asked).toEqual(['install']);
    expect(updates.getState().refusal).toBe('a live session or recording is active');
  });
});

const policy = (row: object) => ({ userServerVersion: '3.0', mediaServerVersion: '3.1', frontEnds: { desktop: row } });

test.each([
  [{ requiresUserServer: '3.0.1' }, { status: 'server-too-old', server: 'user', required: '3.0.1', actual: '3.0.0' }],
  [{ requiresMediaServer: '3.2' }, { status: 'server-too-old', server: 'media' }],
  [{ minSupported: '1.10' }, { status: 'update-required', minSupported: '1.10' }],
  [{ minSupported: '1.9', latest: 'v2' }, { status: 'update-available' }],
  [{ minSupported: 'soon' }, { status: 'ok' }],
])('with the policy %j a version 1.9.9 is judged %j', (row, verdict) => {
  // Compares only the fields that a row names, so most rows can leave out the versions.
  expect(evaluateVersionCompatibility({ frontEnd: 'desktop', version: '1.9.9', policy: policy(row) })).toMatchObject(
    verdict,
  );
});

// A server that is too old gets no button, not even a reload, since a reload cannot change what is
// deployed.
test.each<[Verdict, string, string[]]>([
  [{ status: 'update-available', latest: '2.0.0' }, 'A new version is available', ['dismiss', 'reload']],
  [{ status: 'update-required', minSupported: '2.0.0' }, 'Update required', ['reload']],
  [{ status: 'server-too-old', server: 'user', required: '3', actual: '2' }, 'Service unavailable', []],
])('in a browser a new version takes a reload: %j', (verdict, title, buttons) => {
  const words = describeReload({ update: IDLE, verdict });
  expect([words.title, words.buttons.map(({ does }) => does)]).toEqual([title, buttons]);
});

// The first pair differs in the second part, 9 against 10. The second pair is equal once 2.0 is
// filled up, and an empty text is no version, so neither counts as older.
test('versions are compared by their numbers', () => {
  expect([isVersionOlder('1.9.9', '1.10.0'), isVersionOlder('2.0', '2.0.0'), isVersionOlder('', '1')]).toEqual([
    true,
    false,
    false,
  ]);
});

const required = { status: 'update-required', minSupported: '2.0.0' } as const;
const ok = { status: 'ok' } as const;

type Case = { update: Partial<UpdateState>; verdict?: Verdict; refusal?: string; title: string; buttons: string[] };

// The order of the buttons matters, because the dialog focuses the first and makes the last the
// main one. A required update that is downloaded has no button until an installation was refused;
// then the operator can try again.
test.each<Case>([
  { update: { phase: 'none' }, title: 'VarNelo Studio is up to date', buttons: ['close'] },
  { update: { disabledReason: 'updates are off' }, title: 'Updates are off', buttons: ['close'] },
  { update: { checked: false }, title: 'Not checked yet', buttons: ['close'] },
  { update: { phase: 'none' }, verdict: required, title: 'Update required', buttons: ['quit'] },
  {
    update: { phase: 'available', info },
    verdict: required,
    title: 'An update is required',
    buttons: ['quit', 'download'],
  },
  { update: { phase: 'available', info }, title: 'A new version is available', buttons: ['dismiss', 'download'] },
  { update: { phase: 'error', error: 'offline' }, title: 'Could not check for updates', buttons: ['close'] },
  { update: { phase: 'error', info }, title: 'Update failed', buttons: ['dismiss', 'download'] },
  { update: { phase: 'downloaded', info }, title: 'Ready to install', buttons: ['defer', 'install'] },
  { update: { phase: 'downloaded', info, mandatory: true }, title: 'Ready to install', buttons: [] },
  {
    update: { phase: 'downloaded', info, mandatory: true },
    refusal: 'busy',
    title: 'Ready to install',
    buttons: ['install'],
  },
])(
  'the dialog offers only what can be done: $update, $title',
  ({ update, verdict = ok, refusal = '', title, buttons }) => {
    const words = describeUpdate({ update: { ...IDLE, ...update }, verdict, refusal });
    expect([words.title, words.buttons.map(({ does }) => does)]).toEqual([title, buttons]);
    // Only a required update restarts the Studio without asking.
    if (!update.mandatory) expect(words.text).not.toMatch(/restarts on its own|is restarting/);
  },
);

test('the notes leave out features that this Studio does not have', () => {
  const [release] = releaseNotes;
  if (!release) throw new Error('There are no notes.');
  const titles = (given: Parameters<typeof filterReleaseForCapabilities>[1]) =>
    filterReleaseForCapabilities(release, given).sections.map(({ heading }) => heading);
  // The test builds a release from one feature of the last section, which therefore has to be a
  // feature that needs localRecording.
  const [copy] = release.sections.slice(-1);
  const only = { ...release, sections: [{ heading: 'Copy', features: copy?.features.slice(0, 1) ?? [] }] };
  // A section that loses its last feature goes too, so no heading stands alone.
  expect(filterReleaseForCapabilities(only, { capabilities: { localRecording: false } }).sections).toEqual([]);
  // A capability that is not mentioned counts as present; only an explicit false removes the
  // feature.
  expect(filterReleaseForCapabilities(only, { capabilities: {} }).sections).toHaveLength(1);
  expect(titles({ capabilities: {}, varBinar: false })).not.toContain('Webinars');
});
