/*
 * Checks the search for FFmpeg and ffprobe on an imaginary computer, so no real file is touched.
 * `search` describes that computer by a list of existing files, hands the result of
 * `resolveBinary` to `resolveRecordingMediaTools`, as `createFfmpegSearch` does, and returns the
 * pair together with the messages.
 */
import { expect, test } from 'vitest';
import { resolveBinary, resolveRecordingMediaTools, type Surroundings } from './search';

const search = (files: string[], env: NodeJS.ProcessEnv = {}) => {
  const told: string[] = [];
  // The double colon in PATH leaves an empty entry, which the search has to skip.
  const here: Surroundings = {
    platform: 'linux',
    env: { PATH: '/first::/second', ...env },
    appFolder: '/app',
    executablePath: '/node/node',
    workingFolder: '/here',
    isPackaged: false,
    exists: (path) => files.includes(path),
  };
  const tools = resolveRecordingMediaTools(
    resolveBinary(here, (line) => told.push(line)),
    here,
  );
  // Stays undefined when there is no whole pair, which one case expects.
  return { found: tools && [tools.ffmpegPath, tools.ffprobePath], told };
};
const pairIn = (folder: string) => [`${folder}/ffmpeg`, `${folder}/ffprobe`];
const DEBIAN = pairIn('/usr/bin');
const BUNDLED = pairIn('/app/resources/ffmpeg/linux');

test.each([
  ["Debian's, though it is not on the path", DEBIAN, {}, DEBIAN],
  ["the bundled one before the system's", [...DEBIAN, ...BUNDLED], {}, BUNDLED],
  ['the named one before all', [...BUNDLED, ...pairIn('/own')], { VARNELO_FFMPEG_PATH: '/own/ffmpeg' }, pairIn('/own')],
  ['another when the named one is gone', DEBIAN, { VARNELO_FFMPEG_PATH: '/own/ffmpeg' }, DEBIAN],
  ['a named ffprobe', ['/usr/bin/ffmpeg', '/own/p'], { VITE_VARNELO_FFPROBE_PATH: ' /own/p ' }, [DEBIAN[0], '/own/p']],
  ['only a whole pair on the path', ['/first/ffmpeg', ...pairIn('/second')], {}, pairIn('/second')],
  ['nothing without ffprobe', ['/usr/bin/ffmpeg'], {}, undefined],
])('the search finds %s', (_name, files, env, expected) => {
  expect(search(files, env).found).toEqual(expected);
});

test('a missing FFmpeg is reported with the expected path', () => {
  // The message names the folder under `/here`, the working folder, although folders under `/app`
  // are searched as well.
  expect(search([]).told).toEqual([expect.stringMatching(/not found.*: \/here\/resources\/ffmpeg\/linux\/ffmpeg$/)]);
});
