import { existsSync } from 'node:fs';
import { basename, delimiter, dirname, extname, isAbsolute, join } from 'node:path';

export type MediaTools = { ffmpegPath: string; ffprobePath: string };

/** Where this program runs, and a function that checks whether a file exists. */
export type Surroundings = {
  platform: NodeJS.Platform;
  env: NodeJS.ProcessEnv;
  appFolder: string;
  executablePath: string;
  workingFolder: string;
  isPackaged: boolean;
  exists: (path: string) => boolean;
};

const DEBIAN_FFMPEG = '/usr/bin/ffmpeg';

const namesOn = (platform: NodeJS.Platform) => {
  if (platform === 'win32') return { folder: 'win', ffmpeg: 'ffmpeg.exe', ffprobe: 'ffprobe.exe' };
  return { folder: platform === 'darwin' ? 'mac' : 'linux', ffmpeg: 'ffmpeg', ffprobe: 'ffprobe' };
};

const setting = (env: NodeJS.ProcessEnv, name: string): string => (env[name] || env[`VITE_${name}`] || '').trim();

/** The folders in which a package may keep the programs, the one for this platform first. */
const bundled = (root: string, platform: NodeJS.Platform): [string, string] => {
  const shared = join(root, 'resources', 'ffmpeg');
  return [join(shared, namesOn(platform).folder), shared];
};

/** Finds FFmpeg. If there is none, this returns the bare name, and the system searches for it. */
export const resolveBinary = (here: Surroundings, tell: (line: string) => void): string => {
  const { platform, appFolder, workingFolder } = here;
  const { ffmpeg } = namesOn(platform);
  const folders = [
    ...(here.isPackaged ? [...bundled(appFolder, platform), bundled(dirname(here.executablePath), platform)[0]] : []),
    ...bundled(workingFolder, platform),
    ...bundled(appFolder, platform),
  ];
  const found = [
    setting(here.env, 'VARNELO_FFMPEG_PATH'),
    ...[...new Set([ffmpeg, 'ffmpeg'])].flatMap((name) => folders.map((folder) => join(folder, name))),
    DEBIAN_FFMPEG,
  ].find((path) => path && here.exists(path));
  if (found) return found;
  const expected = join(bundled(workingFolder, platform)[0], ffmpeg);
  tell(`[ffmpeg:error] FFmpeg binary was not found. Expected development path: ${expected}`);
  return 'ffmpeg';
};

/** Finds the first FFmpeg with its ffprobe. `requested` is a path, or a command to look up in PATH. */
export const resolveRecordingMediaTools = (requested: string, here: Surroundings): MediaTools | undefined => {
  const { platform, env, appFolder } = here;
  const names = namesOn(platform);
  const givenProbe = setting(env, 'VARNELO_FFPROBE_PATH');
  const withProbe = (ffmpegPath: string): MediaTools => ({
    ffmpegPath,
    ffprobePath: isAbsolute(givenProbe) ? givenProbe : join(dirname(ffmpegPath), names.ffprobe),
  });
  const folders = [
    ...bundled(appFolder, platform),
    bundled(dirname(here.executablePath), platform)[0],
    bundled(here.workingFolder, platform)[0],
  ];
  const command = requested && basename(requested) === requested ? requested : names.ffmpeg;
  const commands = platform === 'win32' && !extname(command) ? [command, `${command}.exe`] : [command];
  const programPath = (env.PATH ?? '').split(delimiter).filter(Boolean);
  return [
    ...(isAbsolute(requested) ? [withProbe(requested)] : []),
    ...folders.map((folder) => ({ ffmpegPath: join(folder, names.ffmpeg), ffprobePath: join(folder, names.ffprobe) })),
    ...programPath.flatMap((folder) => commands.map((name) => withProbe(join(folder, name)))),
  ].find(({ ffmpegPath, ffprobePath }) => here.exists(ffmpegPath) && here.exists(ffprobePath));
};

type Given = Pick<Surroundings, 'appFolder' | 'isPackaged'> & { tellPage: (line: string) => void };

/** Searches again each time, because FFmpeg may be installed while the Studio is running. */
export const createFfmpegSearch = ({ tellPage, ...given }: Given): (() => MediaTools | undefined) => {
  const { platform, env, execPath: executablePath } = process;
  const here = { ...given, platform, env, executablePath, workingFolder: process.cwd(), exists: existsSync };
  return () => resolveRecordingMediaTools(resolveBinary(here, tellPage), here);
};
