/*
 * Plays short stories about a guest who joins, leaves and returns, and checks how the service
 * receives her the last time. A story is a comma-separated list of steps. createStory sets up the
 * accounts, their sign-ins and a production, then returns a player that runs the steps strictly in
 * order. The steps share the sign-ins, the links and the list of joins, so what a step does
 * depends on those before it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { asFields, asList, type Fields } from '../http/fields';
import { startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
beforeEach(async () => {
  service = await startTestService();
});
afterEach(async () => {
  // A story in which time passes leaves Date faked, so the real clock must return before the next
  // test.
  vi.useRealTimers();
  await service.end();
});

const createAccount = async (): Promise<Fields> => (await service.steer('accounts')).body;

/**
 * A host, and Ana with three computers. The links "a", "b" and "c" are for one guest each, "m" is for many, and "r" and
 * "s" are those of a webinar.
 */
const GIVEN: Record<string, object> = {
  m: { maxUses: 8 },
  r: { webinarRole: 'attendee', maxUses: 99 },
  s: { webinarRole: 'attendee', maxUses: 99 },
};
const createStory = async () => {
  // Holds the current sign-in of each person or computer. The token is looked up at each request,
  // so requests after a refresh use the new one.
  const signIns = new Map([['host', await createAccount()]]);
  const ask = (method: string, path: string, body?: object, who = 'host') =>
    service.user(method, path, body, String(signIns.get(who)?.accessToken));
  const ana = await createAccount();
  // The three computers share Ana's account but have a sign-in each, which lets a story move her
  // from one to another.
  for (const computer of ['laptop', 'desk', 'phone']) {
    const login = { email: ana.email, token: await service.encrypt(String(ana.password)) };
    signIns.set(computer, (await ask('POST', 'auth/login', login)).body);
  }
  signIns.set('Ben', await createAccount());

  const openStudio = async () => asFields((await ask('POST', 'productions', { title: 'Harbour' })).body.production).id;
  // The path is fixed by the first production. When time passes, openStudio runs again, but its id
  // is dropped there and the steps go on asking about this one.
  const production = `productions/${await openStudio()}`;
  const links = new Map<string, Fields>();
  const invite = async (link: string, given: object) => {
    links.set(link, asFields((await ask('POST', `${production}/invites`, given)).body.invite));
  };
  const setRoom = (state: string) => ask('PATCH', `${production}/webinar`, { state });

  const joined: { id: string; from: string }[] = [];
  // Only a join writes this, so a story's result is that of its last "comes by" step, whatever
  // follows it.
  let outcome = '';
  // Joins by a link and describes the result in words. A refusal is not added to the joins, so
  // later decisions still go to the last join that succeeded.
  const comes = async (link: string, label = 'Ana', from = 'laptop') => {
    // A link is made on first use. A step such as "a asks nobody" must therefore stand before the
    // first "comes by a", or it would replace the link she has already used.
    if (!links.has(link)) await invite(link, GIVEN[link] ?? {});
    const asked = { inviteCode: links.get(link)?.code, sourceType: 'camera', label, deviceId: from };
    const { status, body } = await ask('POST', 'productions/contributions/join', asked, from);
    if (status !== 200) {
      outcome = `refused: ${body.message}`;
      return;
    }
    const { id } = asFields(body.contribution);
    // Admission, role and name are read from the host's list, so the outcome tells what the host
    // sees and not what the guest was answered.
    const { contributions } = (await ask('GET', `${production}/contributions`)).body;
    const seen = asList(contributions).find((one) => one.id === id);
    const role = seen?.webinarRole === 'speaker' ? ', on stage' : '';
    // Compares with the last join from this computer, or else with the last one that got the same
    // id. If the laptop got 1 and the desk 2, the laptop getting 2 is "place of another computer".
    // A desk that has not joined before and gets 1 is in the "same place".
    const before = joined.findLast((one) => one.from === from) ?? joined.findLast((one) => one.id === id);
    const isKnown = joined.some((one) => one.id === id);
    const place = !isKnown ? 'newcomer' : before?.id === id ? 'same place' : 'place of another computer';
    outcome = `${seen?.admissionStatus === 'approved' ? 'inside' : 'at the door'}${role}, ${place}, ${seen?.label}`;
    joined.push({ id: String(id), from });
  };
  const passes = async (minutes: number) => {
    // Fakes Date alone, so timers and requests still run. Date.now() may be faked already, so
    // periods add up: two steps of "5 minutes" move the clock by 600,000 ms in all.
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * 60_000 });
    // Each refresh answer replaces the stored sign-in, since its refresh token is needed when time
    // passes again. Setting a key that exists does not make the loop visit it twice.
    for (const [who, { refreshToken }] of signIns)
      signIns.set(who, (await ask('POST', 'auth/refresh', { refreshToken, refreshRequestId: '' }, who)).body);
    // The host starts Studio again.
    await openStudio();
  };
  // Applies to the latest successful join. After "comes by a, comes by b", it is the one by b that
  // is let in or declined.
  const decide = (method: string, what: string, given?: object) =>
    ask(method, `${production}/contributions/${joined.at(-1)?.id}/${what}`, given);

  const does: Record<string, () => Promise<unknown>> = {
    'is let in': () => decide('PATCH', 'admission', { status: 'approved' }),
    'is declined': () => decide('PATCH', 'admission', { status: 'declined' }),
    'is declined for good': () => decide('PATCH', 'admission', { status: 'declined', declineFor: 'webinar' }),
    'is brought on stage': () => decide('PATCH', 'webinar', { role: 'speaker' }),
    'is removed': () => decide('POST', 'revoke'),
    // Ends each recorded join from the computer that made it, so one step makes Ana leave on the
    // laptop and on the desk.
    leaves: async () => {
      for (const { id, from } of joined)
        await ask('POST', `productions/contributions/${id}/disconnect`, undefined, from);
    },
    'a asks nobody': () => invite('a', { autoApprove: true }),
    'b asks nobody': () => invite('b', { autoApprove: true }),
    'a is revoked': () => ask('PATCH', `${production}/invites/${links.get('a')?.id}/revoke`),
    'the room opens': () => setRoom('open'),
    'the room closes': () => setRoom('closed'),
  };
  /** Plays steps such as "comes by a", "comes by a as Eve", "comes by b from desk", "25 hours", and those of `does`. */
  return async (story: string): Promise<string> => {
    for (const step of story.split(', ')) {
      // "comes by a as Eve" gives the link a and the name Eve. Parts that are left out are
      // undefined, so the defaults of comes apply: Ana, from the laptop.
      const [, link, name, from] = /^comes by (\w)(?: as (\w+))?(?: from (\w+))?$/.exec(step) ?? [];
      // "25 hours" gives 25 and "hours", which become 1500 minutes.
      const [, count, unit] = /^(\d+) (minutes|hours)$/.exec(step) ?? [];
      if (link) await comes(link, name, from);
      else if (count) await passes(Number(count) * (unit === 'hours' ? 60 : 1));
      else await does[step]?.();
    }
    return outcome;
  };
};

const CLOSED = 'refused: This invite no longer works. Ask the host for a new one.';
const REMOVED = 'refused: The host has removed you. Ask for a new invite.';
/**
 * These beginnings are pasted into longer stories and split again at ", ", so they must keep
 * exactly that separator.
 */
const guest = 'comes by a, is let in';
const speaker = `${guest}, the room opens, is brought on stage`;
const listener = 'the room opens, comes by r, is let in';

// The left side is the story, the right side the outcome of its last join. By the rows, a guest
// let in by hand returns straight inside only under the same name and without a long gap: after 5
// minutes she is at the door again. Links that ask nobody, and the listener's link while the room
// stays open, still let her in after 5 minutes.
test.each([
  [`${guest}, leaves, comes by a`, 'inside, same place, Ana'],
  [`${guest}, leaves, comes by a as Eve`, 'at the door, same place, Eve'],
  // Her program has not said that she has left.
  [`${guest}, comes by a as Eve`, 'at the door, same place, Eve'],
  [`${guest}, leaves, 5 minutes, comes by a`, 'at the door, same place, Ana'],
  [`${guest}, leaves, 5 minutes, comes by a as Eve`, 'at the door, same place, Eve'],
  [`${guest}, leaves, a is revoked, 5 minutes, comes by a`, 'at the door, same place, Ana'],
  // Nobody has answered her at the door yet.
  [
    `${guest}, leaves, a is revoked, 5 minutes, comes by a, leaves, 5 minutes, comes by a`,
    'at the door, same place, Ana',
  ],
  [`${guest}, leaves, a is revoked, comes by a as Ben from Ben`, CLOSED],
  ['comes by a, leaves, a is revoked, comes by a', CLOSED],
  ['a asks nobody, comes by a, leaves, a is revoked, 5 minutes, comes by a', 'at the door, same place, Ana'],
  [`${guest}, comes by a from desk`, 'refused: You have joined by this invite already. Leave there first.'],
  // "Decline" was pressed by mistake.
  [`${guest}, leaves, 5 minutes, comes by a, is declined, comes by a`, 'at the door, same place, Ana'],
  [`${guest}, leaves, 5 minutes, comes by a, is declined, comes by b from desk`, 'at the door, same place, Ana'],
  [`${guest}, leaves, 5 minutes, comes by a, is declined, a is revoked, comes by a`, CLOSED],
  ['comes by a, is declined, comes by a', 'at the door, newcomer, Ana'],
  ['comes by a, is declined, a is revoked, comes by a', CLOSED],
  [`${guest}, leaves, 25 hours, comes by a`, 'at the door, same place, Ana'],
  [`${guest}, leaves, 25 hours, comes by b from desk`, 'at the door, same place, Ana'],
  [`${guest}, comes by b from desk, is let in, leaves, 5 minutes, comes by c from phone`, 'at the door, newcomer, Ana'],
  [`${guest}, leaves, 40 hours, comes by a`, CLOSED],
  [`${guest}, is removed, comes by a`, REMOVED],
  [`${guest}, is removed, comes by b`, 'at the door, newcomer, Ana'],
  // The host has made a link that asks nobody, since nobody was at the door.
  ['comes by a, leaves, b asks nobody, comes by b', 'inside, same place, Ana'],
  ['a asks nobody, comes by a, leaves, comes by b, is removed, comes by a', 'at the door, newcomer, Ana'],
  // Viewers may see her, and would read the new name.
  ['a asks nobody, comes by a, comes by a as Eve, comes by a as Eve', 'at the door, same place, Eve'],
  ['a asks nobody, comes by a, leaves, 5 minutes, comes by a', 'inside, same place, Ana'],
  [
    `comes by m, is let in, comes by m from desk, is let in, leaves, 5 minutes, comes by m`,
    'at the door, same place, Ana',
  ],
  [`${speaker}, leaves, comes by a`, 'inside, on stage, same place, Ana'],
  [`${speaker}, is removed, comes by a`, REMOVED],
  // The host changes their mind before she asks again.
  ['the room opens, comes by r, is declined, is let in, comes by r', 'inside, newcomer, Ana'],
  ['the room opens, comes by r, is declined, is let in, comes by r as Eve', 'at the door, newcomer, Eve'],
  [
    `${guest}, leaves, the room opens, 5 minutes, comes by a, is declined for good, comes by a`,
    'refused: The host has declined your request to join.',
  ],
  [`${listener}, leaves, 5 minutes, comes by r`, 'inside, same place, Ana'],
  [`${listener}, comes by r from desk, is let in, leaves, is removed, comes by s`, 'at the door, newcomer, Ana'],
  [`${listener}, the room closes, 5 minutes, the room opens, comes by r`, 'at the door, newcomer, Ana'],
  [`${listener}, leaves, the room closes, 5 minutes, the room opens, comes by r`, 'at the door, newcomer, Ana'],
  [`${listener}, the room closes, 25 hours, the room opens, comes by r`, CLOSED],
])('%s: %s', async (story, expected) => {
  // Every row has its own service, accounts and links, so rows can be added or reordered freely.
  const play = await createStory();
  expect(await play(story)).toBe(expected);
});
