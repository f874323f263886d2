import { listDeviceUsers, watchSoundDevices } from '../../shell/index';
import type { Shared } from '../shared';

type Given = Pick<Shared, 'bridge' | 'mainWindow' | 'browserProcessId'>;

/** What the system knows of cameras, microphones and outputs, and the browser does not. */
export const registerDeviceHandlers = ({ bridge, mainWindow, browserProcessId }: Given): void => {
  const soundDevices = watchSoundDevices({
    browserProcessId,
    pulled: (devices) => mainWindow.push(bridge.eventChannel('devices', 'onSoundDevicesPulled'), devices),
    changed: () => mainWindow.push(bridge.eventChannel('devices', 'onSoundDevicesChanged')),
  });
  bridge.answer('devices', 'defaultSoundDevices', soundDevices.defaults);
  // One channel answers for microphones and cameras.
  bridge.answer('devices', 'cameraUsers', async (kind) => ({
    users: await listDeviceUsers(kind === 'webcam' ? 'camera' : 'microphone'),
  }));
};
