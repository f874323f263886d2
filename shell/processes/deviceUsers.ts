import { readdir, readFile, readlink } from 'node:fs/promises';
import { basename } from 'node:path';
import { isMonitor, parseServed, processOf } from '../sound/served';
import { askSoundServer } from '../sound/soundServer';
import { ownProcesses } from './processes';

const CAMERA_FILE = /^\/dev\/video\d+$/;

export type DeviceUser = { name: string; processId: number };

/** The names of other programs that use a device. The Studio itself is left out, and each program is named once. */
export const namesOfOthers = (users: readonly DeviceUser[], own: readonly number[]): string[] => [
  ...new Set(users.filter(({ name, processId }) => name && !own.includes(processId)).map(({ name }) => name)),
];

/**
 * The programs that record from a microphone, according to the sound server. Recording an output's monitor does not
 * count.
 */
export const parseRecorders = (listed: string): DeviceUser[] => {
  const served = parseServed(listed);
  const microphones = served.filter((device) => device.kind === 'Source' && !isMonitor(device));
  return served.flatMap((recorder) => {
    const name = recorder.property('application.name') ?? recorder.property('application.process.binary');
    const isAtMicrophone = microphones.some(({ index }) => index === Number(recorder.field('Source')));
    if (recorder.kind !== 'Source Output' || !name || !isAtMicrophone) return [];
    return { name, processId: processOf(recorder, served) };
  });
};

/** The processes that have a matching file open. Processes of other users cannot be inspected. */
export const holdersOf = async (file: RegExp): Promise<DeviceUser[]> => {
  const holderIn = async (id: string): Promise<DeviceUser[]> => {
    const descriptors = await readdir(`/proc/${id}/fd`);
    const files = await Promise.all(descriptors.map((fd) => readlink(`/proc/${id}/fd/${fd}`).catch(() => '')));
    if (!files.some((name) => file.test(name))) return [];
    const name = await readlink(`/proc/${id}/exe`).then(basename, () => readFile(`/proc/${id}/comm`, 'utf8'));
    return [{ name: name.trim(), processId: Number(id) }];
  };
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name));
  return (await Promise.all(ids.map((id) => holderIn(id).catch(() => [])))).flat();
};

/** The other programs that are using such a device now. Also empty when this cannot be found out. */
export const listDeviceUsers = async (kind: 'camera' | 'microphone'): Promise<string[]> => {
  try {
    return namesOfOthers(
      kind === 'camera' ? await holdersOf(CAMERA_FILE) : parseRecorders(await askSoundServer('list')),
      ownProcesses(),
    );
  } catch {
    return [];
  }
};
