import { writeFileSync } from 'node:fs';
import { runtimeOf, take } from './harness/program';
import { startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';

test('trial', async ({ computer }) => {
  const { page, service } = await startSignedIn(computer);
  const runtime = await runtimeOf(page);
  const link = await runtime.evaluate(async ({ store, actions }) => {
    await actions.createRemoteCameraSlot({ maxUses: 5 });
    return store.getState().remoteInvite?.universalLink ?? '';
  });
  const shot = async (name: string) => {
    await new Promise((later) => setTimeout(later, 1500));
    await page.screenshot({ path: `test-results/${name}.png` });
    const log = await runtime.evaluate((all) =>
      (all as unknown as { logs: { lines: { getState: () => { text: string }[] } } }).logs.lines
        .getState()
        .map(({ text }) => text),
    );
    writeFileSync('test-results/trial.log', log.join('\n'));
  };
  try {
    const ada = await service.joinGuest(link, { name: 'Ada Byron' });
    await page.getByRole('button', { name: 'Approve' }).first().click();
    const ben = await service.joinGuest(link, { name: 'Ben', isPortrait: true, isMirrored: true });
    await page.getByRole('dialog', { name: 'Ben wants to join' }).getByRole('button', { name: 'Approve' }).click();
    await eventually(ben.state, ({ tallyState }) => tallyState === 'preview');
    await new Promise((later) => setTimeout(later, 4000));
    await take(page);
    await shot('desk');
    await page.getByRole('button', { name: 'Guest room' }).first().click();
    await shot('room');
    await page.keyboard.press('Escape');
    await page.getByRole('button', { name: 'Routing for Ada Byron' }).click();
    await shot('flow');
    await page.getByRole('radio', { name: 'Table' }).click();
    await shot('table');
    console.log(await ada.state(), await ben.state());
  } finally {
    await shot('end');
  }
});
