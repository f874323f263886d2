import { execFileSync, spawn } from 'node:child_process';
import type { Locator, Page } from 'playwright-core';
import { cleanEnvironment } from './cleanEnvironment';
import { chooseSourceKind } from './sources';
import { type Computer, eventually } from './studio';

export type OtherWindow = { id: string; close: () => void };

const openPlayer = (computer: Computer, title: string, input: string[]) => {
  const player = spawn('ffplay', ['-loglevel', 'error', '-an', '-window_title', title, ...input], {
    // The home folder makes it one of the computer's processes, which end with it.
    env: {
      ...cleanEnvironment,
      HOME: computer.home,
      DISPLAY: computer.display.name,
      SDL_RENDER_DRIVER: 'software',
      SDL_FRAMEBUFFER_ACCELERATION: '0',
    },
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  const opened = eventually(() => computer.windows().some((window) => window.title === title)).then(() =>
    computer.display.run('xdotool', 'search', '--name', `^${title}$`).trim(),
  );
  return { player, opened };
};

/** The window of another program, with a picture that FFmpeg makes. By default, it shows a running clock. */
export const openWindow = async (
  computer: Computer,
  title = 'Clock',
  picture = 'testsrc=size=640x360:rate=30',
): Promise<OtherWindow> => {
  const { player, opened } = openPlayer(computer, title, ['-f', 'lavfi', picture]);
  return { id: await opened, close: () => player.kill('SIGKILL') };
};

const COLORS = { red: [255, 0, 0], blue: [0, 0, 255] };

/** A window "Lamp" in one color, which the test can change. It starts red. */
export const openLamp = async (
  computer: Computer,
): Promise<OtherWindow & { shine: (color: keyof typeof COLORS) => void }> => {
  const pixels = ['-f', 'rawvideo', '-pixel_format', 'rgb24', '-video_size', '64x36', '-framerate', '10'];
  const { player, opened } = openPlayer(computer, 'Lamp', [...pixels, '-x', '640', '-y', '360', '-i', '-']);
  const pictureIn = (color: keyof typeof COLORS) => Buffer.alloc(64 * 36 * 3, Buffer.from(COLORS[color]));
  let picture = pictureIn('red');
  const feed = setInterval(() => player.stdin.write(picture), 100);
  player.stdin.on('error', () => clearInterval(feed));
  player.on('exit', () => clearInterval(feed));
  return {
    id: await opened,
    close: () => player.kill('SIGKILL'),
    shine: (color) => {
      picture = pictureIn(color);
    },
  };
};

export const openScreenPicker = async (page: Page): Promise<Locator> => {
  await chooseSourceKind(page, 'Screen share');
  return page.getByRole('dialog', { name: 'Share your screen' });
};

/** On a computer without sound, a share with sound shows a notice, so sound is off unless requested. */
export const pickSource = async (page: Page, name: string, { withSound = false } = {}): Promise<void> => {
  const picker = await openScreenPicker(page);
  await picker.getByLabel('Share computer sound when available').setChecked(withSound);
  await picker
    .getByRole('button')
    .filter({ has: page.getByText(name, { exact: true }) })
    .click();
  await picker.getByRole('button', { name: 'Start sharing' }).click();
};

/** Waits until its layer is on the canvas. */
export const shareWindow = async (page: Page, title: string, options?: { withSound?: boolean }): Promise<void> => {
  const layers = page.locator('[data-layer^="screen:"]');
  const before = await layers.count();
  await pickSource(page, title, options);
  await layers.nth(before).waitFor({ state: 'attached' });
};

export const shareScreen = (page: Page, options?: { withSound?: boolean }): Promise<void> =>
  shareWindow(page, 'Entire screen', options);

/** One process for each screen or window that is being captured, and one for the thumbnails of an open picker. */
export const captureHelpers = (computer: Computer): number[] =>
  computer
    .processes()
    .filter(({ command }) => command.includes('captureHelper'))
    .map(({ id }) => id);

/** Returns "red", "blue", or the numbers of another color in the middle of an element. */
export const colorOf = async (picture: Locator): Promise<string> => {
  const input = await picture.screenshot();
  const middle = ['-gravity', 'center', '-crop', '1x1+0+0', '-depth', '8'];
  const [red = 0, green = 0, blue = 0] = execFileSync('convert', ['-', ...middle, 'rgb:-'], { input });
  if (green > 60 || Math.abs(red - blue) < 180) return `${red},${green},${blue}`;
  return red > blue ? 'red' : 'blue';
};
