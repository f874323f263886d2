/*
 * Runs the whole destinations part against a real store, with storage and bridge replaced by
 * objects in memory. Each call of launch stands for one start of Studio; a restart is a dispose
 * followed by a launch with the text that the previous one saved. The tests follow what must
 * survive this (servers, selection, the service's flags) and what must not (stream keys), and how
 * lists of accounts, a running broadcast and guest mode limit changes. Timers are faked, so
 * delayed work runs when a test asks for it.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import type { DestinationRecord, PlatformAccountsAnswer } from '../../../bridge/broadcast/platforms';
import type { SavedRtmpDestination, SavedRtmpItem } from '../../../bridge/broadcast/savedRtmp';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { createStore, patch } from '../../store';
import { createNotices, type StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { createDestinations } from './createDestinations';
import { isSelected } from './records/selection';
import { accountEntry, connectedAccount, platformDestination, rtmpDestination } from './records.fixture';

/**
 * Has to equal the key that the storage code builds for the user u1, the one that launch passes
 * in. Otherwise saved text would not be found.
 */
const KEY = 'varnelo-desktop-destinations-v1:u1';
/**
 * A form that is accepted as it stands. The port belongs to that: the same address without one is
 * refused in a test below.
 */
const draft = { name: 'Hall', rtmpUrl: 'rtmp://127.0.0.1:1935/live', streamKey: 'hall-key', accountId: '' };
/**
 * Its list is empty because the request failed, which must not be taken for an account without
 * connections.
 */
const outage: PlatformAccountsAnswer = { ok: false, message: 'Down.', accounts: [] };

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Starts Studio once. "saved" is the storage text of an earlier run and "state" replaces default
 * fields. Without "platforms" the capability to connect accounts is off, although getAccounts
 * still answers; without "savedRtmp" no stream key can be kept or read back.
 */
const launch = (
  given: { saved?: string; state?: Partial<StudioState> } & Partial<
    Pick<VarNeloBridge, 'platforms' | 'savedRtmp'>
  > = {},
) => {
  const stored = new Map(given.saved ? [[KEY, given.saved]] : []);
  const store = createStore<StudioState>({ ...createDefaultStudioState(null), ...given.state });
  const log: string[] = [];
  const onTokenRefused = vi.fn();
  // Read at the time of each request, so answerWith changes what the next refresh gets, not one
  // that has been answered.
  let answer: PlatformAccountsAnswer = { ok: true, accounts: [connectedAccount()] };
  const getAccounts = vi.fn(async () => answer);
  // The given methods come after getAccounts and could replace it. The cast allows a bridge with
  // just the parts that a test needs.
  const bridge = { platforms: { getAccounts, ...given.platforms }, savedRtmp: given.savedRtmp } as VarNeloBridge;
  const destinations = createDestinations({
    store,
    bridge,
    capabilities: { ...readStudioCapabilities({}), platformAccountConnection: Boolean(given.platforms) },
    userId: 'u1',
    session: () => ({ token: 'token', user: null }),
    notices: createNotices(store),
    addLog: (line) => log.push(line),
    onTokenRefused,
    storage: {
      getItem: (key: string) => stored.get(key) ?? null,
      setItem: (key: string, value: string) => stored.set(key, value),
    } as unknown as Storage,
  });
  // The state is handed out as a function, because the store holds a new object after each change;
  // a value taken earlier is a snapshot.
  return {
    ...destinations,
    state: store.getState,
    set: (fields: Partial<StudioState>) => patch(store, fields),
    log,
    onTokenRefused,
    getAccounts,
    answerWith: (next: PlatformAccountsAnswer) => {
      answer = next;
    },
    saved: () => stored.get(KEY),
  };
};

test('a server and a selected channel are kept after a restart, but not the key', async () => {
  const first = launch();
  await first.refreshPlatformAccounts();
  first.actions.updateDestinationDraft(draft);
  first.actions.addRtmpDestination();
  first.actions.addPlatformDestination('youtube', { externalId: 'UC1', accountId: 'y1', name: 'Harbour Nights' });
  first.dispose();
  // The whole text is searched, so the key would be found under any field name.
  expect(first.saved()).not.toContain('hall-key');

  const second = launch({ saved: first.saved() });
  second.answerWith(outage);
  // An outage is reported as false and must leave the restored channel waiting.
  expect(await second.refreshPlatformAccounts()).toBe(false);
  // The restored server comes before the channels, so index 0 is Hall. The toggle deselects it,
  // and the third start must still show it as off.
  second.actions.toggleDestination(second.state().destinations[0]?.id ?? '');
  second.dispose();

  // The service was down for a whole launch.
  const third = launch({ saved: second.saved() });
  // The channel could not be enabled during the second start, yet its selection was saved again.
  // It becomes active with the first list that contains its account.
  await third.refreshPlatformAccounts();
  expect(third.state().destinations).toMatchObject([
    { name: 'Hall', rtmpUrl: draft.rtmpUrl, enabled: false },
    { externalId: 'UC1', enabled: true },
  ]);
});

describe('of two servers with one name, the selected one never gets the key of the other', () => {
  // Adds two servers that share name and address and differ only in their key, then deselects the
  // first. "show-2222" is left as the selected one; the flag tells whether its key was saved as
  // well.
  const startWithTwo = async (isShowKept: boolean) => {
    // Plays the store of saved keys outside the page. It belongs to the test and not to a launch,
    // so its entries outlive a restart.
    const entries = new Map<string, SavedRtmpDestination>();
    const savedRtmp = {
      list: async () => ({ ok: true, items: [...entries].map(([id, entry]) => ({ ...entry, id })) }),
      save: async (entry: SavedRtmpDestination) => {
        // Built from the key, so two servers with one name get separate entries.
        const id = `saved ${entry.streamKey}`;
        entries.set(id, entry);
        return { ok: true, item: { ...entry, id } };
      },
      reveal: async (id: string) => ({ ok: entries.has(id), destination: entries.get(id) }),
    } as unknown as VarNeloBridge['savedRtmp'];
    const restart = async (last: ReturnType<typeof launch>) => {
      last.dispose();
      const next = launch({ saved: last.saved(), savedRtmp });
      // Runs what was scheduled at the start, so that saved keys are back before the test looks.
      await vi.runAllTimersAsync();
      return next;
    };

    const first = launch({ savedRtmp, state: { selectedHubPlatform: 'rtmp' } });
    for (const [streamKey, isKept] of [
      ['test-1111', true],
      ['show-2222', isShowKept],
    ] as const) {
      // Moves the clock on, so that the two servers are not added at the same instant.
      vi.advanceTimersByTime(1000);
      first.actions.updateDestinationDraft({ ...draft, name: 'YouTube', streamKey });
      first.actions.addRtmpDestination();
      if (isKept) await first.actions.keepRtmpDestination('rtmp', { ...draft, name: 'YouTube', streamKey }, '');
    }
    first.actions.toggleDestination(first.state().destinations[0]?.id ?? '');
    // In the order of saving: if both keys were kept, index 1 is the entry of "show-2222".
    const items = ((await savedRtmp?.list?.())?.items ?? []) as SavedRtmpItem[];
    return { first, restart, items };
  };
  // A selected server without a key appears as undefined, while an empty list means that nothing
  // is selected. The tests below depend on this difference.
  const selectedKeys = ({ state }: ReturnType<typeof launch>) =>
    state()
      .destinations.filter(isSelected)
      .map(({ streamKey }) => streamKey);

  test('its own was not saved: it asks for it at each start', async () => {
    const { first, restart } = await startWithTwo(false);
    const second = await restart(first);
    const third = await restart(second);
    // One server is selected and has no key. Taking "test-1111", the only saved key, would send
    // the show to the wrong channel. The second restart proves that the wait is saved again and
    // not used up by the first.
    expect([second, third].map(selectedKeys)).toEqual([[undefined], [undefined]]);
    expect(third.state().noticeModal?.title).toBe('Stream key needed');
  });

  test('both were saved, and it was selected again with "Add"', async () => {
    const { first, restart, items } = await startWithTwo(true);
    // Now neither server is selected, so the restart restores no selection. What follows comes
    // from adding the saved entry alone.
    first.actions.toggleDestination(first.state().destinations[1]?.id ?? '');
    const second = await restart(first);
    expect(selectedKeys(second)).toEqual([]);
    await second.actions.addSavedRtmpDestination(items[1] as SavedRtmpItem);
    const third = await restart(second);
    // Adding the entry selects the server with the key of that entry, and the next restart finds
    // the same key again, not that of its namesake.
    expect([second, third].map(selectedKeys)).toEqual([['show-2222'], ['show-2222']]);
  });
});

describe('the servers of the last launch', () => {
  // The key serves as the id, too, which makes it easy to see which server received which key.
  const server = (name: string, streamKey: string, enabled = true) =>
    rtmpDestination({ id: streamKey, name, streamKey, enabled });
  const item = (id: string) => ({ id, name: 'Tube', platform: 'rtmp', rtmpUrl: draft.rtmpUrl, keyHint: `••••${id}` });
  // Two saved entries that share name and address. Their ids are their keys, so a mix-up would
  // show in the result.
  const kept = {
    list: async () => ({ ok: true, items: [item('key-1'), item('key-2')] }),
    reveal: async (id: string) => ({ ok: true, destination: { ...item(id), streamKey: id } }),
  };
  // Puts the servers straight into the first launch, closes it and starts again with the saved
  // keys at hand. The pairs in "keys" are taken right after the start, before a test does anything
  // else.
  const launchAgain = async (destinations: DestinationRecord[]) => {
    const first = launch();
    first.set({ destinations });
    first.dispose();
    const second = launch({ saved: first.saved(), savedRtmp: kept as unknown as VarNeloBridge['savedRtmp'] });
    await vi.runAllTimersAsync();
    const keys = second.state().destinations.map(({ enabled, streamKey }) => [enabled, streamKey]);
    return { ...second, keys };
  };

  test('are selected again with their saved keys; one without a key is named', async () => {
    // The operator gave two channels of one platform the same name.
    const { keys, state, saved } = await launchAgain([
      server('Tube', 'key-1'),
      server('Tube', 'key-2'),
      server('Church', 'unkept'),
    ]);
    // Both servers named Tube get their own key back, in their old order. Church has no saved
    // entry, so it stays off and is named in the notice.
    expect(keys).toEqual([
      [true, 'key-1'],
      [true, 'key-2'],
      [false, undefined],
    ]);
    expect(state().noticeModal?.text).toContain('leaves out “Church”');
    // There is no closing quote in the pattern, so longer field names that begin this way would be
    // found as well.
    expect(saved()).not.toMatch(/"streamKey/);
  });

  test.each([
    ['the old one was removed', [false, true], [undefined, 'key-2']],
    ['the old one was selected again', [true, false], ['key-1', undefined]],
  ])('keep their keys if one was added again with a new key: %s', async (_what, [isOldOn, isNewOn], expected) => {
    const { keys } = await launchAgain([server('Tube', 'key-1', isOldOn), server('Tube', 'key-2', isNewOn)]);
    // Just the selected server gets its key at the start; the other one of the same name stays
    // without. Key and selection must not change places, whichever of the two is on.
    expect(keys.map(([, key]) => key)).toEqual(expected);
  });

  test('are known again by their saved entries even if none is selected, and are not listed twice', async () => {
    const { actions, state } = await launchAgain([server('Tube', 'key-1', false), server('Tube', 'key-2', false)]);
    expect(await actions.addSavedRtmpDestination(item('key-2') as unknown as SavedRtmpItem)).toBe('');
    // The second server is switched on in its place. A third entry in this list would mean that
    // the saved one was not recognised.
    expect(state().destinations.map(({ enabled }) => enabled)).toEqual([false, true]);
  });
});

// The service goes on repeating a selection that the operator has undone here. Its flag may count
// only when it differs from the last one reported, and that memory has to survive a restart.
test("the operator's choice is stronger than the service's list, until that changes", async () => {
  const listed = (isSelected: boolean): PlatformAccountsAnswer => ({
    ok: true,
    accounts: [connectedAccount({ destinations: [accountEntry({ isSelected })] })],
  });
  const first = launch();
  first.answerWith(listed(true));
  await first.refreshPlatformAccounts();
  first.actions.toggleDestination(first.state().destinations[0]?.id ?? '');
  // The same flag arrives again after the operator has switched the channel off. It is no news, so
  // the channel stays off.
  await first.refreshPlatformAccounts();
  expect(first.state().destinations).toMatchObject([{ enabled: false }]);
  first.dispose();

  const second = launch({ saved: first.saved() });
  second.answerWith(listed(true));
  // The second launch knows the flag from the saved text. If it were not saved, true would look
  // new here and switch the channel on again.
  await second.refreshPlatformAccounts();
  expect(second.state().destinations.filter(({ enabled }) => enabled)).toEqual([]);
  // The flag goes from true to false and back to true. The last step is a change from the flag
  // known by then, so this time it selects the channel.
  for (const isSelected of [false, true]) {
    second.answerWith(listed(isSelected));
    await second.refreshPlatformAccounts();
  }
  expect(second.state().destinations).toMatchObject([{ enabled: true }]);
});

test('an older list does not remove an account that was connected since', async () => {
  const { refreshPlatformAccounts, getAccounts, set, state } = launch();
  let answerOld = (_: PlatformAccountsAnswer) => {};
  // Holds back the first answer only; a further request gets the default list, which contains the
  // account.
  getAccounts.mockImplementationOnce(
    () =>
      new Promise((resolve) => {
        answerOld = resolve;
      }),
  );
  const asked = refreshPlatformAccounts();
  // Between the question and its answer an account is connected, so the empty list that arrives
  // next is out of date.
  set({ platformAccounts: [connectedAccount()], destinations: [platformDestination()] });
  // Works only because the request is made before refreshPlatformAccounts first waits. A later
  // request would leave answerOld without effect, and the promise would stay open.
  answerOld({ ok: true, accounts: [] });
  expect(await asked).toBe(true);
  expect(state().destinations).toMatchObject([{ enabled: true, status: 'Ready' }]);
});

test('a platform that ended the connection is named before the show, and selected again when it is connected', async () => {
  const studio = launch();
  await studio.refreshPlatformAccounts();
  studio.actions.addPlatformDestination('youtube', { externalId: 'UC1', accountId: 'y1', name: 'Harbour Nights' });
  // The account is still listed but needs a new login, so its channel cannot be used and is
  // switched off.
  studio.answerWith({ ok: true, accounts: [connectedAccount({ needsReauth: true })] });
  await studio.refreshPlatformAccounts();
  expect(studio.state().noticeModal?.text).toContain('Harbour Nights');
  expect(studio.state().destinations).toMatchObject([{ enabled: false }]);
  // The notice is cleared to show that the same list does not bring it up a second time in this
  // launch.
  studio.set({ noticeModal: null });
  await studio.refreshPlatformAccounts();
  expect(studio.state().noticeModal).toBeNull();
  studio.dispose();

  const next = launch({ saved: studio.saved() });
  next.answerWith({ ok: true, accounts: [connectedAccount({ needsReauth: true })] });
  await next.refreshPlatformAccounts();
  // After a restart the operator is told again, since the selected channel still cannot be used.
  expect(next.state().noticeModal?.title).toBe('Connect YouTube again');
  next.answerWith({ ok: true, accounts: [connectedAccount()] });
  await next.refreshPlatformAccounts();
  // The selection has outlasted the lost connection and a restart, and needs no new choice once
  // the account works.
  expect(next.state().destinations).toMatchObject([{ externalId: 'UC1', enabled: true }]);
});

test.each([
  {
    name: 'twice the same key',
    fields: { streamKey: ' hall-key ' },
    line: 'The Stream Key that you entered already exists',
  },
  { name: 'no port', fields: { rtmpUrl: 'rtmp://127.0.0.1/live', streamKey: 'b' }, line: 'Server URL is not valid' },
])('$name: nothing is added, and the form stays filled', ({ fields, line }) => {
  const { actions, state, log } = launch({ state: { destinations: [rtmpDestination()] } });
  actions.updateDestinationDraft({ ...draft, ...fields });
  actions.addRtmpDestination();
  expect(state().destinations).toHaveLength(1);
  // The operator can correct the entry without typing it all again.
  expect(state().destinationDraft).toMatchObject(fields);
  expect(log.join()).toContain(line);
  // A refusal must not write the key to the log either, although the key is its cause.
  expect(log.join()).not.toContain('hall-key');
});

test('a server without a name gets a number; one for Instagram needs its account', () => {
  const { actions, state } = launch({
    state: { destinations: [rtmpDestination(), rtmpDestination({ id: '2', streamKey: 'b' })] },
  });
  actions.updateDestinationDraft({ ...draft, name: '', streamKey: 'c' });
  actions.addRtmpDestination();
  // The number follows from the two servers already in the list. The key field is empty
  // afterwards, so the same key is not added again by mistake.
  expect(state().destinations[2]).toMatchObject({ name: 'Custom RTMP 3', platform: 'rtmp', enabled: true });
  expect(state().destinationDraft.streamKey).toBe('');

  actions.setHubPlatform('instagram');
  actions.updateDestinationDraft({ ...draft, streamKey: 'd' });
  // The draft has no account, which is enough for a plain server but not for Instagram. The list
  // stays at three.
  actions.addRtmpDestination();
  expect(state().noticeModal?.text).toBe('Select a connected Instagram account before adding this destination.');
  expect(state().destinations).toHaveLength(3);
});

test('an edit keeps place and selection, and is refused on air', () => {
  const hall = rtmpDestination({ enabled: false });
  const { actions, state, set, log } = launch({
    state: { destinations: [hall, platformDestination()], keptDestinationIds: [hall.id] },
  });
  actions.beginEditRtmpDestination(hall.id);
  // A new name does not touch the key, so the server still counts as kept.
  actions.updateDestinationDraft({ name: 'Quay' });
  actions.updateRtmpDestination();
  expect(state().keptDestinationIds).toEqual([hall.id]);

  actions.beginEditRtmpDestination(hall.id);
  // With another key the saved one no longer fits. The link to it is removed, and so is the
  // server's id in the list of kept ones.
  actions.updateDestinationDraft({ streamKey: 'quay-key' });
  actions.updateRtmpDestination();
  // Comparing the whole record shows that nothing else has changed: the server is still first in
  // the list and still deselected.
  expect(state().destinations[0]).toEqual({ ...hall, name: 'Quay', streamKey: 'quay-key', savedKeyId: '' });
  expect(state()).toMatchObject({ editingDestinationId: null, keptDestinationIds: [] });
  // The log names the server but shows dots in place of its key.
  expect(log.at(-1)).toBe('[rtmp] updated destination "Quay" (streamKey=••••••)');

  // An unconfirmed broadcast counts as live for this server, although the test leaves isVero
  // alone. The edit is refused before the form is filled.
  set({ destinations: [{ ...hall, veroStatus: 'unconfirmed' }] });
  actions.beginEditRtmpDestination(hall.id);
  expect(state()).toMatchObject({ editingDestinationId: null, noticeModal: { title: 'Destination is live' } });
});

// Two ways to fail at the start: with nothing to choose from, the dialog opens without a
// particular platform; with a server that waits for its key, its form opens directly and no error
// is shown.
test.each([
  ['no destination', [], { broadcastHubRequestedPlatform: null, editingDestinationId: null }],
  [
    'a server whose key was not saved',
    [rtmpDestination({ id: 'hall', name: 'Hall', streamKey: '', enabled: false, isWaiting: true })],
    { broadcastHubRequestedPlatform: 'rtmp', editingDestinationId: 'hall', platformError: null },
  ],
])('GO VERO with %s opens what is needed', (_what, destinations, opened) => {
  const { askForDestination, state } = launch({ state: { destinations } });
  askForDestination();
  expect(state()).toMatchObject({ broadcastHubOpen: true, ...opened });
});

test('a guest in another production cannot change their own destinations', () => {
  const { actions, state, set } = launch({ state: { destinations: [platformDestination()] } });
  set({ contributorSession: { ...state().contributorSession, phase: 'vero' } });
  const before = state().destinations;
  actions.toggleDestination(platformDestination().id);
  actions.removeDestination(platformDestination().id);
  actions.addPlatformDestination('twitch', { name: 'x' });
  actions.addRtmpDestination();
  actions.openBroadcastHub();
  // Compares by identity: a refused action must not even put an equal copy into the store.
  expect(state().destinations).toBe(before);
  expect(state()).toMatchObject({ broadcastHubOpen: false, noticeModal: { title: 'Owner controls unavailable' } });
});

test('a destination that the platform would refuse is not selected', () => {
  const entry = accountEntry({ isAllowedStream: false });
  const { actions, state } = launch({
    state: {
      destinations: [platformDestination({ enabled: false }), rtmpDestination({ enabled: false })],
      platformAccounts: [connectedAccount({ destinations: [entry] })],
    },
  });
  // The loop runs over the list as it was before the first toggle. Both destinations are tried,
  // and the server shows that the refusal concerns only the channel whose entry does not allow
  // streaming.
  for (const { id } of state().destinations) actions.toggleDestination(id);
  expect(state().destinations.map(({ enabled }) => enabled)).toEqual([false, true]);
  expect(state().noticeModal?.title).toBe('YouTube Disclaimer');
});

// A lost server that is chosen again shows "Ready" if the running broadcast does not include it.
// If its id is among those of the broadcast, it stays "Offline", because choosing it does not
// bring the lost output back. It is selected in both cases.
test.each([
  { where: 'a broadcast that is over', veroDestinationIds: [], status: 'Ready' },
  { where: 'the running broadcast', veroDestinationIds: [rtmpDestination().id], status: 'Offline' },
])('a server that was lost in $where is $status when it is chosen again', ({ veroDestinationIds, status }) => {
  const lost = rtmpDestination({ enabled: false, status: 'Offline' });
  const { actions, state } = launch({ state: { isVero: true, destinations: [lost], veroDestinationIds } });
  actions.toggleDestination(lost.id);
  expect(state().destinations).toMatchObject([{ enabled: true, status }]);
});

test('adding a destination twice adds it once, also for an account without a list', async () => {
  const { actions, state, getAccounts, answerWith } = launch();
  // The account offers no destinations of its own, so the item uses the id of the account as its
  // externalId.
  answerWith({ ok: true, accounts: [connectedAccount({ destinations: [] })] });
  const item = { externalId: 'y1', accountId: 'y1', name: 'Harbour Radio' };
  actions.addPlatformDestination('youtube', item);
  actions.addPlatformDestination('youtube', item);
  await vi.runAllTimersAsync();
  // Both calls together lead to one request for the accounts, and the channel is still there after
  // the answer.
  expect(getAccounts).toHaveBeenCalledTimes(1);
  expect(state().destinations).toMatchObject([{ name: 'YouTube - Harbour Radio', enabled: true }]);
});

test('an outage removes nothing; a lost account removes only its own destinations', async () => {
  const { state, refreshPlatformAccounts, answerWith, getAccounts } = launch({
    state: { destinations: [platformDestination(), rtmpDestination()] },
  });
  await Promise.all([refreshPlatformAccounts(), refreshPlatformAccounts()]);
  // A refresh that starts while another is under way shares its request.
  expect(getAccounts).toHaveBeenCalledTimes(1);
  const before = state();
  answerWith(outage);
  await refreshPlatformAccounts();
  // A failed request says nothing about the accounts, so destinations and connections stay as they
  // were and only the error is shown.
  expect(state().destinations).toEqual(before.destinations);
  expect(state().platformConnections).toEqual(before.platformConnections);
  expect(state().platformError).toEqual({ message: 'Down.' });

  answerWith({ ok: true, accounts: [connectedAccount({ needsReauth: true })] });
  await refreshPlatformAccounts();
  // The next successful answer clears the error. It switches off the channel of the account that
  // needs a new login; the server depends on no account and stays on.
  expect(state().destinations.map(({ enabled, status }) => [enabled, status])).toEqual([
    [false, 'Offline'],
    [true, 'Ready'],
  ]);
  expect(state()).toMatchObject({ platformError: null, platformConnections: { youtube: false } });
});

// Three channels and a list that no longer has any account. The first two are on air, the second
// of them already deselected; the third would be used next time.
test('a list of accounts does not change a running broadcast, and is applied afterwards', async () => {
  const { state, set, refreshPlatformAccounts, answerWith } = launch({
    state: {
      isVero: true,
      veroDestinationIds: ['youtube-uc1-1', 'deselected'],
      destinations: [
        platformDestination({ status: 'VERO' }),
        platformDestination({ id: 'deselected', externalId: 'UC2', status: 'VERO', enabled: false }),
        platformDestination({ id: 'next time', externalId: 'UC3' }),
      ],
    },
  });
  const shown = () => state().destinations.map(({ enabled, status }) => `${status}${enabled ? '' : ' -'}`);
  answerWith({ ok: true, accounts: [] });
  await refreshPlatformAccounts();
  // Only the third channel is changed at once, as it is not part of the broadcast.
  expect(shown()).toEqual(['VERO', 'VERO -', 'Offline -']);
  // The test does not ask for the accounts again: the end of the broadcast is enough for the first
  // channel to be switched off.
  set({ isVero: false });
  await vi.runAllTimersAsync();
  expect(shown()).toEqual(['Offline -', 'VERO -', 'Offline -']);
});

test('a refused token is reported, unless Studio has closed in the meantime', async () => {
  const { refreshPlatformAccounts, answerWith, onTokenRefused, dispose } = launch();
  answerWith({ ...outage, authInvalid: true });
  await refreshPlatformAccounts();
  expect(onTokenRefused).toHaveBeenCalledTimes(1);
  const late = refreshPlatformAccounts();
  // Closed after the request was made but before its answer arrives, so the refusal comes too late
  // to be reported.
  dispose();
  await late;
  expect(onTokenRefused).toHaveBeenCalledTimes(1);
});

test('an account on air cannot be disconnected; disconnecting another removes its destinations', async () => {
  const logout = vi.fn(async () => ({ ok: true as const }));
  const { actions, state, set } = launch({
    platforms: { logout } as unknown as VarNeloBridge['platforms'],
    state: { destinations: [platformDestination(), rtmpDestination()], platformAccounts: [connectedAccount()] },
  });
  // A broadcast that is just starting counts as on air, too. The request must not even reach the
  // service, as the second expectation shows.
  set({ isStartingVero: true });
  await actions.logoutPlatformAccount('youtube', 'y1');
  expect(state().noticeModal?.title).toBe('Stop broadcasting before disconnecting');
  expect(logout).not.toHaveBeenCalled();

  set({ isStartingVero: false });
  await actions.logoutPlatformAccount('youtube', 'y1');
  // The answer brings no list of accounts, so the removed account and its channel have to be taken
  // out here. The server stays.
  expect(state().platformAccounts).toEqual([]);
  expect(state().destinations.map(({ type }) => type)).toEqual(['rtmp']);
});

test('on air, disconnecting one account changes nothing at a destination whose own connection has ended', async () => {
  const ended = connectedAccount({ needsReauth: true });
  const twitch = connectedAccount({ platform: 'twitch', accountId: 't1', destinations: [] });
  // The answer to the logout also lists the YouTube account as ended. During the broadcast this
  // must not reach the channel that is on air; just the Twitch account is removed.
  const logout = async () => ({ ok: true as const, accounts: [ended] });
  const destinations = [platformDestination({ status: 'VERO' })];
  const { actions, state } = launch({
    platforms: { logout } as unknown as VarNeloBridge['platforms'],
    state: { isVero: true, veroDestinationIds: ['youtube-uc1-1'], destinations, platformAccounts: [twitch] },
  });
  await actions.logoutPlatformAccount('twitch', 't1');
  expect(state()).toMatchObject({ destinations, platformAccounts: [], platformConnections: { twitch: false } });
});

describe('a saved destination', () => {
  const item: SavedRtmpItem = {
    id: 'a1',
    name: 'Town hall',
    rtmpUrl: 'rtmp://127.0.0.1:1935/live',
    platform: 'rtmp',
    keyHint: '••••-key',
    keyReadable: true,
    savedAt: '',
    lastUsedAt: '',
    lastFailedAt: '',
    lastFailure: '',
  };
  const { name, rtmpUrl, platform } = item;
  // Gives the key that the item itself holds only as a hint.
  const reveal = async () => ({ ok: true as const, destination: { name, rtmpUrl, platform, streamKey: 'hall-key' } });
  // Another server without a key, which must not be taken for the saved one and filled with its
  // key.
  const other = rtmpDestination({ id: 'other', name: 'Library', streamKey: '' });

  // The three cases differ in what the list already holds: nothing of the entry, a server linked
  // to it by savedKeyId, or one that was renamed and switched off. The first adds a server, the
  // other two switch on the existing one, and the new name is kept.
  test.each([
    { is: 'not there', before: [other], after: ['Library:', 'Town hall:hall-key'] },
    {
      is: 'there without its key',
      before: [other, rtmpDestination({ streamKey: '', savedKeyId: item.id, enabled: false })],
      after: ['Library:', 'Town hall:hall-key'],
    },
    {
      is: 'deselected',
      before: [rtmpDestination({ name: 'Renamed', enabled: false })],
      after: ['Renamed:hall-key'],
    },
  ])('that is $is is there once and selected when it has been added', async ({ before, after }) => {
    const { actions, state } = launch({
      savedRtmp: { reveal } as unknown as VarNeloBridge['savedRtmp'],
      state: { destinations: before, selectedHubPlatform: 'rtmp' },
    });
    expect(await actions.addSavedRtmpDestination(item)).toBe('');
    expect(state().destinations.map((one) => `${one.name}:${one.streamKey}`)).toEqual(after);
    expect(state().destinations.at(-1)?.enabled).toBe(true);
    // Success is an empty text; the second attempt returns the reason why nothing was added.
    expect(await actions.addSavedRtmpDestination(item)).toContain('is already in your DESTINATIONS.');
  });

  test('of Instagram is not selected without its account, and so without its key', async () => {
    const instagram = { ...item, platform: 'instagram' as const };
    const revealed = { name, rtmpUrl, platform: 'instagram', streamKey: 'hall-key' };
    const { actions, state } = launch({
      savedRtmp: {
        reveal: async () => ({ ok: true, destination: revealed }),
      } as unknown as VarNeloBridge['savedRtmp'],
      state: {
        destinations: [
          rtmpDestination({
            name: 'Instagram - Town hall',
            platform: 'instagram',
            streamKey: '',
            savedKeyId: item.id,
            enabled: false,
          }),
        ],
      },
    });
    // The server in the list names no account, so the operator is asked to choose one. Neither the
    // selection nor the key may be filled in before that.
    expect(await actions.addSavedRtmpDestination(instagram)).toBe(
      'Choose the account that it belongs to, then save it.',
    );
    expect(state().destinations).toMatchObject([{ enabled: false, streamKey: '' }]);
  });

  test('whose key cannot be read opens with an empty key; a refused save is reported', async () => {
    // One answer serves for reading and for saving, so both fail in the same launch.
    const refused = async () => ({ ok: false as const, code: 'FULL' as const, message: 'Too many.' });
    const { actions, state } = launch({
      savedRtmp: { reveal: refused, save: refused } as unknown as VarNeloBridge['savedRtmp'],
    });
    expect(await actions.addSavedRtmpDestination(item)).toContain('Edit it and save it again.');
    // Editing still opens the form with the name that is known. The key stays empty and has to be
    // typed again, while adding stops with a message.
    expect(await actions.editSavedRtmpDestination(item)).toContain('Type it again and save.');
    expect(state().destinationDraft).toMatchObject({ name: 'Town hall', streamKey: '' });
    await actions.keepRtmpDestination('rtmp', draft, '');
    // Saving returns no text to this caller; the refusal appears as a notice that includes the
    // reason given by the service.
    expect(state().noticeModal?.text).toContain('its stream key was not saved. Too many.');
  });
});
