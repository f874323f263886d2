/*
 * Plays stories about several Studios of one account against a running test service, then checks
 * which Studio leads and which guests and invite links are left. A story is a line of steps; play
 * runs them in order on the named Studio and lets every Studio that is present ask the service
 * again after each. Story time is a mocked performance.now that only the "s" steps move, while
 * real timers go on as usual. All state of a story lives in the closures of createAccount, so each
 * test makes its own account on its own service.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { asFields, asList, type Fields } from '../http/fields';
import { startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
beforeEach(async () => {
  service = await startTestService();
});
afterEach(async () => {
  // Gives back the real performance.now. Otherwise the next story would take its starting time
  // from the mocked clock.
  vi.restoreAllMocks();
  await service.end();
});

const NAMES = ['office', 'hall', 'van'];
const DESTINATION = {
  platformType: 'custom',
  serverURL: 'rtmp://127.0.0.1/app/',
  streamKey: 'secret',
  key: 'Backup',
  platform: 'Custom RTMP',
  destinationName: 'Backup',
};

/** Three computers of one account, which act as a story says. */
const createAccount = async () => {
  const { email, password, accessToken } = (await service.steer('accounts')).body;
  // Signs the same account in once more, so that the hall and the van each have a token of their
  // own. The office uses the token that came with the account.
  const signIn = async () => {
    const login = { email, token: await service.encrypt(String(password)) };
    return String((await service.user('POST', 'auth/login', login)).body.accessToken);
  };
  // Read before the spy is set, as the zero point of story time. The spy passes calls through to
  // the real clock until pass gives it a first value; from then on time stands still between
  // steps.
  const startedAt = performance.now();
  const clock = vi.spyOn(performance, 'now');
  let seconds = 0;

  // One computer, as variables that its steps change: the production it works in, its latest
  // invite link, its latest show and its connection. The keys of does are the words a story may
  // use after the name.
  const openStudio = async (token: string) => {
    const ask = async (method: string, path: string, body?: object) =>
      (await service.user(method, path, body, token)).body;
    let production = '';
    let link: Fields = {};
    let show: Fields = {};
    let [system, isRecording] = ['studio', false];
    let socket: ReturnType<TestService['connect']> | undefined;
    // This question also reports: the query tells the service which system the Studio shows and
    // whether it records. The answer brings both the contributions and isLeading.
    const list = () => ask('GET', `${production}/contributions?system=${system}&recording=${isRecording}`);
    const invite = async (given: object) => {
      link = asFields((await ask('POST', `${production}/invites`, given)).invite);
    };
    const configure = (room: object) => ask('PATCH', `${production}/webinar`, room);
    const does: Record<string, () => Promise<unknown>> = {
      // Waits until the room has acknowledged the join, so that the next step finds this Studio
      // present. A Studio that comes back runs the same step with a new connection and still has
      // its old link.
      here: async () => {
        const { id } = asFields((await ask('POST', 'productions', { title: 'Harbour' })).production);
        production = `productions/${id}`;
        socket = service.connect(`${service.addresses.user}/rooms`, { auth: { token } });
        await socket.emitWithAck('join', { productionId: id });
      },
      away: async () => {
        socket?.disconnect();
        // Without a socket, isHere is false and leading no longer asks this Studio, so the service
        // hears nothing from it while the story goes on.
        socket = undefined;
        // The service notices it a moment later.
        await new Promise((noticed) => setTimeout(noticed, 50));
      },
      invites: () => invite({ maxUses: 9 }),
      // Approves whatever this Studio's own list shows as pending, whoever sent the invite. In one
      // story the hall admits a guest of the office.
      admits: async () => {
        for (const { id, admissionStatus } of asList((await list()).contributions))
          if (admissionStatus === 'pending')
            await ask('PATCH', `${production}/contributions/${id}/admission`, { status: 'approved' });
      },
      /** Nothing is sent yet. */
      'prepares a show': async () => {
        const body = { selectedDestinations: [DESTINATION] };
        show = (await service.mediaApi('POST', 'webrtc/owner-ingest', body, token)).body;
      },
      live: async () => {
        // Asks for a show first, because the address and the token for the stream come with that
        // answer. The streamId stays in show for the steps that cut off or end the stream.
        await does['prepares a show']?.();
        const { whipUrl, authorization } = asFields(show.ingest);
        await fetch(String(whipUrl), {
          method: 'POST',
          headers: {
            'x-app-version': '3.0.0',
            authorization: `Bearer ${asFields(authorization).token}`,
            'content-type': 'application/sdp',
          },
          body: 'v=0\r\n',
        });
      },
      'is cut off': async () => {
        // Loses the connection first and the media after it, as when a whole computer drops out.
        await does.away?.();
        service.report({ kind: 'media-lost', broadcastId: String(show.streamId) });
      },
      ends: async () => {
        // A Studio that never asked for a show has no streamId and ends only its production, as
        // the van does in the webinar story. The new production afterwards is what a Studio opens
        // once its show is over.
        if (show.streamId) await service.mediaApi('POST', 'rtmp/end-stream', { streamId: show.streamId }, token);
        await ask('POST', `${production}/end`);
        await ask('POST', 'productions', { title: 'Harbour' });
      },
      'changes the password': async () => {
        const [oldPassword, newPassword] = [
          await service.encrypt(String(password)),
          await service.encrypt('Another-horse7'),
        ];
        await ask('POST', 'auth/change-password', { oldPassword, newPassword });
      },
      records: async () => {
        isRecording = true;
      },
      'looks in': async () => {
        // Sends nothing itself. The service learns of it from the query of the next list call.
        system = 'varbinar';
      },
      'goes back': async () => {
        await configure({ state: 'closed' });
        system = 'studio';
      },
      'opens the scheduled webinar': async () => {
        // Planned for one hour from now. The production and the link of the plan replace the
        // Studio's own, so its later steps act on the webinar.
        const plan = { title: 'Sailing', scheduledFor: new Date(Date.now() + 3_600_000).toISOString() };
        const planned = await ask('POST', 'productions/webinars', plan);
        production = `productions/${asFields(planned.production).id}`;
        link = asFields(planned.link);
        system = 'varbinar';
        await configure({ state: 'open', waitingRoom: false });
      },
      // There is no waiting room, which is why the webinar stories have guests that join and no
      // step that admits them.
      opens: async () => {
        system = 'varbinar';
        await configure({ state: 'open', waitingRoom: false });
        await invite({ webinarRole: 'attendee', maxUses: 99 });
      },
    };
    return {
      does,
      isHere: () => socket !== undefined,
      // Any call that needs a sign-in would do; a status of 200 means that the token is still
      // accepted.
      isSignedIn: async () => (await service.user('POST', 'subscription/refresh-data', {}, token)).status === 200,
      link: () => link,
      /** Of the production in which it works after a restart, with the title of its next stream. */
      title: async () => asFields((await ask('POST', 'productions', { title: 'Harbour' })).production).title,
      leads: async () => asFields((await list()).production).isLeading === true,
    };
  };

  // The order in which they are added is the order of the names in every result, so the expected
  // texts can be compared exactly.
  const studios = new Map([['office', await openStudio(String(accessToken))]]);
  for (const name of NAMES.slice(1)) studios.set(name, await openStudio(await signIn()));
  const guests: { of: string; id: unknown; beat: () => Promise<Fields> }[] = [];

  // The guest uses the link that the named Studio has at this moment, so an invite must come
  // earlier in the story. It joins with a token from another accounts call, not with one of the
  // three Studios' tokens.
  const joins = async (of: string) => {
    const token = String((await service.steer('accounts')).body.accessToken);
    const asked = { inviteCode: studios.get(of)?.link().code, sourceType: 'camera', label: of };
    const { contribution } = (await service.user('POST', 'productions/contributions/join', asked, token)).body;
    const { id } = asFields(contribution);
    const beat = async () =>
      (await service.user('POST', `productions/contributions/${id}/heartbeat`, { status: 'vero' }, token)).body;
    guests.push({ of, id, beat });
  };
  /** The names of the Studios that are told that they lead. */
  const leading = async (): Promise<string> => {
    const here = [...studios].filter(([, studio]) => studio.isHere());
    // The first answers may be from before somebody else was heard.
    for (const [, studio] of here) await studio.leads();
    // Two leaders would read "office and hall" and none gives an empty text, so a test fails when
    // the lead is doubled as well as when it is lost.
    const told = await Promise.all(here.map(async ([name, studio]) => ((await studio.leads()) ? [name] : [])));
    return told.flat().join(' and ');
  };
  // Moves the clock in steps of at most 9 seconds: "20 s" from zero stops at 9, 18 and 20. At each
  // stop the guests send a heartbeat and the present Studios ask for their list, so that only
  // those who are away fall silent for longer.
  const pass = async (until: number) => {
    while (seconds < until) {
      seconds = Math.min(until, seconds + 9);
      clock.mockReturnValue(startedAt + seconds * 1000);
      for (const { beat } of guests) await beat();
      await leading();
    }
  };

  return {
    leading,
    /** For example "office here, hall here, office live, 20 s". */
    play: async (story: string) => {
      for (const step of story.split(', ')) {
        // "hall is cut off" gives the name "hall" and the action "is cut off", while "20 s" gives
        // "20" and "s". A name or action that is not known is skipped without an error, so check
        // the words of a new story against the keys of does.
        const [name = '', ...words] = step.split(' ');
        const action = words.join(' ');
        if (action === 's') await pass(seconds + Number(name));
        else if (action === 'joins') await joins(name);
        else await studios.get(name)?.does[action]?.();
        await leading();
      }
    },
    titles: async () => ({ office: await studios.get('office')?.title(), hall: await studios.get('hall')?.title() }),
    signedIn: async () => {
      const asked = [...studios].map(async ([name, studio]) => ((await studio.isSignedIn()) ? [name] : []));
      return (await Promise.all(asked)).flat();
    },
    /** Whose guests are still there, and whose links still work. */
    left: async () => {
      // A guest is still there if the answer to its heartbeat holds a contribution.
      const inside = await Promise.all(guests.map(async ({ of, beat }) => ((await beat()).contribution ? [of] : [])));
      const token = String((await service.steer('accounts')).body.accessToken);
      const links = [...studios].map(async ([name, studio]) => {
        // Only the latest link of each Studio is tried, since every invite replaces the one
        // before.
        const { code } = studio.link();
        if (!code) return [];
        const { status } = await service.user('POST', 'productions/invites/resolve', { inviteCode: code }, token);
        return status === 200 ? [name] : [];
      });
      return `guests: ${inside.flat().join(' ')}; links: ${(await Promise.all(links)).flat().join(' ')}`;
    },
  };
};

const interview = 'office here, hall here, hall invites, hall joins, hall admits';
const webinar = 'office here, hall here, hall opens, hall joins';

// The pauses lie on both sides of a limit. With the hall away for 12 seconds nobody leads, because
// its guest is still waited for; after 70 seconds the office takes over.
test.each([
  ['office here, hall here', 'office'],
  ['office here, hall here, office away, 12 s, office here', 'hall'],
  ['office here, hall here, hall live', 'hall'],
  ['office here, hall here, hall invites, hall joins', 'hall'],
  ['office here, hall here, office invites, office joins, hall admits', 'hall'],
  ['office here, hall here, office invites, office joins, office admits, hall live', 'hall'],
  ['office here, hall here, office invites, office joins, office admits, office records, hall live', 'office'],
  [interview, 'hall'],
  [`${interview}, hall away, 12 s`, ''],
  [`${interview}, hall away, 12 s, hall here`, 'hall'],
  [`${interview}, hall away, 70 s`, 'office'],
  [`${interview}, hall away, 120 s, hall here`, 'hall'],
  [`${interview}, office live`, 'office'],
  [`${interview}, office live, office ends`, 'office'],
  [`${interview}, hall records, office live`, 'hall'],
  [`${interview}, hall records, office live, office ends`, 'hall'],
  // The reserve computer carries the broadcast on.
  [`${interview}, hall live, hall records, hall is cut off, 20 s, office live`, 'office'],
  [`${interview}, hall live, hall records, hall is cut off, 20 s, office live, hall here`, 'office'],
  [`${interview}, hall live, hall records, hall is cut off, 20 s, hall here`, 'hall'],
  [webinar, 'hall'],
  [`${webinar}, office live`, 'hall'],
  [`${webinar}, office looks in`, 'hall'],
  [`${webinar}, hall away, 12 s`, ''],
  [`${webinar}, van here, hall away, van looks in, 12 s`, 'van'],
  [`${webinar}, van here, hall away, van looks in, 12 s, hall here`, 'hall'],
  [`${webinar}, van here, hall away, van looks in, 70 s, hall here`, 'van'],
])('%s: the one that leads is "%s"', async (story, leader) => {
  const account = await createAccount();
  await account.play(story);
  expect(await account.leading()).toBe(leader);
});

test('only the Studio that has opened a scheduled webinar works in it', async () => {
  const account = await createAccount();
  await account.play('office here, hall here, hall opens the scheduled webinar, hall joins');
  // Both ask for a production titled "Harbour". The hall gets "Sailing" back, which shows that it
  // is still in the planned webinar.
  expect(await account.titles()).toEqual({ office: 'Harbour', hall: 'Sailing' });
  await account.play('office invites, office joins, office admits, office live, office ends');
  expect(await account.left()).toBe('guests: hall; links: hall');
});

test('after a new password elsewhere, a Studio finishes its interview, and can begin nothing else', async () => {
  const account = await createAccount();
  await account.play(`${interview}, van here, van prepares a show, office changes the password`);
  // The van had only prepared a show and loses its sign-in. The hall keeps its own because a guest
  // is in its interview, and the office because it made the change.
  expect(await account.signedIn()).toEqual(['office', 'hall']);
  await account.play('hall invites');
  // The guest from before stays, but the hall's request for a new link has left it without one
  // that works.
  expect(await account.left()).toBe('guests: hall; links: ');
});

// An expected text such as "guests: ; links: hall" means that no guest is left and that only the
// hall's latest link can still be used.
test.each([
  // The office ends its show, and what the hall has stays.
  ['office here, hall here, hall invites, office invites, office live, office ends', 'guests: ; links: hall'],
  [`${interview}, hall records, office live, office ends`, 'guests: hall; links: hall'],
  [`${webinar}, office invites, office joins, office admits, office live, office ends`, 'guests: hall; links: hall'],
  ['office here, hall here, hall opens, office live, office ends', 'guests: ; links: hall'],
  // The reserve computer has gone on with the webinar, and ends it.
  [`${webinar}, van here, hall away, van looks in, 12 s, van ends`, 'guests: ; links: '],
  // The first computer is back while the reserve computer is on air, and ends what is left of its show.
  [
    `${interview}, hall live, hall records, hall is cut off, 20 s, office live, hall here, hall ends`,
    'guests: hall; links: ',
  ],
  // Whoever is on air has everybody who is there.
  [`${interview}, office live, office ends`, 'guests: ; links: hall'],
  [
    'office here, hall here, office invites, office joins, hall live, office admits, hall ends',
    'guests: ; links: office',
  ],
  // One that only looks in closes nothing.
  [`${webinar}, office looks in, office goes back`, 'guests: hall; links: hall'],
  [`${webinar}, hall goes back`, 'guests: ; links: hall'],
  // The line of the hall is away for a moment.
  [`${interview}, hall records, hall away, 20 s, office ends`, 'guests: hall; links: hall'],
])('%s: what stays is "%s"', async (story, left) => {
  const account = await createAccount();
  await account.play(story);
  expect(await account.left()).toBe(left);
});
