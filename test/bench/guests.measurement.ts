import { runtimeOf } from '../harness/program';
import type { RunningService } from '../harness/service';
import { startSignedIn } from '../harness/signedIn';
import { eventually, test } from '../harness/studio';
import { watchThreadTime } from './threadTime';

const GUESTS = 50;
const READS = 100;

/** Joins without media: only the list is measured. */
const joinAll = async (service: RunningService, inviteCode: string) => {
  const base = { 'content-type': 'application/json', 'x-app-version': '3.0.0' };
  const answer = await fetch(`${service.user}/auth/get-varnelo-key`, { headers: base });
  const { key } = (await answer.json()) as { key: string };
  const accounts = await Promise.all(Array.from({ length: GUESTS }, () => service.createAccount()));
  // Who says nothing for ten seconds counts as gone.
  await Promise.all(
    accounts.map(async ({ accessToken }, index) => {
      const joined = await fetch(`${service.user}/productions/contributions/join`, {
        method: 'POST',
        headers: { ...base, 'x-varnelo-key': key, authorization: `Bearer ${accessToken}` },
        body: JSON.stringify({ inviteCode, sourceType: 'camera', label: `Guest ${index + 1}` }),
      });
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
  const count = () =>
    runtime.evaluate(({ store }) => store.getState().relays.filter((one) => one.contributionId).length);
  await eventually(count, (guests) => guests === GUESTS);

  const measure = async (work: () => Promise<unknown>) => {
    const [before, at] = [await workedMs(), Date.now()];
    await work();
    return { worked: (await workedMs()) - before, took: Date.now() - at };
  };
  const reading = await measure(() =>
    runtime.evaluate(async ({ actions }, reads) => {
      for (let read = 0; read < reads; read += 1) await actions.refreshMediaRelays();
    }, READS),
  );
  // Meters and clocks go on meanwhile.
  const resting = await measure(() => new Promise((later) => setTimeout(later, reading.took)));
  const eachMs = (reading.worked - (resting.worked * reading.took) / resting.took) / READS;
  console.table({ [`reading ${GUESTS} guests, ms of the page's thread`]: Number(eachMs.toFixed(2)) });
});
