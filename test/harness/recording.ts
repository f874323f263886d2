/*
 * Helpers for scenarios that record: they press the Studio's controls, read the notices it shows,
 * and inspect the resulting files with `ffprobe`. A scenario can start a recording, wait with
 * `recorded` until enough of the part file is playable, and later take the path of a finished file
 * from `readFileNotice`.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { type Computer, eventually } from './studio';

export const recordingFolder = ({ home }: Computer): string => join(home, 'Videos', 'VarNelo Studio');
/**
 * A missing folder counts as empty, so `recorded` can poll before the folder exists.
 */
export const filesIn = (folder: string): string[] =>
  existsSync(folder) ? readdirSync(folder).map((name) => join(folder, name)) : [];

/**
 * Matches by the end of the name, so it finds the button both as "Start local recording" and as
 * "Stop local recording".
 */
export const recButton = (page: Page): Locator =>
  page.locator('.bar').getByRole('button', { name: /local recording$/ });

export const startRecording = async (page: Page): Promise<void> => {
  await page.getByRole('button', { name: 'Start local recording' }).click();
  // The label alone is not enough: the button must also have lost `aria-busy`.
  await page.locator('.rec[aria-label="Stop local recording"]:not([aria-busy])').waitFor();
};

/** Chooses an entry of the scene menu, such as "Save snapshot". */
export const chooseInSceneMenu = async (page: Page, entry: string): Promise<void> => {
  await page.getByRole('button', { name: 'Select production scene' }).click();
  await page.getByRole('menuitem', { name: entry, exact: true }).click();
};

/**
 * Waits for a notice, answers it, and returns its text and the file that it names. On air, it appears in the corner.
 */
export const readFileNotice = async (page: Page, title: string, answer = 'Close') => {
  const dialog = page.getByRole('alertdialog', { name: title });
  const corner = page.locator('.notice').filter({ has: page.getByText(title, { exact: true }) });
  await dialog.or(corner).waitFor();
  // `count` does not wait, so it is meaningful only after one of the two forms has appeared.
  const isInCorner = (await corner.count()) > 0;
  const notice = isInCorner ? corner : dialog;
  const text = await notice.locator(isInCorner ? '.note' : '.dialog__text').innerText();
  // In the corner, "Close" and "Got it" both become the dismiss button; other answers keep their
  // own label.
  const button = isInCorner && ['Close', 'Got it'].includes(answer) ? 'Dismiss notification' : answer;
  await notice.getByRole('button', { name: button, exact: true }).last().click();
  // The path runs from the first slash of a line to an extension at its end, spaces included:
  // "Saved to /home/a/My Videos/b.mp4" gives "/home/a/My Videos/b.mp4". Without a match, `file` is
  // empty.
  return { text, file: text.match(/\/.*\.(mp4|png)$/m)?.[0] ?? '' };
};

export type Film = { start: number; seconds: number; streams: string[]; tags: Record<string, string> };

/**
 * Throws when `ffprobe` fails. Streams with a width read like "h264 1280x720", others like "aac
 * 48000 Hz, 2 channels".
 */
export const probeFilm = (file: string): Film => {
  const given = ['-v', 'error', '-show_format', '-show_streams', '-of', 'json', file];
  const { format, streams } = JSON.parse(execFileSync('ffprobe', given, { encoding: 'utf8', stdio: 'pipe' }));
  return {
    start: Number(format.start_time),
    seconds: Number(format.duration),
    streams: streams.map(({ codec_name, width, height, sample_rate, channels }: Record<string, unknown>) =>
      width ? `${codec_name} ${width}x${height}` : `${codec_name} ${sample_rate} Hz, ${channels} channels`,
    ),
    tags: format.tags,
  };
};

/** Returns the part file once this many seconds of it can be played. `earlier` is one that is not meant. */
export const recorded = async (folder: string, seconds: number, earlier = ''): Promise<string> => {
  const part = await eventually(() => filesIn(folder).find((file) => file.endsWith('.part.mp4') && file !== earlier));
  const playable = async () => probeFilm(part).seconds;
  // Each try first pauses for 300 ms. A file that cannot be probed yet counts as 0 seconds, so the
  // waiting goes on instead of failing.
  await eventually(
    () => new Promise((later) => setTimeout(later, 300)).then(playable).catch(() => 0),
    (length) => length >= seconds,
    30_000,
  );
  return part;
};
