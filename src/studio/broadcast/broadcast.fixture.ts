/*
 * Builds a broadcast control on an in-memory service, so that a test can play both the operator
 * and the server. The host, the publisher and the socket given to the control record what happens
 * in the shared `world`, and calls stay in `waiting` until the test answers them, except those
 * named in `prompt`. A test changes `world` to decide what the service reports next, then moves
 * the fake clock with `pass`. `answer` settles the newest waiting call of a name, `hear` speaks to
 * the open sockets, and `goOnAir` runs a start through to the report that it is on air.
 */
import { vi } from 'vitest';
import type { DestinationSyncResult, OwnerIngestRequest } from '../../../bridge/broadcast/stream';
import { createStore } from '../../store';
import type { DestinationRecord } from '../destinations';
import { createNotices, type StudioState } from '../runtime';
import { createDefaultStudioState } from '../studioState';
import { isSilence, SilentServer } from '../webrtc';
import { createBroadcastControl } from './broadcastControl';
import { createGoVeroStore } from './goVeroMachine';
import type { PublisherRequest } from './publisher/ownerPublisher';
import type { VeroStreamSocketHandlers } from './socket/veroStreamSocket';
import type { StreamHost } from './studioAccess';

/**
 * Distinctive enough to search for: tests put it into error messages and expect `***` in its place
 * wherever the operator can read it.
 */
export const STREAM_KEY = 'hall-key-7f3a9';
const destination = (id: string): DestinationRecord => ({
  id,
  name: id,
  type: 'rtmp',
  platform: 'rtmp',
  rtmpUrl: 'rtmp://a.example/live',
  streamKey: STREAM_KEY,
  enabled: true,
  status: 'Ready',
});

type CallName = 'change' | 'ingest' | 'offer' | 'delete' | 'end';
/**
 * What the server says when it does not do as asked. An answer without a refusal means success,
 * and status 0 stands for no answer at all.
 */
type Refusal = { message: string; code?: string; title?: string; status?: number; isPlainText?: true };
type Call = { name: CallName; answer: (refusal?: Refusal) => void };

/** A broadcast whose server answers only when the test tells it to. Needs fake timers. */
export const createTestBroadcast = (state: Partial<StudioState> = {}) => {
  // The given state is spread last, so a test can replace the two destinations, even with an empty
  // list.
  const store = createStore<StudioState>({
    ...createDefaultStudioState(null),
    destinations: [destination('hall'), destination('web')],
    ...state,
  });
  const machine = createGoVeroStore();
  const world = {
    waiting: [] as Call[],
    /** Calls that succeed without the test's help. */
    prompt: new Set<CallName>(['change']),
    /** The service's answer to a change of destinations. */
    changed: undefined as unknown,
    opened: [] as string[],
    /** The last one that was accepted. */
    requested: undefined as OwnerIngestRequest | undefined,
    /** Broadcasts whose end was requested. */
    ended: [] as string[],
    /** Those of them that have failed, as the service was told. */
    failed: [] as string[],
    publishers: new Set<PublisherRequest>(),
    sockets: new Set<VeroStreamSocketHandlers>(),
    activeVero: { streamId: '', destinations: [] as object[] },
    isReachable: true,
    /** What somebody answers in the place of a service that cannot be reached. */
    words: '',
    /** The changes of destinations that the service has received. */
    told: [] as { sent: string; added: string; removed: string }[],
    /** The format that the last of them named. */
    toldLandscape: undefined as boolean | undefined,
    isSending: true,
    refusesChanges: false,
    askedForDestination: 0,
    checkAccounts: () => {},
    endedShows: 0,
    isAnswered: true,
    log: [] as string[],
  };

  const ask = (name: CallName) =>
    new Promise<Refusal | undefined>((answer) => {
      // `prompt` is read when the call is made. Adding a name later does not release calls that
      // already wait.
      if (world.prompt.has(name)) answer(undefined);
      else world.waiting.push({ name, answer });
    });

  const unreached = () => ({
    ok: false as const,
    status: 0,
    message: world.words || 'No answer.',
    ...(world.words && { isPlainText: true as const }),
  });

  const host = {
    stop: async () => ({ ok: true, message: '' }),
    getActiveVero: async () =>
      world.isReachable ? { ok: true, isVero: true, ...world.activeVero } : { ...unreached(), isVero: false },
    updateDestinations: async ({
      isLandscape,
      destinations = [],
      addedDestinations = [],
      removedDestinationIds = [],
    }) => {
      world.toldLandscape = isLandscape;
      const listed = (records: readonly DestinationRecord[]) => records.map(({ id }) => id).join();
      const removed = removedDestinationIds.join();
      world.told.push({ sent: listed(destinations), added: listed(addedDestinations), removed });
      // Settled before the wait below, so the answer follows `refusesChanges` and `changed` as
      // they were when the request arrived, even if the test alters them meanwhile.
      const taken = { ok: !world.refusesChanges, raw: world.changed } as DestinationSyncResult;
      const refusal = await ask('change');
      return refusal ? { ok: false, ...refusal } : taken;
    },
    createWebrtcOwnerIngest: async (request) => {
      if (!world.isReachable) return unreached();
      const refusal = await ask('ingest');
      if (refusal) return { ok: false, ...refusal };
      // Reached only by an accepted request, so `requested` keeps the last accepted one, and the
      // ids count sessions: `stream-1` for the first, `stream-2` for the next.
      world.requested = request;
      world.opened.push(`stream-${world.opened.length + 1}`);
      return { ok: true, streamId: world.opened.at(-1), ingest: {} };
    },
    endOwnedStream: async ({ streamId = '', hasFailed }) => {
      // Noted before the answer, so a test sees the request while the service still keeps silent.
      world.ended.push(streamId);
      if (hasFailed) world.failed.push(streamId);
      const refusal = await ask('end');
      return { ok: !refusal, ...refusal };
    },
  } as StreamHost;

  const control = createBroadcastControl({
    access: {
      store,
      machine,
      host,
      notices: createNotices(store),
      session: () => ({ token: 'token', user: null }),
      addLog: (line) => world.log.push(line),
    },
    capabilities: { runtime: 'desktop', whip: true },
    startPublisher: (request) => {
      world.publishers.add(request);
      let framesOut = 0;
      // One sample every two seconds. While `isSending` is false, `framesOut` stands still and
      // `isFlowing` is false, which is how a test makes the picture stop.
      const meter = setInterval(() => {
        if (world.isSending) framesOut += 60;
        request.onSample({
          metrics: store.getState().streamMetrics,
          entries: [],
          framesOut,
          isAnswered: world.isAnswered,
          isFlowing: world.isSending,
        });
      }, 2000);
      return {
        started: ask('offer').then((refusal) => {
          // The status picks the class of the error, so the control can tell a server that is away
          // from one that rejects the offer.
          if (refusal) throw new (isSilence(refusal.status) ? SilentServer : Error)(refusal.message);
        }),
        stop: async () => {
          clearInterval(meter);
          // The publisher leaves the set before `delete` is answered, so the set holds those that
          // have not been told to stop.
          world.publishers.delete(request);
          await ask('delete');
        },
      };
    },
    connectSocket: (_address, handlers) => {
      world.sockets.add(handlers);
      return () => world.sockets.delete(handlers);
    },
    askForDestination: () => {
      world.askedForDestination += 1;
    },
    // Looks the function up at call time, so a test may replace `world.checkAccounts` after the
    // control exists.
    checkAccounts: () => world.checkAccounts(),
    hearAudience: () => {},
    onFreshStart: () => {},
    onShowEnded: () => {
      world.endedShows += 1;
    },
  });

  const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms);
  const hear = async (report: (socket: VeroStreamSocketHandlers) => void) => {
    // Goes through a copy, because a report can close a socket or open another one while the loop
    // runs.
    for (const socket of [...world.sockets]) report(socket);
    await pass();
  };
  // Lets pending work run first, so the control can reach the call, and again afterwards, so it
  // can react. With two waiting calls of one name, the newer gets the answer and the older keeps
  // waiting.
  const answer = async (name: CallName, refusal?: Refusal) => {
    await pass();
    const index = world.waiting.findLastIndex((call) => call.name === name);
    if (index < 0) throw new Error(`Nobody waits for the answer to ${name}.`);
    world.waiting.splice(index, 1)[0]?.answer(refusal);
    await pass();
  };
  /** Completes a start: after this, the broadcast is on air. */
  const confirm = async () => {
    await answer('ingest');
    await answer('offer');
    await hear((socket) => socket.onStreamVero());
  };

  return {
    ...control.actions,
    store,
    machine,
    world,
    pass,
    hear,
    answer,
    confirm,
    dispose: control.dispose,
    takeOver: control.takeOver,
    endAfterSleep: control.endAfterSleep,
    state: store.getState,
    goOnAir: async () => {
      control.actions.toggleVero();
      await confirm();
    },
  };
};
export type TestBroadcast = ReturnType<typeof createTestBroadcast>;
