/*
 * Runs the pop-up flow against a local test service, with a fake pop-up in place of a browser
 * window. The fake only records the addresses it is given; the test fetches them, sends the
 * consent form itself and reads the message that the last page would post. That message reaches
 * the flow only if the test posts it, so a test can choose between delivery by message and
 * delivery by polling. Faults and accounts are set up with `steer`, before the step that meets
 * them.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Fields } from '../../bridge/reading';
import { clientMetadata } from '../../host/api/introduction';
import { createServerClients } from '../../host/api/serverClients';
import { serverAddresses } from '../../host/config/serverAddresses';
import { createBridgeHandlers } from '../../host/ipc/bridgeHandlers';
import { isCancelledLogin } from '../../host/oauth/browserSlot';
import { registerPlatformHandlers } from '../../host/platforms/platformHandlers';
// biome-ignore lint/style/noRestrictedImports: the two sides of the flow meet here.
import { startTestService, type TestService } from '../../service/testing/service.fixture';
import type { Page } from '../../shell/index';
import type { Popup } from './popup';
import { createPopupFlow } from './popupFlow';

/**
 * The flow sends this with its start request, and `answer` checks that the last page addresses its
 * message to it.
 */
const ORIGIN = 'http://127.0.0.1:4173';

let service: TestService;
beforeEach(async () => {
  service = await startTestService();
});
afterEach(() => service.end());

/**
 * `closed` is read-only in a real window. Here the fake's own `close` has to set it.
 */
type TestPopup = Popup & { closed: boolean; shown: string[] };

/** A page with an operator, whose pop-up shows the service's own pages. */
const startPage = ({ isBlocked = false } = {}) => {
  // The flow accepts a page over plain http only from the origin of `serverUrlUser`, so these
  // addresses must carry the port of the running test service.
  const urls = serverAddresses({
    environment: 'local',
    env: { VARNELO_LOCAL_USER_PORT: new URL(service.addresses.user).port },
  });
  const introduction = { metadata: clientMetadata({ kind: 'web', urls, os: 'web' }), headersFor: () => ({}) };
  const clients = createServerClients({ urls, env: {}, introduction });
  const popups: TestPopup[] = [];
  const messages = new EventTarget();
  const told: string[] = [];
  const write = () => true;
  const flow = createPopupFlow({
    clients,
    serverUrlUser: urls.serverUrlUser,
    webOrigin: ORIGIN,
    messages,
    pollEveryMs: 50,
    // Null is what `window.open` returns for a blocked pop-up.
    openPopup: () => {
      if (isBlocked) return null;
      const popup: TestPopup = {
        closed: false,
        shown: [],
        close: () => {
          popup.closed = true;
        },
        location: { replace: (address) => void popup.shown.push(String(address)) },
      };
      // The newest pop-up is last, so `popups.at(-1)` belongs to the latest attempt, even if an
      // earlier one was cancelled.
      popups.push(popup);
      return popup;
    },
    log: { info: write, warn: write },
    tellOpened: (provider) => told.push(`opened ${provider}`),
    tellReturned: (provider) => told.push(`returned ${provider}`),
  });

  /** Answers the consent page, and returns the message that the last page posts to the Studio. */
  const answer = async (choice: 'allow' | 'decline', page = 1): Promise<Fields> => {
    // The address comes only after the start request, so this waits. It asks for an exact number
    // of pages: with `page` 2, the first address cannot be answered a second time by mistake.
    await vi.waitFor(() => expect(popups.at(-1)?.shown).toHaveLength(page), 5000);
    const address = popups.at(-1)?.shown.at(-1) ?? '';
    expect(await (await fetch(address)).text()).toMatch(/Allow VarNelo Studio|Connect a practice account/);
    // The state from the address goes back with the form, because it tells the service which
    // attempt is being answered.
    const body = new URLSearchParams({
      state: new URL(address).searchParams.get('state') ?? '',
      answer: choice,
      fullName: 'Ada Reed',
      email: 'ada@example.org',
      rtmpAddress: 'rtmp://127.0.0.1:1935/live',
    });
    const last = await (await fetch(`${service.addresses.user}/consent`, { method: 'POST', body })).text();
    // The last page spreads an array with the message and its target origin into `postMessage`.
    // The brackets around the captured text turn it into one JSON array again.
    const [message, target] = JSON.parse(`[${last.match(/postMessage\(\.\.\.\[(.+)\]\)/)?.[1]}]`);
    expect(target).toBe(ORIGIN);
    return message;
  };
  // `changes` is applied last, so a test can spoil the origin or the source of a message that is
  // otherwise right. A plain Event is used because these fields are read-only on a MessageEvent.
  const post = (data: Fields, changes: Fields = {}) =>
    messages.dispatchEvent(
      Object.assign(new Event('message'), {
        origin: service.addresses.user,
        source: popups.at(-1),
        data,
        ...changes,
      }),
    );
  return { flow, clients, popups, told, answer, post };
};

/**
 * Returns the running attempt, as the operator's answer comes later. The empty `catch` only
 * prevents a report of an unhandled rejection before the test looks at it; the returned promise
 * still rejects.
 */
const signIn = ({ flow }: ReturnType<typeof startPage>, provider: 'google' | 'apple' = 'google') => {
  const attempt = flow.slot.hold((signal) => flow.agreeToSignIn(provider, signal));
  attempt.catch(() => {});
  return attempt;
};

test.each(['google', 'apple'] as const)(
  'an agreement with %s arrives although its message got lost',
  async (provider) => {
    const page = startPage();
    const attempt = signIn(page, provider);
    // Later, the browser would block it.
    expect(page.popups).toHaveLength(1);
    // Nothing calls `post` here, so the handoff can reach the flow only through polling.
    const { handoff } = await page.answer('allow');
    const agreement = await attempt;
    expect(agreement.handoff).toBe(handoff);
    expect(page.popups[0]?.closed).toBe(true);
    // The agreement also holds the verifier, of which the start request carried only a hash.
    // Redeeming shows that the service accepts the two together.
    const redeemed = await service.user('POST', `callback/${provider}/studio/redeem`, {
      ...agreement,
      quickSignup: true,
      legalConsentAccepted: true,
    });
    expect(redeemed.status).toBe(200);
  },
);

test('only a message from the last page of the own pop-up counts', async () => {
  const page = startPage();
  // Polling keeps failing here, so the handoff must come from a message. A 503 leaves the attempt
  // running, whereas a 404 ends it, as a later test shows.
  await service.steer('faults', { kind: 'refuse', path: 'callback/web/studio/poll', status: 503, times: 1000 });
  const attempt = signIn(page);
  const message = await page.answer('allow');
  const forged = { ...message, handoff: 'forged' };
  // Each forgery has a single fault: its origin, its source or its state. They go before the
  // genuine message, so if one counted, the attempt would end with the handoff `forged`.
  page.post(forged, { origin: 'https://elsewhere.example' });
  page.post(forged, { source: {} });
  page.post({ ...forged, state: 'studio.web.other' });
  page.post(message);
  expect((await attempt).handoff).toBe(message.handoff);
});

test('declining, closing the empty pop-up or starting again shows no error, but a blocked pop-up does', async () => {
  const page = startPage();
  const declined = signIn(page);
  await page.answer('decline');
  await expect(declined).rejects.toSatisfy(isCancelledLogin);

  const closed = signIn(page);
  // The start request is still running, so the pop-up has not shown a page yet. `show` then finds
  // it closed and cancels; after a first page, it would no longer go by that.
  page.popups.at(-1)?.close();
  await expect(closed).rejects.toSatisfy(isCancelledLogin);

  // One slot serves both attempts, so starting the second cancels the first. The answer below goes
  // to the second one's pop-up.
  const first = signIn(page);
  const second = signIn(page);
  await expect(first).rejects.toSatisfy(isCancelledLogin);
  await page.answer('allow');
  expect(await second).toHaveProperty('handoff');

  await expect(signIn(startPage({ isBlocked: true }))).rejects.toThrow('The authorization popup was blocked.');
});

test('an attempt that the service no longer knows ends with the message of the service', async () => {
  const page = startPage();
  await service.steer('faults', { kind: 'refuse', path: 'callback/web/studio/poll', status: 404 });
  await expect(signIn(page)).rejects.toThrow();
});

/**
 * The pending answer is wrapped in an object, because returning the bare promise from an async
 * function would make `await connect` wait for the end. The caller must answer the consent pages
 * before that.
 */
const connect = async (page: ReturnType<typeof startPage>, platform: string) => {
  const { body } = await service.steer('accounts', { email: 'ines@example.org' });
  const bridge = createBridgeHandlers(mainWindowBridge);
  const account = { tokenFromPayload: () => String(body.accessToken) };
  registerPlatformHandlers({ ...page, bridge, account, browser: page.flow, tellPage: () => {}, diagnose: () => {} });
  return { answer: bridge.call('platforms:connect', { platform }, {} as Page) };
};

test.each([
  ['youtube', 1],
  ['facebook', 1],
  ['tiktok', 1],
  ['linkedin', 2],
])('%s is connected in one pop-up with %i pages', async (platform, pages) => {
  const page = startPage();
  const connected = await connect(page, platform);
  // For LinkedIn, `shown` runs through 1 and 2, and the second round waits until the same pop-up
  // has received its second address.
  for (let shown = 1; shown <= pages; shown += 1) page.post(await page.answer('allow', shown));
  expect(await connected.answer).toMatchObject({ status: 'connected', accounts: [{ platform }] });
  expect(page.popups).toHaveLength(1);
  expect(page.told.at(-1)).toBe(`returned ${platform}`);
});

test('declining the second page of LinkedIn keeps the connection from the first', async () => {
  const page = startPage();
  const connected = await connect(page, 'linkedin');
  page.post(await page.answer('allow', 1));
  page.post(await page.answer('decline', 2));
  expect(await connected.answer).toMatchObject({ status: 'connected', accounts: [{ platform: 'linkedin' }] });
});

test('the second page of LinkedIn is not shown without a connection from the first', async () => {
  const page = startPage();
  const connected = await connect(page, 'linkedin');
  // The fault must be in place before the consent is answered, as that answer leads to this
  // request. With no connection to build on, `agreeToConnect` throws its "did not finish" error
  // instead of showing another page.
  await service.steer('faults', { kind: 'refuse', path: 'auth/studio-connect-platform', status: 200 });
  page.post(await page.answer('allow'));
  expect(await connected.answer).toMatchObject({ status: 'error', message: expect.stringContaining('did not finish') });
  expect(page.popups[0]?.shown).toHaveLength(1);
});
