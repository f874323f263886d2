/*
 * Exercises webinars from outside, over HTTP and sockets, against a test service started anew for
 * each test. One host account owns the room; openRoom opens it and makes the public link, and join
 * brings in guests who then act with their own tokens. What happened is mostly read back through
 * the host's list of contributions. Tests about time move Date or performance.now instead of
 * waiting, which works because the service runs in the same process.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { asFields, asList, type Fields } from '../http/fields';
import { nextEvent, startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
let host: string;
beforeEach(async () => {
  service = await startTestService();
  // The host's account is made on the service that has just started, so this has to come second.
  host = await newAccount();
});
afterEach(async () => {
  // Several tests leave Date faked; the real clock is back before the service shuts down and the
  // next test starts.
  vi.useRealTimers();
  await service.end();
});

const newAccount = async (given = {}): Promise<string> =>
  String((await service.steer('accounts', given)).body.accessToken);
/**
 * Calls are made as the host unless a token is given, so a guest's call has to pass its own.
 */
const ask = (method: string, path: string, body?: object, token = host) => service.user(method, path, body, token);
/**
 * Asking again gives the host's current production and not a second one; the test of planned
 * webinars uses this to see which production is the open one.
 */
const openProduction = async (): Promise<string> =>
  String(asFields((await ask('POST', 'productions', { title: 'Harbour' })).body.production).id);

/** A webinar with open doors, and its public link. */
const openRoom = async (settings = {}) => {
  // The settings travel in the same request that opens the doors, so they hold before the first
  // guest can join. The function people asks the service anew on each call, always as the host.
  const id = await openProduction();
  const room = `productions/${id}/webinar`;
  await ask('PATCH', room, { state: 'open', ...settings });
  const invited = await ask('POST', `productions/${id}/invites`, { webinarRole: 'attendee', maxUses: 99 });
  const people = async () => asList((await ask('GET', `productions/${id}/contributions`)).body.contributions);
  return { id, room, code: asFields(invited.body.invite).code, people };
};
/**
 * Joins by an invite code. Without a known token a new account is made, so each such call is
 * another person; with one, the same person comes back. A refused join still returns its status
 * and message for the test to check, but its id is then of no use.
 */
const join = async (code: unknown, label = 'Ana', known = '') => {
  const token = known || (await newAccount());
  const { status, body } = await ask(
    'POST',
    'productions/contributions/join',
    { inviteCode: code, sourceType: 'camera', label },
    token,
  );
  const own = `productions/contributions/${asFields(body.contribution).id}`;
  return {
    status,
    message: body.message,
    token,
    id: String(asFields(body.contribution).id),
    say: (method: string, what: string, given?: object) => ask(method, `${own}/webinar${what}`, given, token),
    // Reports the guest's microphone as a heartbeat, 'vero' for open and 'muted' for closed, and
    // returns the contribution as the service sees it afterwards. The answer's micOpen may differ
    // from what was reported, and that difference is what the microphone test looks at.
    beat: async (isOpen: boolean): Promise<Fields> => {
      const status = isOpen ? 'vero' : 'muted';
      return asFields((await ask('POST', `${own}/heartbeat`, { status }, token)).body.contribution);
    },
  };
};

test('the doors: closed before the opening, with or without a waiting room, and for the host of this account only', async () => {
  const { id, room, code, people } = await openRoom();
  // No waitingRoom setting was given, so the default applies: Ana is pending, and her chat message
  // is refused with 403 until she is let in.
  const ana = await join(code);
  expect(await people()).toMatchObject([{ webinarRole: 'attendee', admissionStatus: 'pending' }]);
  expect((await ana.say('POST', '/chat', { body: 'Hi' })).status).toBe(403);
  await ask('PATCH', room, { waitingRoom: false });
  // Also whoever waits already.
  expect(await people()).toMatchObject([{ label: 'Ana', admissionStatus: 'approved' }]);
  await join(code, 'Ben');
  // Ben joined after the waiting room was switched off, so he is approved at once, yet
  // autoApproved stays false for him.
  expect((await people()).at(-1)).toMatchObject({ label: 'Ben', admissionStatus: 'approved', autoApproved: false });
  expect((await ask('PATCH', room, { state: 'closed' }, await newAccount())).status).toBe(403);
  await ask('PATCH', room, { state: 'closed' });
  // A closed room answers 409, unlike the 410 of a webinar that has ended: the same link can work
  // again later.
  expect(await join(code, 'Cy')).toMatchObject({ status: 409, message: expect.stringContaining('not open yet') });
  const { production, picturePublish } = (await ask('GET', `productions/${id}/contributions`)).body;
  expect([production, picturePublish]).toMatchObject([{ webinar: { enabled: false, openedAt: null } }, undefined]);
});

test('whoever comes back to a webinar is on stage again within a minute, and later in the audience', async () => {
  const { id, room, code, people } = await openRoom();
  const ana = await join(code);
  const approve = () => ask('PATCH', `productions/${id}/contributions/${ana.id}/admission`, { status: 'approved' });
  await approve();
  // Puts Ana on stage, disconnects her, moves the clock and lets her join again with the same
  // token. Only Date is faked, so real timers and network calls keep running. The second call
  // starts from the time that the first one set, so the clock ends 120 seconds ahead, but each
  // absence is measured from its own disconnect.
  const comeBack = async (seconds: number) => {
    await ask('PATCH', `productions/${id}/contributions/${ana.id}/webinar`, { role: 'speaker' });
    await ask('POST', `productions/contributions/${ana.id}/disconnect`, undefined, ana.token);
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + seconds * 1000 });
    await join(code, 'Ana', ana.token);
    return people();
  };
  // 30 seconds lie within the minute, so she is a speaker again. 90 seconds do not, so she returns
  // as an attendee. Both times she keeps her contribution id and her approval.
  expect(await comeBack(30)).toMatchObject([{ id: ana.id, webinarRole: 'speaker', admissionStatus: 'approved' }]);
  expect(await comeBack(90)).toMatchObject([{ id: ana.id, webinarRole: 'attendee', admissionStatus: 'approved' }]);

  // Removed by a wrong press: shut out until the room opens again.
  await ask('POST', `productions/${id}/contributions/${ana.id}/revoke`);
  expect((await join(code, 'Ana', ana.token)).status).toBe(403);
  await ask('PATCH', room, { state: 'closed' });
  // The faked clock stands still by itself. This second puts the new opening later than the
  // removal, so that the two can be told apart.
  vi.setSystemTime(Date.now() + 1000);
  await ask('PATCH', room, { state: 'open' });
  expect((await join(code, 'Ana', ana.token)).status).toBe(200);
  // The new opening lifts the ban but not the waiting room: she is pending again, and askedAgain
  // counts her return.
  expect(await people()).toMatchObject([{ admissionStatus: 'pending', askedAgain: 1 }]);
});

test('a declined guest stays in the list of the host, and gets in at once if the host decides otherwise', async () => {
  const { id, room, code, people } = await openRoom();
  const ana = await join(code);
  const decide = (given: object, who = ana.id) =>
    ask('PATCH', `productions/${id}/contributions/${who}/admission`, given);
  // The guest is declined for the whole webinar: she is disconnected but stays in the host's list,
  // and the same account is refused when it tries again.
  await decide({ status: 'declined', declineFor: 'webinar' });
  expect(await people()).toMatchObject([{ admissionStatus: 'declined', status: 'disconnected' }]);
  expect((await join(code, 'Ana', ana.token)).status).toBe(403);
  // The refusal does not hold for the next webinar.
  await ask('PATCH', room, { state: 'closed' });
  await ask('PATCH', room, { state: 'open' });
  // Closing and opening empties the list, the declined guest included. Her next join therefore
  // counts as a first request, with askedAgain at 0.
  expect(await people()).toEqual([]);
  const again = await join(code, 'Ana', ana.token);
  expect(await people()).toMatchObject([{ admissionStatus: 'pending', askedAgain: 0 }]);

  // The host declines and then approves while Ana is away. The list stays empty until she joins,
  // and then she is approved without waiting a second time.
  await decide({ status: 'declined' }, again.id);
  await decide({ status: 'approved' }, again.id);
  expect(await people()).toEqual([]);
  await join(code, 'Ana', ana.token);
  expect(await people()).toMatchObject([{ admissionStatus: 'approved' }]);
});

test('a microphone that the host has closed opens when the host asks for it, or the guest may open it', async () => {
  const { id, room, code, people } = await openRoom({ waitingRoom: false });
  const ana = await join(code);
  const decide = (given: object) => ask('PATCH', `productions/${id}/contributions/${ana.id}/webinar`, given);
  expect((await ana.beat(true)).micOpen).toBe(true);
  // After the host closes the microphone, an 'open' report does not count until a 'muted' one has
  // come in. The first beat(true) still describes the time before the closing and gives false;
  // beat(false) shows that her program has followed, and the next beat(true) opens it.
  await decide({ closeMic: true });
  // Their program does not know it yet.
  expect((await ana.beat(true)).micOpen).toBe(false);
  await ana.beat(false);
  expect((await ana.beat(true)).micOpen).toBe(true);

  // With the microphones locked, the same sequence of closing, 'muted' and 'open' leaves the
  // microphone closed. It takes the host's canUnmute to let the guest open it.
  await ask('PATCH', room, { micsLocked: true });
  await decide({ closeMic: true });
  await ana.beat(false);
  expect((await ana.beat(true)).micOpen).toBe(false);
  // One decision both permits and asks: the next 'open' report counts at once, without a 'muted'
  // one before it, and the time of the request is shown under asked.
  await decide({ canUnmute: true, askMic: true });
  expect(await ana.beat(true)).toMatchObject({ micOpen: true, asked: { microphone: expect.any(String) } });

  await ana.say('PATCH', '', { handRaised: true, wantsToShare: true });
  expect(await people()).toMatchObject([{ handRaisedAt: expect.any(String), shareRequestedAt: expect.any(String) }]);
  // Bringing her on stage also lowers her hand, and answering the share request clears it and
  // leaves the permission canShare.
  await decide({ role: 'speaker', answerShare: true });
  expect(await people()).toMatchObject([
    { webinarRole: 'speaker', handRaisedAt: null, shareRequestedAt: null, permissions: { canShare: true } },
  ]);
  await ana.say('PATCH', '', { handRaised: true });
  // Only Ana has her hand up again at this point, so exactly one is lowered.
  expect((await ask('POST', `${room}/lower-hands`)).body.lowered).toBe(1);
});

test('in a meeting everybody is on stage, until the host sends somebody back', async () => {
  const { id, room, code, people } = await openRoom({ waitingRoom: false });
  const ana = await join(code);
  // The setting is switched on between the two joins, so it has to lift Ana, who is already in the
  // room, as well as Ben, who comes later.
  await ask('PATCH', room, { everyoneOnStage: true });
  await join(code, 'Ben');
  const roles = async () => (await people()).map(({ webinarRole }) => webinarRole);
  expect(await roles()).toEqual(['speaker', 'speaker']);
  await ask('PATCH', `productions/${id}/contributions/${ana.id}/webinar`, { role: 'attendee' });
  // A change of some other setting must not lift everybody again. Ana was sent back by the host
  // and has to stay an attendee, although everyoneOnStage is still on.
  await ask('PATCH', room, { joinMuted: true });
  expect(await roles()).toEqual(['attendee', 'speaker']);
});

test('messages, questions and reactions reach host and guests at once', async () => {
  const { id, room, code } = await openRoom({ waitingRoom: false });
  const ana = await join(code);
  const ben = await join(code, 'Ben');
  const events = service.connect(`${service.addresses.user}/rooms`, { auth: { token: host } });
  await nextEvent(events, 'connect');
  // The acknowledgement is awaited so that the socket is in the room before anything is written
  // there.
  await events.emitWithAck('join', { productionId: id });
  // Listening starts before the message is posted; the event could otherwise arrive unheard and
  // the test would wait in vain.
  const told = nextEvent(events, 'changed');
  await ana.say('POST', '/chat', { body: 'Hello' });
  expect(await told).toMatchObject({ kind: 'chat' });

  const [message] = asList((await ask('GET', `${room}/chat`)).body.messages);
  // The same reaction sent twice is a switch: the first call adds the host's heart, the second
  // takes it away and leaves an empty list.
  const react = () => ask('POST', `${room}/chat/${message?.id}/reactions`, { reaction: 'heart' });
  expect((await react()).body.message).toMatchObject({ reactions: [{ reaction: 'heart', by: ['host'], count: 1 }] });
  expect((await react()).body.message).toMatchObject({ reactions: [] });
  await ask('POST', `${room}/chat`, { body: 'Welcome' });
  expect((await ben.say('GET', '/chat')).body.messages).toMatchObject([
    { body: 'Hello', sender: { name: 'Ana', role: 'guest' } },
    { body: 'Welcome', sender: { role: 'owner' } },
  ]);

  // Guests name the last message that they have read, and nobody can flood the room.
  expect((await ben.say('GET', `/chat?after=${message?.id}`)).body.messages).toMatchObject([{ body: 'Welcome' }]);
  // Ben may write ten messages in quick succession. Of his eleven, the tenth still gets 200 and
  // the eleventh 429.
  const written = [];
  for (let count = 0; count < 11; count += 1) written.push((await ben.say('POST', '/chat', { body: 'Hey' })).status);
  expect(written.slice(-2)).toEqual([200, 429]);

  await ana.say('POST', '/questions', { body: 'When is lunch?' });
  await ana.say('POST', '/questions', { body: 'Will there be slides?' });
  // The same question in other letter case is not stored again but counts as a vote: one from Ana
  // and one from Ben make two upvotes. That is why it comes first in the list, although the
  // question about lunch was asked earlier.
  await ben.say('POST', '/questions', { body: 'will there be slides?' });
  const [wanted] = asList((await ask('GET', `${room}/questions`)).body.questions);
  expect(wanted).toMatchObject({ body: 'Will there be slides?', upvotes: 2, status: 'open' });
  await ask('PATCH', `${room}/questions/${wanted?.id}`, { status: 'answered' });
  // The empty object matches whatever question is second, so this checks that both are still
  // listed and that the answered one keeps its place.
  expect((await ask('GET', `${room}/questions`)).body.questions).toMatchObject([{ status: 'answered' }, {}]);

  for (const reaction of ['clap', '🚀']) await ana.say('POST', '/reactions', { reaction });
  expect((await ask('GET', `${room}/reactions`)).body).toMatchObject({
    counts: { clap: 1, '🚀': 1 },
    recent: [{}, {}],
  });
});

test('people in the room see the comments from the destinations for as long as the host allows it', async () => {
  const { id, room, code } = await openRoom({ waitingRoom: false });
  const ana = await join(code);
  const read = async () => asList((await ana.say('GET', '/chat')).body.messages);
  const comments = [{ externalId: 'a', platform: 'twitch', type: 'comment', authorName: 'Kim', text: 'Hi' }];
  await ask('POST', `productions/${id}/vero-comments`, { comments });
  // The platform is added to the author's name, so that people in the room can tell such a comment
  // from a message written there.
  expect(await read()).toMatchObject([{ body: 'Hi', sender: { name: 'Kim (twitch)' } }]);
  // Switching the setting off also hides the comments that were readable before, because each read
  // checks it again.
  await ask('PATCH', room, { audienceSeesVero: false });
  expect(await read()).toEqual([]);
});

test('a planned webinar waits beside the usual production, and is the open one only while its doors are', async () => {
  const usual = await openProduction();
  // The time lies three days ahead, so the link is already good for a message but not for entry.
  const scheduledFor = new Date(Date.now() + 3 * 24 * 60 * 60_000).toISOString();
  const planned = await ask('POST', 'productions/webinars', { title: 'Sailing', scheduledFor, durationMinutes: 90 });
  const { production, link } = planned.body;
  const { id } = asFields(production);
  expect(production).toMatchObject({ title: 'Sailing', webinar: { scheduledFor, durationMinutes: 90 } });
  expect((await ask('GET', 'productions/webinars')).body.webinars).toMatchObject([{ production: { id }, link }]);
  // Before the opening, both the answer to a join and the public page name the time at which the
  // webinar begins.
  expect(await join(asFields(link).code)).toMatchObject({ message: expect.stringContaining('It begins on') });
  const page = async () => (await fetch(String(asFields(link).universalLink))).text();
  expect(await page()).toContain('It begins on');
  // Planning a webinar must not replace the production that the host is working in.
  expect(await openProduction()).toBe(usual);

  const room = `productions/${id}/webinar`;
  await ask('PATCH', room, { state: 'open' });
  // While the doors are open, the planned webinar is what the host gets when asking for a
  // production.
  expect([await openProduction(), (await join(asFields(link).code)).status]).toEqual([id, 200]);
  // The rehearsal is over, and everybody is sent home.
  await ask('PATCH', room, { state: 'rehearsal' });
  expect((await ask('GET', `productions/${id}/contributions`)).body.contributions).toEqual([]);
  // Going back to rehearsal gives the host the usual production again and refuses guests with 409,
  // yet the same link works once more after the next opening.
  expect([await openProduction(), (await join(asFields(link).code)).status]).toEqual([usual, 409]);
  await ask('PATCH', room, { state: 'open' });
  expect((await join(asFields(link).code)).status).toBe(200);
  // Ending, unlike rehearsing, is final: the webinar leaves the list of plans and its page no
  // longer names a beginning.
  await ask('POST', `productions/${id}/end`);
  expect(await openProduction()).toBe(usual);
  expect((await ask('GET', 'productions/webinars')).body.webinars).toEqual([]);
  expect(await page()).not.toContain('It begins on');

  const past = await ask('POST', 'productions/webinars', { scheduledFor: '2020-01-01T10:00:00Z' });
  expect([past.status, past.body.message]).toEqual([400, 'Choose a time in the future.']);
});

test('the link of a webinar that was moved is still good on the new day', async () => {
  const inDays = (days: number) => new Date(Date.now() + days * 24 * 60 * 60_000);
  const { production, link } = (await ask('POST', 'productions/webinars', { scheduledFor: inDays(1) })).body;
  const room = `productions/${asFields(production).id}/webinar`;
  // Planned for tomorrow, the link would run out about a day after that. On day eight it can only
  // answer 'not open yet' if moving the webinar has moved the end of the link too.
  await ask('PATCH', `${room}/schedule`, { scheduledFor: inDays(8) });
  vi.useFakeTimers({ toFake: ['Date'], now: inDays(8) });
  expect((await join(asFields(link).code)).message).toContain('not open yet');
});

test('the link of a webinar that the host only closed says a week later that it is over', async () => {
  const scheduledFor = new Date(Date.now() + 60_000).toISOString();
  const { production, link } = (await ask('POST', 'productions/webinars', { scheduledFor })).body;
  const room = `productions/${asFields(production).id}/webinar`;
  const { code } = asFields(link);
  await ask('PATCH', room, { state: 'open' });
  await ask('PATCH', room, { state: 'closed' });
  // The days add up over the calls: the first answer comes after half a day, the second after
  // seven and a half. The link outlasts the webinar by 24 hours, so the first moment lies within
  // its life and the second well past it.
  const answerAfter = async (days: number) => {
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + days * 24 * 60 * 60_000 });
    return (await join(code)).message;
  };
  expect(await answerAfter(0.5)).toContain('Try again in a moment.');
  expect(await answerAfter(7)).toBe('This webinar has ended or was canceled.');
});

test.each([
  [
    { bio: 'Sailor', websiteUrl: 'boats.example' },
    { bio: 'Sailor', websiteUrl: 'https://boats.example/' },
  ],
  [{ linkedinUrl: 'linkedin.com/in/ana' }, { linkedinUrl: 'https://linkedin.com/in/ana' }],
  [{ linkedinUrl: 'https://linkedin.com.evil.example' }, 'This is not a LinkedIn address.'],
  [{ websiteUrl: 'javascript:alert(1)' }, 'This is not the address of a website.'],
  [{ bio: 'x'.repeat(161) }, 'A short bio has at most 160 characters.'],
])('the public profile %j becomes %j', async (profile, expected) => {
  const saved = await ask('PUT', 'users/public-profile', { profile });
  if (typeof expected === 'string') return expect(saved.body.message).toBe(expected);
  expect(saved.body.profile).toMatchObject(expected);
  // The profile is read again to show that it was stored and not merely echoed in the answer.
  expect((await ask('GET', 'users/public-profile')).body.profile).toMatchObject(expected);
});

test('a webinar that is over or was canceled says so, and the next one starts with an empty chat', async () => {
  const { id, room, code } = await openRoom({ waitingRoom: false });
  const ana = await join(code);
  await ana.say('POST', '/chat', { body: 'Goodbye' });
  await ask('POST', `${room}/chat`, { body: 'Thank you' });
  await ask('PATCH', room, { state: 'closed' });
  await ask('PATCH', room, { state: 'open' });
  // Ben joins after the second opening. Neither the guest's message nor the host's may have
  // lasted, since the chat belongs to a single opening.
  const ben = await join(code, 'Ben');
  expect((await ben.say('GET', '/chat')).body.messages).toEqual([]);
  await ask('POST', `productions/${id}/end`);
  // After the end the link answers 410 with a final message, where a room that is merely closed
  // answers 409.
  expect(await join(code, 'Cy')).toMatchObject({ status: 410, message: 'This webinar has ended or was canceled.' });
});

test.each([false, true])(
  'who comes by the public link reads backstage only what is written after the host has brought them on stage (in a meeting: %s)',
  async (everyoneOnStage) => {
    const { id, room } = await openRoom({ waitingRoom: false, everyoneOnStage });
    const link = { webinarRole: 'attendee', maxUses: 99, allowBackstageChat: true };
    const { code } = asFields((await ask('POST', `productions/${id}/invites`, link)).body.invite);
    const ana = await join(code);
    const write = (body: string) => ask('POST', `productions/${id}/backstage/messages`, { body });
    const decide = (role: string) => ask('PATCH', `productions/${id}/contributions/${ana.id}/webinar`, { role });
    // Gives the texts of the messages, or the status number if reading was refused, so that an
    // empty list and a refusal cannot be confused.
    const read = async () => {
      const path = `productions/contributions/${ana.id}/backstage/messages`;
      const { status, body } = await ask('GET', path, undefined, ana.token);
      return status === 200 ? (body.messages as { body: string }[]).map((message) => message.body) : status;
    };
    await write('Not Ana again');
    // In the run with everyoneOnStage this is refused too: a place on stage that comes from the
    // meeting setting does not open the backstage chat, only the host's own decision does.
    expect(await read()).toBe(403);
    await decide('speaker');
    await write('Hello, Ana');
    // Going from speaker to cohost does not start her reading anew: the message written while she
    // was a speaker is still there.
    await decide('cohost');
    expect(await read()).toEqual(['Hello, Ana']);
    await decide('attendee');
    expect(await read()).toBe(403);
    // This is written while she is in the audience. After her return she sees neither it nor the
    // older 'Hello, Ana', because reading starts again at the moment of the latest promotion.
    await write('She is gone');
    await decide('speaker');
    expect(await read()).toEqual([]);
    await ask('PATCH', room, { state: 'closed' });
  },
);

test('guests of the Studio have a part in a webinar only when the host gives them one, and for as long as it is open', async () => {
  const { id, room, people } = await openRoom();
  // This invite names no webinarRole, which makes Ana a guest of the Studio and not one of the
  // audience.
  const { code } = asFields((await ask('POST', `productions/${id}/invites`, {})).body.invite);
  const ana = await join(code);
  const decide = (given: object) => ask('PATCH', `productions/${id}/contributions/${ana.id}/webinar`, given);
  await ana.say('PATCH', '', { handRaised: true });
  await decide({ closeMic: true });
  // The host holds her sound back in another way, which can be undone.
  expect(await people()).toMatchObject([{ micOpen: true, webClient: false }]);
  const roles = async () => (await people()).map(({ webinarRole }) => webinarRole);
  // Raising a hand and having the microphone closed must not give her a role by accident; only the
  // host's decision about a role does.
  expect(await roles()).toEqual([undefined]);
  await decide({ role: 'speaker' });
  expect(await roles()).toEqual(['speaker']);
  await ask('PATCH', room, { state: 'closed' });
  // Closing takes her role away but leaves her in the production, whereas guests of the public
  // link are sent away.
  expect(await people()).toMatchObject([{ label: 'Ana', status: 'connecting' }]);
  expect(await roles()).toEqual([undefined]);
});

test('an open webinar waits ten minutes for its host, and then nobody comes in', async () => {
  const { code, people } = await openRoom({ waitingRoom: false });
  const ana = await join(code);
  const startedAt = performance.now();
  // The wait for the host is measured with performance.now and not with Date, so this is the clock
  // to move. Until a value is set, the spy passes on the real time.
  const clock = vi.spyOn(performance, 'now');
  /** Ana keeps reporting all the while. */
  const reasonAfter = async (seconds: number) => {
    clock.mockReturnValue(startedAt + seconds * 1000);
    return (await ana.beat(false)).endedReason;
  };
  // Eleven reports, at 50 to 550 seconds, find the room still open. The small steps keep Ana's own
  // reports coming, so that her silence cannot be the reason for what follows.
  for (let seconds = 50; seconds < 600; seconds += 50) expect(await reasonAfter(seconds)).toBeNull();
  // The service notices the host's absence in its own time, so the report at 610 seconds is
  // repeated for up to three seconds until the reason appears.
  await vi.waitFor(async () => expect(await reasonAfter(610)).toBe('host-gone'), 3000);
  expect([(await join(code, 'Ben')).status, await people()]).toEqual([409, []]);
  // The hook after each test gives back only faked timers, so the spy is taken off here.
  clock.mockRestore();
});

test('a webinar that was left open when the service stopped is closed the next morning', async () => {
  const { id } = await openRoom();
  // Stops the service but keeps its data, moves the date, and starts another one on the same
  // folder. The shared variable is reassigned because ask and the final hook have to reach the new
  // service.
  const stateAfter = async (minutes: number) => {
    await service.end({ keepsData: true });
    vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + minutes * 60_000 });
    service = await startTestService(service.dataFolder);
    const { production } = (await ask('GET', `productions/${id}/contributions`)).body;
    return asFields(asFields(production).webinar).state;
  };
  // The calls run one after the other, and their minutes add up. After 2 minutes the restart finds
  // the webinar still open; 8 hours later the next restart closes it.
  expect([await stateAfter(2), await stateAfter(8 * 60)]).toEqual(['open', 'closed']);
});

test('nobody can fill a room alone, and a removed person loses all their places', async () => {
  const { id, code, people } = await openRoom({ waitingRoom: false });
  const token = await newAccount();
  // The account stays the same and only the device differs, so each call asks for another place
  // for one person. The client text of 500 characters must not make the join fail.
  const joinFrom = (deviceId: string) =>
    ask(
      'POST',
      'productions/contributions/join',
      { inviteCode: code, sourceType: 'camera', deviceId, client: 'x'.repeat(500) },
      token,
    );
  const joined = [];
  for (const device of ['a', 'b', 'c', 'd']) joined.push((await joinFrom(device)).status);
  // Three places per person are granted, and the fourth device gets 409 although the link allows
  // 99 uses.
  expect(joined).toEqual([200, 200, 200, 409]);
  const [first] = await people();
  // Only the first of the three contributions is named, yet all of them have to go; otherwise a
  // removed person would stay in the room on another device.
  await ask('POST', `productions/${id}/contributions/${first?.id}/revoke`);
  expect(await people()).toEqual([]);
});
