/*
 * Connects the system's device information to the page bridge. One sound device watcher feeds both
 * pushed events and three of the four answers; cameras and the users of a device are looked up on
 * demand.
 */
import { listCameraPorts, listDeviceUsers, watchSoundDevices } from '../../shell/index';
import type { Shared } from '../shared';

type Given = Pick<Shared, 'bridge' | 'mainWindow' | 'browserProcessId'>;

/** Tells pages what only the system knows about cameras, microphones and outputs. */
export const registerDeviceHandlers = ({ bridge, mainWindow, browserProcessId }: Given): void => {
  const soundDevices = watchSoundDevices({
    browserProcessId,
    pulled: (devices) => mainWindow.push(bridge.eventChannel('devices', 'onSoundDevicesPulled'), devices),
    changed: () => mainWindow.push(bridge.eventChannel('devices', 'onSoundDevicesChanged')),
  });
  bridge.answer('devices', 'defaultSoundDevices', soundDevices.defaults);
  // Both lists are fetched at once, and cameras come first. If either lookup rejects, so does the
  // whole answer.
  bridge.answer('devices', 'pluggedDevices', async () =>
    (await Promise.all([listCameraPorts(), soundDevices.plugged()])).flat(),
  );
  bridge.answer('devices', 'headphones', soundDevices.headphones);
  // This channel answers for microphones, too.
  bridge.answer('devices', 'cameraUsers', async (kind) => ({
    users: await listDeviceUsers(kind === 'webcam' ? 'camera' : 'microphone'),
  }));
};
