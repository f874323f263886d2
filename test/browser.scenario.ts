import { startService } from './harness/service';
import { signIn } from './harness/signedIn';
import { test } from './harness/studio';

test('somebody signs in without installing anything, and stays signed in', async ({ computer }) => {
  const service = await startService();
  const account = await service.createAccount();
  const browser = await computer.startInBrowser({ env: service.studioEnvironment });
  const page = await browser.page();
  page.on('console', (m) => console.log('PAGE', m.text()));
  page.on('pageerror', (m) => console.log('ERROR', m.message));
  await page.waitForTimeout(3000);
  computer.display.screenshot('/tmp/brw/1.png');
  await signIn(page, account);
  await page.waitForTimeout(3000);
  computer.display.screenshot('/tmp/brw/2.png');
  await page.reload();
  await page.getByRole('button', { name: 'Account menu' }).waitFor();
  await page.waitForTimeout(2000);
  computer.display.screenshot('/tmp/brw/3.png');
});
