import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Page } from 'playwright-core';
import { eventually } from './studio';

export type Sent = {
  /** Filled with one colour, unless it is a picture of FFmpeg's own. */
  picture?: string;
  size?: string;
  codec?: string[];
  /** How fast it sends, beside its own clock. */
  rate?: string[];
};

const H264 = ['libx264', '-preset', 'ultrafast', '-tune', 'zerolatency', '-pix_fmt', 'yuv420p', '-g', '60'];

/** Another program that sends by RTMP, as OBS does. It ends with the test's process. */
export const startEncoder = (address: string, given: Sent = {}) => {
  const { picture = 'color=red', size = '1280x720', codec = H264, rate = ['-re'] } = given;
  const encoder: ChildProcess = spawn(
    'setpriv',
    [
      ...['--pdeathsig', 'KILL', 'ffmpeg', '-hide_banner', '-loglevel', 'error'],
      ...[...rate, '-f', 'lavfi', '-i', `${picture}${picture.includes('=') ? ':' : '='}size=${size}:rate=30`],
      ...[...rate, '-f', 'lavfi', '-i', 'sine=440:sample_rate=48000'],
      ...['-c:v', ...codec, '-c:a', 'aac', '-f', 'flv', address],
    ],
    { stdio: ['ignore', 'ignore', 'pipe'] },
  );
  let words = '';
  encoder.stderr?.on('data', (part) => {
    words += part;
  });
  const ended = once(encoder, 'exit');
  return {
    /** What it says of its end, when somebody else has ended it. */
    ended: ended.then(() => words),
    isSending: () => encoder.exitCode === null && encoder.signalCode === null,
    stop: async () => {
      encoder.kill('SIGKILL');
      await ended;
    },
  };
};

/** Opens the dialog of the Studio's input, and gives what an operator copies from there into the encoder. */
export const openRtmpInput = async (page: Page) => {
  await page.getByRole('button', { name: 'Add source' }).first().click();
  await page.getByRole('button', { name: 'OBS / RTMP input' }).click();
  const dialog = page.getByRole('dialog', { name: 'OBS RTMP Input' });
  await dialog.getByRole('button', { name: 'Show Stream Key' }).click();
  const address = () =>
    eventually(async () => {
      const [server, key] = [await dialog.getByRole('textbox', { name: 'Server' }).inputValue(), await keyField.inputValue()];
      return server && key && server + key;
    });
  const keyField = dialog.getByRole('textbox', { name: 'Stream Key' });
  return { dialog, address };
};
