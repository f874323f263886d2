/*
 * Measures what remote guests cost the Studio, in three tests: the page's work for reading a long
 * guest list, the frames and cores that guests take during a broadcast along with the delay of
 * their sound, and the memory that stays after they have left. The figures for work, cores and
 * memory rest on comparison: a baseline is taken first or right afterwards under the same
 * conditions, and the difference is what counts. The pauses before the readings are therefore part
 * of the method, as they keep start-up work out of both sides.
 */
import { loadavg } from 'node:os';
import { setTimeout as sleep } from 'node:timers/promises';
import { createGuestLink, decodeSound, letIn } from '../harness/guests';
import { pageMegabytes, runtimeOf, showPatches, take } from '../harness/program';
import type { RunningService } from '../harness/service';
import { startSignedIn } from '../harness/signedIn';
import { RECORDED_RATE } from '../harness/soundServer';
import { eventually, test } from '../harness/studio';
import { coresOf } from './figures';
import { countLostFrames } from './lostFrames';
import { putOnAir } from './onAir';
import { watchThreadTime } from './threadTime';

const GUESTS = 50;
const READS = 100;

/** Joins without media, because only the list is measured. */
const joinAll = async (service: RunningService, inviteCode: string) => {
  const base = { 'content-type': 'application/json', 'x-app-version': '3.0.0' };
  const answer = await fetch(`${service.user}/auth/get-varnelo-key`, { headers: base });
  const { key } = (await answer.json()) as { key: string };
  // All accounts exist before the first guest joins, so the time spent creating them does not use
  // up the ten seconds.
  const accounts = await Promise.all(Array.from({ length: GUESTS }, () => service.createAccount()));
  // A guest who does not report for ten seconds counts as gone.
  await Promise.all(
    accounts.map(async ({ accessToken }, index) => {
      const joined = await fetch(`${service.user}/productions/contributions/join`, {
        method: 'POST',
        headers: { ...base, 'x-varnelo-key': key, authorization: `Bearer ${accessToken}` },
        body: JSON.stringify({ inviteCode, sourceType: 'camera', label: `Guest ${index + 1}` }),
      });
      // Fails here with the service's own answer, not later as a count that never reaches the
      // expected number.
      if (!joined.ok) throw new Error(await joined.text());
    }),
  );
};

test(`guests: reading ${GUESTS} of them`, async ({ computer }) => {
  const { page, service } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);
  const workedMs = await watchThreadTime(page);

  const code = await runtime.evaluate(async ({ store, actions }, maxUses) => {
    await actions.createRemoteCameraSlot({ maxUses });
    return store.getState().remoteInvite?.code ?? '';
  }, GUESTS);
  await joinAll(service, code);
  // Relays without a contributionId have no guest and are left out.
  const count = () =>
    runtime.evaluate(({ store }) => store.getState().relays.filter((one) => one.contributionId).length);
  await eventually(count, (guests) => guests === GUESTS);

  const measure = async (work: () => Promise<unknown>) => {
    const before = await workedMs();
    const at = Date.now();
    await work();
    return { worked: (await workedMs()) - before, took: Date.now() - at };
  };
  const reading = await measure(() =>
    runtime.evaluate(async ({ actions }, reads) => {
      // The reads run one after another, so their total can be divided by their number.
      for (let read = 0; read < reads; read += 1) await actions.refreshMediaRelays();
    }, READS),
  );
  // Meters and clocks keep running meanwhile.
  const resting = await measure(() => new Promise((later) => setTimeout(later, reading.took)));
  // The resting work is scaled to the length of the reading and taken off. If reading works 600 ms
  // in 2000 ms and resting works 101 ms in 2020 ms, the share is 100 ms, and (600 - 100) / 100
  // reads gives 5 ms each.
  const eachMs = (reading.worked - (resting.worked * reading.took) / resting.took) / READS;
  console.table({ [`reading ${GUESTS} guests, ms of the page's thread`]: Number(eachMs.toFixed(2)) });
});

const ON_AIR = 6;
const SECONDS = 10;
const FPS = 30;
/** The time that encoders and bandwidth estimates need to settle. */
const SETTLED_AFTER_MS = 6000;
/** The shared picture ends a while after its last guest has left. */
const PICTURE_ENDS_WITHIN_MS = 12_000;

const PEOPLE = Array.from({ length: ON_AIR }, (_, index) => ({ name: `Guest ${index + 1}` }));

test(`guests: ${ON_AIR} with 720p30 during a broadcast`, async ({ computer }) => {
  const [othersLoad] = loadavg();
  const { page, service } = await startSignedIn(computer);
  const runtime = await putOnAir(page, computer, FPS, () => showPatches(page, ['#336699', 0, 0, 960, 540]));
  await sleep(SETTLED_AFTER_MS);
  const lost = () => runtime.evaluate(countLostFrames, { fps: FPS, seconds: SECONDS });
  // The two values are awaited in turn, so the extra renderer that counts frames does not add to
  // the cores.
  const alone = { lost: await lost(), cores: await coresOf(computer, SECONDS) };

  const guests = await letIn(runtime, service, await createGuestLink(runtime, GUESTS + ON_AIR), PEOPLE);
  await runtime.evaluate(({ store, sound }) => {
    // Two of them are seen, and all are heard.
    store.update((state) => ({
      ...state,
      remoteSources: state.remoteSources.map((layer, index) => ({ ...layer, visible: index < 2 })),
    }));
    for (const { contributionId } of store.getState().relays)
      if (contributionId) sound.guestGroups.move(`guest:${contributionId}`, 'stage');
  });
  await take(page);
  // Measuring before every guest both hears and sees would count connections that are still being
  // set up.
  for (const guest of guests) await eventually(guest.state, ({ hears, sees }) => hears && sees, 30_000);
  await sleep(SETTLED_AFTER_MS);
  const together = { lost: await lost(), cores: await coresOf(computer, SECONDS) };

  const [speaker, listener] = guests;
  if (!speaker || !listener) throw new Error('Nobody has come.');
  // With all microphones off for two seconds, the listener's recording holds a silence right
  // before the speaker starts.
  for (const guest of guests) await guest.change({ hasMicrophone: false });
  await sleep(2000);
  // Taken before the microphone is switched on, so the delay includes the time that switching
  // takes.
  const spokeAt = Date.now();
  await speaker.change({ hasMicrophone: true });
  await sleep(2000);
  const recording = await listener.recording();
  const recordedAt = Date.now();
  const heard = await decodeSound(recording);
  // Finds the last place, in steps of 48 samples, from which 960 samples stay below 0.01.
  // Searching from the end skips silences before the speaker's turn. The speaker's sound must have
  // no quiet stretch that long, or the search would stop there. Without any silence the result is
  // -1 and the whole recording counts as sound.
  const silentUntil = heard.findLastIndex(
    (_, at) => at % 48 === 0 && heard.slice(at, at + 960).every((one) => Math.abs(one) < 0.01),
  );
  // Counts back from the end of the recording to where the sound begins. At a rate of 48,000, for
  // example, 84,000 samples after the silence are 1750 ms; if the recording was taken 2010 ms
  // after spokeAt, the delay is 260 ms.
  const delayMs = recordedAt - ((heard.length - silentUntil) * 1000) / RECORDED_RATE - spokeAt;

  await runtime.evaluate(({ store }) =>
    // A Studio that is a guest itself returns nothing.
    store.update((state) => ({
      ...state,
      contributorSession: { ...state.contributorSession, phase: 'vero' } as never,
    })),
  );
  // The wait must outlast the shared picture, or its cost would still be in the reading without
  // returns.
  await sleep(PICTURE_ENDS_WITHIN_MS);
  const withoutReturns = await coresOf(computer, SECONDS);
  await runtime.evaluate(({ store }) =>
    store.update((state) => ({
      ...state,
      contributorSession: { ...state.contributorSession, phase: 'idle' } as never,
    })),
  );
  for (const guest of guests) await guest.leave();

  console.info(`${ON_AIR} guests, load before: ${othersLoad?.toFixed(1)}`);
  console.table({
    [`frames lost in ${SECONDS} s without guests`]: alone.lost,
    [`frames lost in ${SECONDS} s with guests`]: together.lost,
    'cores without guests': Number(alone.cores.toFixed(2)),
    'cores with guests': Number(together.cores.toFixed(2)),
    'cores of all returns': Number((together.cores - withoutReturns).toFixed(2)),
    "from one guest's microphone to another's ear, ms": Math.round(delayMs),
  });
});

test(`guests: the memory after ${GUESTS} have gone`, async ({ computer }) => {
  const { page, service } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);
  const link = await createGuestLink(runtime, GUESTS + ON_AIR);
  const comeAndLeave = async () => {
    for (const visitor of await letIn(runtime, service, link, PEOPLE)) await visitor.leave();
    // A round ends only when no relay has a guest any more, so rounds do not overlap.
    await eventually(() =>
      runtime.evaluate(({ store }) => store.getState().relays.every((one) => !one.contributionId)),
    );
  };
  // The first guests load things that stay for the next ones.
  await comeAndLeave();
  const session = await page.context().newCDPSession(page);
  // Collects garbage before reading, so that memory which is merely waiting to be freed does not
  // count. One collection can make further objects collectable, hence the repeats.
  const held = async () => {
    await sleep(SETTLED_AFTER_MS);
    for (let time = 0; time < 3; time += 1) await session.send('HeapProfiler.collectGarbage');
    await sleep(1000);
    return pageMegabytes(computer);
  };
  const before = await held();
  // `come` runs 0, 6, ... 42, which makes eight rounds and 48 guests; a ninth would go beyond
  // GUESTS.
  for (let come = 0; come + ON_AIR <= GUESTS; come += ON_AIR) await comeAndLeave();
  console.table({ 'memory of the page before, MB': before, 'and after, MB': await held() });
});
