/*
 * Plays through who receives a broadcast, from the selection of one evening to the launches after
 * it. Each launch builds a new studio and new destinations over the same storage and the same
 * changeable world of accounts and keyring, so only what was stored carries over. A test first
 * runs prepare, which selects three receivers and closes, then launches again, changes something
 * and goes on air. The results are read either from the last requested broadcast or from the ids
 * in the state, both translated into readable names.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ConnectedPlatformAccount } from '../../bridge/broadcast/platforms';
import type { SavedRtmpItem } from '../../bridge/broadcast/savedRtmp';
import type { VarNeloBridge } from '../../bridge/mainWindow';
import { readStudioCapabilities } from '../config/studioCapabilities';
import { createTestBroadcast } from './broadcast/broadcast.fixture';
import { createDestinations } from './destinations';
import { accountEntry, connectedAccount } from './destinations/records.fixture';
import { createNotices } from './runtime';

// The tests let seconds of waiting pass through studio.pass, so the clock has to be a fake one
// before a studio is created.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const KEY = 'hall-key';
const HALL: SavedRtmpItem = {
  id: 'kept',
  name: 'Hall',
  platform: 'rtmp',
  rtmpUrl: 'rtmp://a.example/live',
  keyHint: '',
  keyReadable: true,
  savedAt: '',
  lastUsedAt: '',
  lastFailedAt: '',
  lastFailure: '',
};

const youtube = connectedAccount();
/**
 * Both Facebook accounts manage the same page, so the page alone does not tell which of them is
 * used. Each call makes a new object, which is why a test that removes one of them compares the
 * accountId.
 */
const pageOf = (accountId: string) =>
  connectedAccount({ platform: 'facebook', accountId, destinations: [accountEntry({ destinationId: 'page' })] });

/** One computer with a sign-in, over several launches of the Studio. */
const setUp = () => {
  // Lives outside launch, so a selection outlasts the closing of a studio. A new setUp starts with
  // nothing stored.
  const stored = new Map<string, string>();
  // Read afresh at each call of the bridge below, so a test can change it while a studio is open.
  const world = { accounts: [youtube, pageOf('f1'), pageOf('f2')], isKeyringOpen: true };
  const storage = {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  } as unknown as Storage;

  const launch = async () => {
    const studio = createTestBroadcast({ destinations: [] });
    studio.world.prompt.add('delete').add('end');
    const destinations = createDestinations({
      store: studio.store,
      bridge: {
        platforms: { getAccounts: async () => ({ ok: true, accounts: world.accounts }) },
        savedRtmp: {
          list: async () => ({ ok: true, items: [HALL] }),
          // With a locked keyring there is no answer at all. The saved destination is still
          // listed, but its stream key cannot be had.
          reveal: async () =>
            world.isKeyringOpen ? { ok: true, destination: { ...HALL, streamKey: KEY } } : undefined,
        },
      } as unknown as VarNeloBridge,
      capabilities: readStudioCapabilities({}),
      userId: 'ines',
      session: () => ({ token: 'token', user: null }),
      notices: createNotices(studio.store),
      addLog: () => {},
      onTokenRefused: () => {},
      storage,
    });
    // Lets the broadcast reach the real account refresh, so that both halves work on the same list
    // of destinations.
    studio.world.checkAccounts = destinations.refreshPlatformAccounts;
    await studio.pass();
    // Ids are generated, so rows are found by their name ("Hall") or by their id at the platform
    // ("UC1"). An unknown name gives an empty id.
    const idOf = (name: string) => {
      const isMeant = (one: { name: string; externalId?: string }) => one.name === name || one.externalId === name;
      return studio.state().destinations.find(isMeant)?.id ?? '';
    };
    // Names the account along with the platform's id, as in "page by f1", so that a change from
    // one account to the other becomes visible. Destinations without an external id show their
    // name.
    const nameOf = (id: string) => {
      const one = studio.state().destinations.find((other) => other.id === id);
      return one?.externalId ? `${one.externalId} by ${one.accountId}` : one?.name;
    };
    return {
      ...studio,
      readAccounts: destinations.refreshPlatformAccounts,
      choose: destinations.actions,
      /** The X of a row, and the key "Selected". */
      press: (name: string) => destinations.actions.toggleDestination(idOf(name)),
      lose: (name: string) =>
        studio.hear((socket) => socket.onStreamIssue({ type: 'destination_failed', destinationId: idOf(name) })),
      /** A fresh session after a lost connection. */
      renew: async () => {
        // The connection fails, two seconds pass, and the question that follows is confirmed.
        await studio.hear((socket) => socket.onStreamFailed({}));
        await studio.pass(2000);
        await studio.confirm();
      },
      // What the last start asked for. It can differ from receivers, which shows the current
      // state.
      sentTo: () => studio.world.requested?.destinations?.map(({ id }) => nameOf(id)),
      receivers: () => studio.state().veroDestinationIds.map(nameOf),
      close: () => {
        destinations.dispose();
        studio.dispose();
      },
    };
  };
  return { world, launch };
};
type World = ReturnType<typeof setUp>['world'];
type Launched = Awaited<ReturnType<ReturnType<typeof setUp>['launch']>>;

/** The evening before: everything is selected. */
const prepare = async (launch: () => Promise<Launched>) => {
  // The accounts must be read before anything is chosen from them. Closing at the end leaves just
  // the stored selection for the next launch.
  const studio = await launch();
  await studio.readAccounts();
  await studio.choose.addSavedRtmpDestination(HALL);
  studio.choose.addPlatformDestination('youtube', { externalId: 'UC1', accountId: 'y1', name: 'Harbour Nights' });
  studio.choose.addPlatformDestination('facebook', { externalId: 'page', accountId: 'f1', name: 'Pier 9' });
  await studio.pass();
  studio.close();
};

const ALL = ['Hall', 'UC1 by y1', 'page by f1'];
const without =
  (...accounts: ConnectedPlatformAccount[]) =>
  (world: World) => {
    // Puts a new list in place instead of changing the old one, so a copy of the world made
    // earlier keeps the full list.
    world.accounts = world.accounts.filter((account) => !accounts.includes(account));
  };

test.each<{
  name: string;
  change?: (world: World) => void;
  press?: string;
  now: string[];
  /** The launch after that, with everything as on the first evening. */
  later?: string[];
}>([
  { name: 'nothing has changed', now: ALL },
  { name: 'one list lacks YouTube', change: without(youtube), now: ['Hall', 'page by f1'] },
  {
    name: 'YouTube has ended the connection',
    change: (world) => {
      // The account stays in the list and is only marked, unlike the case above, where it is
      // absent.
      world.accounts = world.accounts.map((one) => (one === youtube ? { ...one, needsReauth: true } : one));
    },
    now: ['Hall', 'page by f1'],
  },
  {
    name: 'one of two accounts that manage the page is gone',
    change: (world) => {
      world.accounts = world.accounts.filter(({ accountId }) => accountId !== 'f1');
    },
    now: ['Hall', 'UC1 by y1', 'page by f2'],
  },
  {
    name: 'the keyring is locked',
    // Hall is left out for this evening, but it must be back in the next launch. Only the
    // operator's own press takes it out for good.
    change: (world) => {
      world.isKeyringOpen = false;
    },
    now: ['UC1 by y1', 'page by f1'],
  },
  { name: 'the operator has taken it out', press: 'Hall', now: ALL.slice(1), later: ALL.slice(1) },
])('who gets the show when $name, and in the launch after that', async ({ change, press, now, later = ALL }) => {
  const { world, launch } = setUp();
  await prepare(launch);
  // A shallow copy is enough, because the changes replace members of the world and do not alter
  // the lists themselves.
  const usual = { ...world };
  change?.(world);
  const sent: unknown[] = [];
  // The first round has the change and the second has the usual world again. The second shows
  // whether a receiver that was missing for one evening is still selected.
  for (const isAsBefore of [false, true]) {
    if (isAsBefore) Object.assign(world, usual);
    const studio = await launch();
    await studio.readAccounts();
    if (press && !isAsBefore) studio.press(press);
    await studio.goOnAir();
    sent.push(studio.sentTo());
    studio.close();
  }
  expect(sent).toEqual([now, later]);
});

test('GO VERO right after the start: what is selected joins as soon as the accounts are there, and nothing else does', async () => {
  const { launch } = setUp();
  await prepare(launch);
  const studio = await launch();
  await studio.goOnAir();
  // The accounts have not been read yet, so the saved RTMP destination is the only one that can be
  // sent to.
  expect(studio.sentTo()).toEqual(['Hall']);
  // Club is added during the broadcast. It must not slip in along with the two that were selected
  // before and arrive late.
  studio.choose.updateDestinationDraft({ name: 'Club', rtmpUrl: 'rtmp://b.example/live', streamKey: KEY });
  studio.choose.addRtmpDestination();
  const receiving = ['UC1', 'page'].map((destinationId) => ({ destinationId }));
  studio.world.activeVero = { streamId: 'stream-1', destinations: receiving };
  await studio.readAccounts();
  await studio.pass(20_000);
  expect(studio.receivers()).toEqual(ALL);
  studio.close();
});

test('Studio was open while YouTube ended the connection: GO VERO is refused once, and then goes to the others', async () => {
  const { world, launch } = setUp();
  await prepare(launch);
  const studio = await launch();
  await studio.readAccounts();
  // The change comes after the accounts were read, so the studio still believes that YouTube is
  // connected when GO VERO is pressed.
  without(youtube)(world);
  studio.toggleVero();
  await studio.answer('ingest', { message: 'Harbour Nights is not among your connected accounts.', status: 400 });
  // The test does not read the accounts again by itself. The second start depends on what the
  // refusal has set off.
  await studio.goOnAir();
  expect(studio.sentTo()).toEqual(['Hall', 'page by f1']);
  studio.close();
});

// The same two events in both orders. Deselecting a receiver that is still live counts for the
// next broadcast, so a fresh session keeps it. Deselecting one that is already lost takes it out
// of the fresh session too.
test.each<{ name: string; steps: (studio: Launched) => unknown; receivers: string[] }>([
  {
    name: 'deselected for next week, then lost',
    steps: async ({ press, lose }) => {
      press('Hall');
      await lose('Hall');
    },
    receivers: ALL,
  },
  {
    name: 'lost, then deselected',
    steps: async ({ press, lose }) => {
      await lose('Hall');
      press('Hall');
    },
    receivers: ALL.slice(1),
  },
])('$name: a fresh session goes to $receivers', async ({ steps, receivers }) => {
  const { launch } = setUp();
  await prepare(launch);
  const studio = await launch();
  await studio.readAccounts();
  await studio.goOnAir();
  await studio.pass(3000);
  await steps(studio);
  await studio.renew();
  expect(studio.sentTo()).toEqual(receivers);
  studio.close();
});
