import type { ChosenDevice } from '../../runtime';
import type { DeviceEntry } from '../state';

const comparable = (name = ''): string => name.trim().toLowerCase();
export const isNamed = (name: string | undefined, other: string | undefined): boolean =>
  comparable(name) === comparable(other);

/**
 * The id of a camera is only its number, which another model may have next time. The id of a sound device contains its
 * model, while its name changes with the language of the system.
 */
const mayBe = (device: DeviceEntry, { deviceId, label }: ChosenDevice): boolean => {
  const isSameSoundDevice = device.kind?.startsWith('audio') === true && device.deviceId === deviceId;
  return device.deviceId !== '' && (!label || isNamed(device.label, label) || isSameSoundDevice);
};

const sitsWhere = (device: DeviceEntry, { label, port }: ChosenDevice): boolean =>
  port !== undefined && device.port === port && isNamed(device.label, label);

/**
 * Finds a device again that somebody has chosen. Its name decides. If this computer has had two devices of that name,
 * the port does, and if the port is empty, the browser's id. `others` are the devices that have been chosen for other
 * places: what sits in their ports belongs to them.
 */
export const findChosen = (
  devices: readonly DeviceEntry[],
  chosen: ChosenDevice,
  others: readonly ChosenDevice[] = [],
): DeviceEntry | undefined => {
  const candidates = devices.filter((device) => mayBe(device, chosen));
  const [only, second] = candidates;
  if (chosen.label && only && !second && !only.hasTwin) return only;
  return (
    candidates.find((device) => sitsWhere(device, chosen)) ??
    candidates.find(
      (device) => device.deviceId === chosen.deviceId.trim() && !others.some((other) => sitsWhere(device, other)),
    )
  );
};

/** What is remembered of a device. While its port cannot be found out, the one that was known before still counts. */
export const rememberDevice = ({ deviceId, label, port }: DeviceEntry, before?: ChosenDevice): ChosenDevice => {
  const isSame = before?.deviceId === deviceId;
  const known = port ?? (isSame ? before.port : undefined);
  if (isSame && before.label === label && before.port === known) return before;
  return { deviceId, label, ...(known && { port: known }) };
};
