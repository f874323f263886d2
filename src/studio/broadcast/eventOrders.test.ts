/*
 * Checks with random orders of events that a broadcast never shows a state that is untrue. The
 * first test feeds actions straight into the reducer of the machine. The second drives a whole
 * test broadcast with presses, service answers, socket messages, connection changes and passing
 * time, and checks the same invariants after each step. Both also assert that the interesting
 * states were reached, since random runs that never got on air would prove nothing.
 */
import fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { patch } from '../../store';
import { isBroadcasting } from '../runtime';
import { createTestBroadcast, type TestBroadcast } from './broadcast.fixture';
import { type GoVeroAction, type GoVeroState, isAtRest, reduceGoVeroState } from './goVeroMachine';
import { OWNER_REPLACED } from './socket/mediaSocketHandlers';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * Together with `SESSION_CREATED` from the road below, these make up the four flags of the gate.
 */
const CONFIRMATIONS = ['FIRST_FRAME', 'FFMPEG_ACTIVE', 'SERVER_VERO'] as const;
const ROAD = ['START_REQUESTED', 'VALIDATED', 'SESSION_CREATED', 'PIPELINE_STARTED'] as const;
const AT_FIRST: GoVeroState = {
  state: 'idle',
  generation: 0,
  gate: { sessionCreated: false, firstFrame: false, ffmpegActive: false, serverVero: false },
};

test('the machine is on air only after four confirmations of one attempt, and ignores those of older ones', () => {
  // Nine of ten weights go to actions that move a start forward, because frequent failures and
  // stops would keep the machine from getting on air. A late action carries the previous
  // generation: with the machine at 3, it is sent as 2.
  const step = fc.record({
    type: fc.oneof(
      { weight: 9, arbitrary: fc.constantFrom(...ROAD, ...CONFIRMATIONS) },
      { weight: 1, arbitrary: fc.constantFrom('FAILED', 'VALIDATION_FAILED', 'STOP_REQUESTED', 'STOPPED') },
    ),
    isLate: fc.integer({ min: 0, max: 4 }).map((lot) => lot === 0),
  });
  let timesOnAir = 0;
  fc.assert(
    fc.property(fc.array(step, { minLength: 60, maxLength: 120 }), (steps) => {
      let machine = AT_FIRST;
      // Holds the action types heard in the current generation. Being a set, it takes neither
      // order nor repetition into account.
      let heard = new Set<string>();
      for (const { type, isLate } of steps) {
        const before = machine;
        machine = reduceGoVeroState(before, { type, generation: before.generation - Number(isLate) } as GoVeroAction);
        // `toBe` demands the very same object, so an ignored action may not even produce an equal
        // copy.
        if (isLate) expect(machine).toBe(before);
        else if (machine.generation === before.generation) heard.add(type);
        else {
          // Only a start from a state of rest may raise the generation. That start already belongs
          // to the new attempt, so the set begins again with it instead of empty.
          expect([type, isAtRest(before.state)]).toEqual(['START_REQUESTED', true]);
          heard = new Set([type]);
        }
        const isConfirmed = [...ROAD, ...CONFIRMATIONS].every((needed) => heard.has(needed));
        if (machine.state === 'vero') timesOnAir += 1;
        // The comparison is limited to these states because a machine that is stopping or has
        // failed may have heard all seven actions without being on air.
        if (machine.state === 'vero' || machine.state.startsWith('awaiting'))
          expect(machine.state === 'vero').toBe(isConfirmed);
      }
    }),
  );
  expect(timesOnAir).toBeGreaterThan(0);
});

type Step = (studio: TestBroadcast) => unknown;
/**
 * The name is what fast-check prints in a counterexample. It is written onto the function itself,
 * so each name needs a function of its own.
 */
const named = (name: string, step: Step): Step => Object.assign(step, { [fc.toStringMethod]: () => name });
const passes = (ms: number) => named(`${ms} ms`, ({ pass }) => pass(ms));
const connection = (state: RTCPeerConnectionState) =>
  named(`connection ${state}`, ({ world }) => [...world.publishers].map((one) => one.onConnectionState(state)));

/**
 * Answers a waiting call counted from the newest, so that answers can arrive out of order. With
 * three calls waiting, index 0 takes the newest, 2 the oldest, and 3 wraps round to the newest.
 * With none waiting, the step does nothing.
 */
const answers = (refusal?: { message: string; code?: string }) =>
  fc
    .nat(3)
    .map((index) =>
      named(`answer ${index} ${JSON.stringify(refusal)}`, ({ world: { waiting } }) =>
        waiting.splice(-1 - (index % waiting.length), 1)[0]?.answer(refusal),
      ),
    );
const finishes = (reason: string) =>
  named(reason, ({ hear, world, state }) => {
    // The id is noted before the handlers hear of the end, because they may clear it from the
    // state.
    world.ended.push(state().veroStreamId);
    return hear((socket) => socket.onStreamFinished({ reason }));
  });
const confirms = named('stream-live', ({ hear }) => hear((socket) => socket.onStreamVero()));
/**
 * The promise is not awaited, here and in the steps below: it may depend on an answer that only a
 * later step gives, and the run would hang.
 */
const presses = named('toggle', ({ toggleVero }) => void toggleVero());
const others = fc.constantFrom(
  named('end', ({ endVero }) => void endVero()),
  named('stop sending', ({ stopSending }) => stopSending()),
  named('restart', ({ restartBroadcast }) => void restartBroadcast()),
  named('keep', ({ keepVero }) => keepVero()),
  named('close notice', ({ store }) => patch(store, { noticeModal: null })),
  finishes('publisher_lost'),
  named('failed', ({ hear }) => hear((socket) => socket.onStreamFailed('Broken.'))),
  finishes(OWNER_REPLACED),
  named('lost', ({ hear }) => hear((socket) => socket.onStreamIssue({ type: 'destination_failed', id: 'hall' }))),
  connection('failed'),
  connection('disconnected'),
  named('outage', ({ world }) => Object.assign(world, { isReachable: false })),
  named('end of the outage', ({ world }) => Object.assign(world, { isReachable: true })),
);
/**
 * Plain answers have 8 of the 22 weights, so that many starts get through. The longest pause, 31
 * seconds, outlasts in one step the ten seconds that an end request waits for the service.
 */
const anyStep = fc.oneof(
  { weight: 8, arbitrary: answers() },
  { weight: 1, arbitrary: answers({ message: 'No.' }) },
  { weight: 1, arbitrary: answers({ message: 'Elsewhere.', code: 'VERO_OPEN_ON_ANOTHER_DEVICE' }) },
  { weight: 4, arbitrary: fc.constant(confirms) },
  { weight: 2, arbitrary: fc.constant(presses) },
  { weight: 3, arbitrary: others },
  {
    weight: 3,
    arbitrary: fc.constantFrom(1000, 2500, 7000, 31_000).map(passes),
  },
);

const goesOn = [
  passes(2500),
  ...Array<Step>(4).fill(named('answer', ({ world }) => world.waiting.shift()?.answer())),
  confirms,
];
/** Random orders reach this case in most runs, but not in all. */
const THROUGH_A_RECOVERY = [...goesOn, connection('failed'), ...goesOn, ...goesOn, passes(13_000), presses];

const expectTheTruth = ({ state, machine, world }: TestBroadcast) => {
  const { isVero, isStartingVero, veroStartedAt, veroStreamId, destinations, recoveryBanner, veroFailure } = state();
  const shown = machine.getSnapshot().state;
  // A broadcast that is stopping still counts as on air, since viewers may see it until the end is
  // confirmed.
  expect(isVero).toBe(shown === 'vero' || shown === 'stopping');
  expect(isStartingVero).toBe(!isVero && !isAtRest(shown));
  expect(veroStartedAt !== null).toBe(isVero);
  expect(world.publishers.size).toBe(veroStreamId ? 1 : 0);
  expect(world.sockets.size).toBe(veroStreamId ? 1 : 0);
  if (isVero) expect(veroStreamId).not.toBe('');
  else expect(destinations.map(({ status }) => status)).not.toContain('VERO');
  if (isAtRest(shown)) expect(veroStreamId).toBe('');
  if (veroFailure) expect(isBroadcasting(state())).toBe(false);
  if (isVero) expect(recoveryBanner?.phase).not.toBe('recovering');
  // Each stream that was opened is either the current one or has been ended. An id left over here
  // would be a broadcast that Studio has lost track of.
  expect(world.opened.filter((id) => id !== veroStreamId && !world.ended.includes(id))).toEqual([]);
};

test('in any order of events, there is one broadcast at most, its state is true, and nothing is left over', {
  timeout: 60_000,
}, async () => {
  const reached = new Set<string>();
  await fc.assert(
    fc.asyncProperty(fc.array(anyStep, { maxLength: 80, size: 'max' }), async (steps) => {
      // The hooks run once per test, not once per random run, and the run before this one finished
      // on air with its timers pending. They would spoil the timer count below.
      vi.clearAllTimers();
      const studio = createTestBroadcast();
      for (const step of [presses, ...steps]) {
        await step(studio);
        await studio.pass();
        expectTheTruth(studio);
        reached.add(studio.machine.getSnapshot().state).add(studio.state().recoveryBanner?.phase ?? '');
      }

      studio.world.isReachable = true;
      studio.stopSending();
      // Read after the stop, so that the comparison below shows whether a late answer or a timer
      // has begun another attempt.
      const generation = studio.machine.generation();
      for (const call of studio.world.waiting) call.answer();
      await studio.pass(120_000);
      expectTheTruth(studio);
      expect([isBroadcasting(studio.state()), studio.machine.generation()]).toEqual([false, generation]);
      expect(vi.getTimerCount()).toBe(0);

      // The same studio must be able to start again, which shows that the stop left nothing behind
      // that blocks a new broadcast.
      await studio.goOnAir();
      expect(studio.state().isVero).toBe(true);
    }),
    { numRuns: 300, examples: [[THROUGH_A_RECOVERY]] },
  );
  expect([...reached]).toEqual(expect.arrayContaining(['vero', 'stopping', 'failed', 'recovering', 'restored']));
});
