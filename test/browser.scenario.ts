import { expect } from 'vitest';
import { addRtmpServer, airClock, goVero } from './harness/broadcast';
import { addCamera, fakeCameras } from './harness/cameras';
import { take } from './harness/program';
import { startService } from './harness/service';
import { signIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';

test('somebody signs in without installing anything, and goes on air', async ({ computer }) => {
  const service = await startService();
  const account = await service.createAccount();
  const browser = await computer.startInBrowser({
    env: service.studioEnvironment,
    browserSwitches: [...fakeCameras().browserSwitches, '--use-fake-ui-for-media-stream'],
  });
  const page = await browser.page();
  page.on('console', (m) => console.log('PAGE', m.text()));
  page.on('pageerror', (m) => console.log('ERROR', m.message));
  await signIn(page, account);
  await page.locator('.cover').waitFor({ state: 'detached' });
  await addCamera(page);
  await page.waitForTimeout(1000);
  await take(page);
  const server = await addRtmpServer(page, computer, 'Harbour');
  const first = await server.listen();
  await goVero(page);
  await first.arrives();
  await page.waitForTimeout(3000);
  computer.display.screenshot('/tmp/brw/1.png');
  const second = server.listen;

  void second;
  void eventually;
  void expect;
  void airClock;
});
