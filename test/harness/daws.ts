import { spawn } from 'node:child_process';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { cleanEnvironment } from './cleanEnvironment';
import type { SoundServer } from './soundServer';
import type { Computer } from './studio';

const PROGRAM = join(import.meta.dirname, '..', '..', 'build', 'service', 'main.js');

/** A DAW with the plug-in on one track. It plays a tone at a quarter of full scale, through the speakers, too. */
export const startDaw = (
  { home }: Computer,
  { address }: Pick<SoundServer, 'address'>,
  hertz: number,
  track: string,
) => {
  const env = { ...cleanEnvironment, HOME: home, XDG_RUNTIME_DIR: home, PULSE_SERVER: address };
  const daw = spawn(process.execPath, [PROGRAM, 'daw', String(hertz), track], {
    env,
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  let output = '';
  daw.stdout.on('data', (part) => {
    output += part;
  });
  return {
    type: (command: string) => void daw.stdin.write(`${command}\n`),
    /** The output of its terminal. */
    output: () => output,
    crash: () => void daw.kill('SIGKILL'),
  };
};

/** Picks the track in the list, which appears by itself. */
export const addDaw = async (page: Page, track: string): Promise<void> => {
  await page.getByRole('button', { name: 'Add source' }).first().click();
  await page.getByRole('dialog').getByRole('button', { name: 'DAW Audio' }).click();
  const dialog = page.getByRole('dialog', { name: 'Add DAW audio' });
  await dialog.getByRole('option', { name: track }).click();
  await dialog.getByRole('button', { name: 'Add DAW audio' }).click();
  await dialog.waitFor({ state: 'detached' });
};
