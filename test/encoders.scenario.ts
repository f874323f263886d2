/*
 * Chooses a hardware encoder in the settings, closes the studio and starts it again without the
 * graphics card. The choice must survive although the encoder can no longer be selected, and the
 * log must say why its test failed. Both launches sign in to the same account.
 */
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { withGraphicsCard } from './harness/graphicsCard';
import { runtimeOf } from './harness/program';
import { signIn, startSignedIn } from './harness/signedIn';
import { eventually, test } from './harness/studio';

const TESTED = { VARNELO_FORCE_ENCODER: '' };

const openEncoders = async (page: Page) => {
  await page.getByRole('button', { name: 'Account menu' }).click();
  await page.getByRole('menuitem', { name: 'Settings' }).click();
  const settings = page.getByRole('dialog', { name: 'Settings' });
  await settings.getByRole('button', { name: 'Video', exact: true }).click();
  return settings.getByLabel('Encoder', { exact: true });
};

test('an encoder that has passed its test can be chosen, and stays chosen while its card is missing', async ({
  computer,
}) => {
  const { page, studio, service, account } = await startSignedIn(computer, {
    env: { ...TESTED, ...withGraphicsCard(computer) },
  });
  const encoder = await openEncoders(page);
  const offered = encoder.locator('option:not(:disabled)');
  // The list is complete only after the encoders have been tested, which may take a while.
  await eventually(
    () => offered.allInnerTexts(),
    (names) => names.join() === 'Software · x264,NVIDIA NVENC',
    30_000,
  );
  await encoder.selectOption('NVIDIA NVENC');
  // Closing takes the page away, which can reject this call. The end of the studio is what counts.
  await page.evaluate(() => window.varnelo?.app?.confirmClose?.()).catch(() => {});
  await studio.ended;

  const next = await computer.start({ env: { ...service.studioEnvironment, ...TESTED } }).page();
  await signIn(next, account);
  const later = await openEncoders(next);
  const isReady = () => next.evaluate(async () => (await window.varnelo?.hardware?.status?.())?.ready);
  // Before the hardware is ready, the list could be read too early and prove nothing.
  await eventually(isReady);
  expect(await later.inputValue()).toBe('h264_nvenc');
  expect(await later.locator('option:not(:disabled)').allInnerTexts()).toEqual(['Software · x264']);
  const lines = await (await runtimeOf(next)).evaluate(({ logs }) => logs.lines.getState().map(({ text }) => text));
  expect(lines.join('\n')).toMatch(/encoder=h264_nvenc FAIL .*Cannot load/);
});
