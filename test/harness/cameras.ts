import type { Locator, Page } from 'playwright-core';
import { chooseSourceKind } from './sources';
import { eventually, type StartOptions } from './studio';

/** A computer with this many cameras. The second is black except for its corners and the clock at its top left. */
export const fakeCameras = (count = 1): Required<Pick<StartOptions, 'browserSwitches'>> => ({
  browserSwitches: [`--use-fake-device-for-media-stream=device-count=${count},fps=30`],
});
/** The only camera, which plays this film in a loop. It has the name of the file. */
export const filmedCamera = (file: string): ReturnType<typeof fakeCameras> => ({
  browserSwitches: [...fakeCameras().browserSwitches, `--use-file-for-fake-video-capture=${file}`],
});
export const cameraLabel = (index: number): string => `fake_device_${index}`;

/** Also the name of the key that chooses the camera. */
const PICKER = /^(Add camera|Reconnect .+)$/;
export const cameraPicker = (page: Page) => page.getByRole('dialog', { name: PICKER });

/** Needs the open picker. */
export const pickCamera = async (page: Page, index = 0, label = cameraLabel(index)): Promise<void> => {
  const picker = cameraPicker(page);
  await picker.getByRole('option', { name: label }).click();
  await picker.getByRole('button', { name: PICKER }).click();
  await picker.waitFor({ state: 'detached' });
};

export const addCamera = async (page: Page, index = 0, label = cameraLabel(index)): Promise<void> => {
  await chooseSourceKind(page, 'Camera');
  await pickCamera(page, index, label);
};

/** The fake cameras show a clock, so their pictures change. */
export const expectMoving = async (picture: Locator) => {
  for (let change = 0; change < 3; change += 1) {
    const before = await picture.screenshot();
    await eventually(async () => !before.equals(await picture.screenshot()));
  }
};

type Condition = 'pulled' | 'occupied' | 'working';
type CameraControl = { set: (label: string, condition: Condition) => void; openLabels: () => string[] };
type Controlled = typeof window & { cameraControl: CameraControl };

/** Runs in the page. The browser's fake cameras never fail, so this simulates failures where the page opens them. */
const installControl = () => {
  const devices = navigator.mediaDevices;
  const open = devices.getUserMedia.bind(devices);
  const list = devices.enumerateDevices.bind(devices);
  const conditions = new Map<string, Condition>();
  let tracks: MediaStreamTrack[] = [];
  const running = () => {
    tracks = tracks.filter(({ readyState }) => readyState === 'live');
    return tracks;
  };

  devices.enumerateDevices = async () => (await list()).filter(({ label }) => conditions.get(label) !== 'pulled');
  devices.getUserMedia = async (wanted) => {
    const stream = await open(wanted);
    const [track] = stream.getVideoTracks();
    const condition = track && (conditions.get(track.label) ?? 'working');
    if (!track || !condition) return stream;
    if (condition === 'working') {
      tracks = [...running(), track];
      return stream;
    }
    track.stop();
    throw condition === 'pulled'
      ? new DOMException('Requested device not found', 'NotFoundError')
      : new DOMException('Could not start video source', 'NotReadableError');
  };

  (window as Controlled).cameraControl = {
    openLabels: () => running().map(({ label }) => label),
    set: (label, condition) => {
      const isListChanged = (conditions.get(label) === 'pulled') !== (condition === 'pulled');
      conditions.set(label, condition);
      for (const track of running().filter((other) => other.label === label && condition !== 'working')) {
        track.stop();
        track.dispatchEvent(new Event('ended'));
      }
      if (isListChanged) devices.dispatchEvent(new Event('devicechange'));
    },
  };
};

/** Unplugs cameras, plugs them in and makes them busy. It controls the cameras that the page opens from now on. */
export const controlCameras = async (page: Page) => {
  await page.evaluate(installControl);
  const browser = await page.context().browser()?.newBrowserCDPSession();
  const set = (condition: Condition) => (index: number) =>
    page.evaluate((given) => (window as Controlled).cameraControl.set(given.label, given.condition), {
      label: cameraLabel(index),
      condition,
    });
  const permit = (setting: 'granted' | 'denied') => async () => {
    const { origin } = new URL(page.url());
    await browser?.send('Browser.setPermission', { origin, permission: { name: 'camera' }, setting });
  };
  return {
    pull: set('pulled'),
    plug: set('working'),
    /** Another program uses it. */
    occupy: set('occupied'),
    free: set('working'),
    /** The browser itself blocks all cameras. */
    refuse: permit('denied'),
    allow: permit('granted'),
    /** One label for each running track. */
    open: async () => (await page.evaluate(() => (window as Controlled).cameraControl.openLabels())).sort(),
  };
};
