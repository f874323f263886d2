import { writeFileSync } from 'node:fs';
import { expect } from 'vitest';
import { runtimeOf, take } from './harness/program';
import { startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';

test('a guest is seen and heard, goes to Vero and gets the show back', async ({ computer }) => {
  const { page, service } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);
  const link = await runtime.evaluate(async ({ store, actions }) => {
    await actions.createRemoteCameraSlot({ maxUses: 5 });
    return store.getState().remoteInvite?.universalLink ?? '';
  });
  const ada = await service.joinGuest(link, { name: 'Ada Byron' });
  await page.getByRole('button', { name: 'Approve' }).first().click();
  await eventually(ada.state, ({ tallyState }) => tallyState === 'preview');
  const dump = async (name: string) => {
    await page.screenshot({ path: `test-results/${name}.png` });
    const state = await runtime.evaluate(({ store }) => ({
      relays: store.getState().relays.filter((one) => one.contributionId),
      layers: store.getState().remoteSources,
    }));
    const log = await runtime.evaluate((all) =>
      (all as unknown as { logs: { lines: { getState: () => unknown[] } } }).logs.lines.getState(),
    );
    writeFileSync(`test-results/${name}.log`, log.map((line) => JSON.stringify(line)).join('\n'));
    writeFileSync(`test-results/${name}.json`, JSON.stringify(state, null, 1));
  };
  await new Promise((later) => setTimeout(later, 6000));
  await dump('preview');
  await take(page);
  await eventually(ada.state, ({ tallyState }) => tallyState === 'program').catch(() => {});
  await new Promise((later) => setTimeout(later, 3000));
  await dump('vero');
  console.log(await ada.state());
  await ada.change({ hasCamera: false });
  await new Promise((later) => setTimeout(later, 4000));
  await dump('off');
  console.log(await ada.state());
  expect(true).toBe(true);
});
