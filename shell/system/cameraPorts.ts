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
  const files = await readdir(folder).catch(() => []);
  const listed = await Promise.all(
    files
      .sort((one, other) => one.localeCompare(other, 'en', { numeric: true }))
      .map(async (file): Promise<{ file: string; camera: PluggedCamera }[]> => {
        const device = join(folder, file, 'device');
        const port = await readlink(device).then(basename, () => '');
        if (!port) return [];
        const name = (await textIn(join(device, 'interface'))) || (await textIn(join(folder, file, 'name')));
        // Not joined: `..` leads from the port, where the link ends, to the whole device.
        const [vendor, product] = await Promise.all(
          ['idVendor', 'idProduct'].map((id) => textIn(`${device}/../${id}`)),
        );
        const label = vendor && product ? `${name} (${vendor}:${product})` : name;
        return [{ file, camera: { kind: 'videoinput', label, port } }];
      }),
  );
  // A camera has one more file for its metadata, with the next number. Browsers do not list it.
  const isSame = (one: PluggedCamera, other: PluggedCamera) => one.label === other.label && one.port === other.port;
  const pictures = listed
    .flat()
    .filter(({ camera }, index, all) => all.findIndex((other) => isSame(other.camera, camera)) === index);
  // Chromium sorts the files of the pictures as text: 10 comes before 2.
  return pictures.sort((one, other) => (one.file < other.file ? -1 : 1)).map(({ camera }) => camera);
};
