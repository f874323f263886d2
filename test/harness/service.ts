import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { GivenAudience } from '../../service/control/audience';
import type { SeenRequest } from '../../service/control/control';
import type { Fault } from '../../service/control/faults';
import type { GivenGuest, GuestState, RoomActs } from '../../service/control/guests';
import type { Switches } from '../../service/guests/guestMedia';
import type { OtherDevice } from '../../service/mediaApi/broadcasts';
import { type Difference, readDifferences } from '../../service/plain/differences';
import type { RoomTarget } from '../../service/realtime/rooms';
import { cleanEnvironment } from './cleanEnvironment';
import { eventually } from './studio';

const PROGRAM = join(import.meta.dirname, '..', '..', 'build', 'service', 'main.js');

export type ReadyAccount = {
  userId: string;
  email: string;
  password: string;
  accessToken: string;
  refreshToken: string;
};

/** The next calls to this path, or to anything below it. */
type Calls = Pick<Fault, 'method' | 'path' | 'times'>;

/** The differences of the plain service, which `test/README.md` describes. */
export type Plain = 'all' | readonly Difference[];

export type ServiceOptions = {
  plain?: Plain;
  /** For a service that is started again with the same accounts. The caller deletes it. */
  dataFolder?: string;
  env?: Record<string, string>;
};

/** Starts the built service with accounts, ports and a control interface of its own. */
export const startService = async ({ dataFolder, plain, env = {} }: ServiceOptions = {}) => {
  const atFirst = readDifferences(plain ? String(plain) : process.env.VARNELO_PLAIN_SERVICE);
  let differences = atFirst;
  const folder = dataFolder ?? mkdtempSync(join(tmpdir(), 'varnelo-service-'));
  const child = spawn('setpriv', ['--pdeathsig', 'KILL', process.execPath, '--enable-source-maps', PROGRAM], {
    env: {
      ...cleanEnvironment,
      VARNELO_LOCAL_USER_PORT: '0',
      VARNELO_LOCAL_MEDIA_PORT: '0',
      VARNELO_LOCAL_RTMP_PORT: '0',
      VARNELO_LOCAL_CONTROL_PORT: '0',
      VARNELO_SERVICE_DATA: folder,
      VARNELO_PLAIN_SERVICE: String(atFirst),
      ...env,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  let output = '';
  for (const stream of [child.stdout, child.stderr])
    stream.on('data', (part) => {
      output += part;
    });
  const ready = /ready: user (\S+), media (\S+), control (\S+)/;
  const isDecided = () => ready.test(output) || child.exitCode !== null;
  await eventually(isDecided).catch(() => {});
  const [, user, media, control] = output.match(ready) ?? [];
  if (!user || !media || !control) {
    child.kill('SIGKILL');
    throw new Error(`The service did not start:\n${output}`);
  }

  const steer = async <Answer>(method: string, operation: string, body?: object): Promise<Answer> => {
    const response = await fetch(`${control}/${operation}`, {
      method,
      ...(body && { body: JSON.stringify(body), headers: { 'content-type': 'application/json' } }),
    });
    const answer = await response.json();
    if (!response.ok) throw new Error(`${operation}: ${(answer as { message: string }).message}`);
    return answer as Answer;
  };
  const send = (operation: string, body: object = {}) => steer<unknown>('POST', operation, body);
  const bePlain = (plain: Plain = atFirst) => {
    differences = readDifferences(String(plain));
    return send('plain', { differences: String(differences) });
  };

  return {
    user,
    media,
    /** Runs one of the service's commands, such as `answer` or `announce`. */
    command: (...given: string[]): string =>
      execFileSync(process.execPath, [PROGRAM, ...given], {
        encoding: 'utf8',
        env: { ...cleanEnvironment, VARNELO_LOCAL_USER_PORT: new URL(user).port, VARNELO_SERVICE_DATA: folder },
      }),
    /** The environment of a Studio that uses this service. */
    studioEnvironment: {
      VARNELO_LOCAL_USER_PORT: new URL(user).port,
      VARNELO_LOCAL_MEDIA_PORT: new URL(media).port,
      VARNELO_LOCAL_RELAY_URL: `${user}/`,
    },
    output: () => output,
    /** For the commands of the service. */
    dataFolder: folder,

    createAccount: (given: { email?: string; rtmpAddress?: string; [field: string]: unknown } = {}) =>
      steer<ReadyAccount>('POST', 'accounts', given),
    connectAccounts: (email: string, rtmpAddress: string) => send('connected-accounts', { email, rtmpAddress }),
    /** A token as Google or Facebook would give it for this person. */
    providerToken: async (person: { provider: string; email: string; fullName: string }) =>
      (await steer<{ token: string }>('POST', 'provider-token', person)).token,
    /** The oldest unread code that was sent to this address. */
    nextCode: async (to: string) => (await steer<{ code: string }>('POST', 'next-code', { to })).code,

    refuse: (calls: Calls, answer: { status: number; message?: string; code?: string; title?: string }) =>
      send('faults', { ...calls, ...answer, kind: 'refuse' }),
    delay: (calls: Calls, delayMs: number) => send('faults', { ...calls, delayMs, kind: 'delay' }),
    hang: (calls: Calls) => send('faults', { ...calls, kind: 'hang' }),
    /** The call is carried out, and its answer is lost. */
    loseAnswer: (calls: Calls) => send('faults', { ...calls, kind: 'lose' }),
    clearFaults: () => steer<unknown>('DELETE', 'faults'),

    requests: async (path = '') =>
      (await steer<{ requests: SeenRequest[] }>('GET', `requests?path=${encodeURIComponent(path)}`)).requests,
    /** Sets the servers for installed releases, by platform and version. */
    setAppEnvironment: (content: Record<string, Record<string, string>>) => send('app-environment', content),
    bePlain,
    /** For a scenario that goes on to expect what only some services do, such as to recognise whoever comes back. */
    stopDiffering: (...names: Difference[]) => bePlain(differences.filter((one) => !names.includes(one))),
    clearRequests: () => steer<unknown>('DELETE', 'requests'),

    emitToStream: (streamId: string, event: string, payload?: unknown) => send('events', { streamId, event, payload }),
    emitToAccount: (email: string, event: string, payload?: unknown) => send('events', { email, event, payload }),
    /** Lets an account into the room of a production or a contribution. */
    openRoom: (email: string, target: RoomTarget) => send('rooms', { email, ...target }),
    emitToRoom: (target: RoomTarget, kind: string) =>
      send('events', { ...target, event: 'changed', payload: { kind } }),
    /** Drops the sockets like a broken network; with `sentAway`, the service ends them. */
    dropSockets: (of: 'live' | 'rooms', given: { sentAway?: boolean } = {}) => send('drop-sockets', { of, ...given }),

    /** A guest who joins by an invite link, with a moving picture and a tone. */
    joinGuest: async (link: string, given: GivenGuest = {}) => {
      const { id } = await steer<{ id: string }>('POST', 'guests', { ...given, link });
      const own = `guests/${id}`;
      return {
        /** The id of the contribution. */
        id,
        state: () => steer<GuestState>('GET', own),
        change: (switches: Partial<Switches>) => steer<unknown>('POST', own, switches),
        /** Acts in the room of a webinar. */
        act: (done: RoomActs) => steer<unknown>('POST', own, done),
        writeBackstage: (message: string) => steer<unknown>('POST', own, { message }),
        /** Disappears without telling anybody, like a broken network. */
        vanish: () => steer<unknown>('POST', own, { isPresent: false }),
        comeBack: () => steer<unknown>('POST', own, { isPresent: true }),
        leave: () => steer<unknown>('DELETE', own),
        /** The last minute that the guest has received, as a Matroska file. */
        recording: async () => Buffer.from(await (await fetch(`${control}/${own}/recording`)).arrayBuffer()),
      };
    },

    /** The phone of an account: it goes live, and asks the account's Studio to join. */
    startPhoneLive: async (email: string) => {
      await send('phone-live', { email });
      return {
        setMuted: (isMuted: boolean) => send('phone-live', { isMuted }),
        end: () => send('phone-live', { isLive: false }),
        /** The lines that its terminal would show. */
        said: async () => (await steer<{ said: string[] }>('GET', 'phone-live')).said,
        recording: async () => Buffer.from(await (await fetch(`${control}/phone-live/recording`)).arrayBuffer()),
      };
    },

    /** While the media server is down, connections end and no new one opens. The rest of the service keeps running. */
    setMediaDown: (isDown: boolean) => send('media-outage', { isDown }),
    /** Plays until another audience is requested. An empty one is silent. */
    playAudience: (streamId: string, audience: GivenAudience) => send('audience', { ...audience, streamId }),
    /** The number of comments that this audience has written. The text of each begins with its number. */
    audienceComments: async () => (await steer<{ written: number }>('GET', 'audience')).written,

    /** Sets the answer for an account that is live from another sign-in. */
    otherDevice: (given: Partial<OtherDevice>) => send('other-device', given),
    /** Media arrives, but the service never reports the broadcast live. */
    withholdLive: (isWithheld: boolean) => send('withhold-live', { isWithheld }),
    forward: (streamId: string, given: { picture?: boolean; sound?: boolean }) =>
      send('forwarding', { streamId, ...given }),

    /** Ends without telling anybody. */
    crash: async () => {
      child.kill('SIGKILL');
      await once(child, 'exit');
    },
    end: async () => {
      if (child.exitCode === null && child.signalCode === null) {
        const ended = once(child, 'exit');
        child.kill('SIGTERM');
        await ended;
      }
      if (!dataFolder) rmSync(folder, { recursive: true, force: true });
    },
  };
};
export type RunningService = Awaited<ReturnType<typeof startService>>;
