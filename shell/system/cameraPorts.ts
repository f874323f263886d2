import { readdir, readFile, readlink } from 'node:fs/promises';
import { basename, join } from 'node:path';

export type PluggedCamera = { kind: 'videoinput'; label: string; port: string };

const textIn = (file: string): Promise<string> =>
  readFile(file, 'utf8').then(
    (text) => text.trim(),
    () => '',
  );

/** The cameras by the names that Chromium gives them, and in its order. Virtual cameras have no port. */
export const listCameraPorts = async (folder = '/sys/class/video4linux'): Promise<PluggedCamera[]> => {
  const files = (await readdir(folder).catch(() => [])).sort();
  const listed = await Promise.all(
    files.map(async (file): Promise<PluggedCamera[]> => {
      const device = join(folder, file, 'device');
      const port = await readlink(device).then(basename, () => '');
      if (!port) return [];
      const name = (await textIn(join(device, 'interface'))) || (await textIn(join(folder, file, 'name')));
      // Not joined: `..` leads from the port, where the link ends, to the whole device.
      const [vendor, product] = await Promise.all(['idVendor', 'idProduct'].map((id) => textIn(`${device}/../${id}`)));
      return [{ kind: 'videoinput', label: vendor && product ? `${name} (${vendor}:${product})` : name, port }];
    }),
  );
  // A camera has one more file for its metadata, which browsers do not list.
  const cameras = listed.flat();
  return cameras.filter(
    ({ label, port }, index) => cameras.findIndex((other) => other.label === label && other.port === port) === index,
  );
};
