import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Page } from 'playwright-core';
import { eventually } from './studio';

type Sent = {
  /** A source for FFmpeg. */
  picture?: string;
  sound?: string;
  codec?: string[];
  /** How fast it sends, by this computer's clock; 1 is real time. */
  speed?: number;
};

export const plain = (color: string, size = '1280x720'): string => `color=${color}:size=${size}:rate=30`;

const H264 = ['libx264', '-preset', 'ultrafast', '-tune', 'zerolatency', '-pix_fmt', 'yuv420p', '-g', '60'];

/** Another program that sends by RTMP, as OBS does. It ends with the test's process. */
export const startEncoder = (address: string, given: Sent = {}) => {
  const { picture = plain('red'), sound = 'sine=440:sample_rate=48000', codec = H264, speed = 1 } = given;
  const rate = ['-readrate', String(speed)];
  const encoder: ChildProcess = spawn(
    'setpriv',
    [
      ...['--pdeathsig', 'KILL', 'ffmpeg', '-hide_banner', '-loglevel', 'error'],
      ...[...rate, '-f', 'lavfi', '-i', picture, ...rate, '-f', 'lavfi', '-i', sound],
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
    /** Its messages, once somebody else has ended it. */
    ended: ended.then(() => words),
    isSending: () => encoder.exitCode === null && encoder.signalCode === null,
    stop: async () => {
      encoder.kill('SIGKILL');
      await ended;
    },
  };
};

/** Opens the dialog of the Studio's input, and returns the address that an operator copies into the encoder. */
export const openRtmpInput = async (page: Page) => {
  await page.getByRole('button', { name: 'Add source' }).first().click();
  await page.getByRole('button', { name: 'RTMP input', exact: true }).click();
  const dialog = page.getByRole('dialog', { name: 'RTMP input' });
  await dialog.getByRole('button', { name: 'Show Stream Key' }).click();
  const address = () =>
    eventually(async () => {
      const server = await dialog.getByRole('textbox', { name: 'Server' }).inputValue();
      const key = await keyField.inputValue();
      return server && key && server + key;
    });
  const keyField = dialog.getByRole('textbox', { name: 'Stream Key' });
  return { dialog, address };
};
