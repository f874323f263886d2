import { createReadStream } from 'node:fs';
import { open } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import type { PageAnswer, PageHandler, PageRequest } from '../../shell/index';
import type { HostLog } from '../hostLog/hostLog';
import { regularFile } from './ordinaryFiles';

/** Local files are stored as "vn-media://local/" and the encoded path, no matter how they are served. */
export const LOCAL_FILE_SCHEME = 'vn-media';

/** The file types in the dialogs. The page has the same lists. */
export const MEDIA_FILE_EXTENSIONS = {
  video: ['mp4', 'm4v', 'ts', 'mov', 'mxf', 'flv', 'mkv', 'avi', 'webm'],
  audio: ['mp3', 'ogg', 'aac', 'wav'],
} as const;
export const IMAGE_FILE_EXTENSIONS = ['png', 'jpg', 'jpeg', 'webp', 'gif'] as const;
/** The file type of a LUT. */
export const COLOUR_TABLE_EXTENSION = 'cube';

const SERVABLE_EXTENSIONS = new Set<string>([
  ...MEDIA_FILE_EXTENSIONS.video,
  ...MEDIA_FILE_EXTENSIONS.audio,
  ...IMAGE_FILE_EXTENSIONS,
  COLOUR_TABLE_EXTENSION,
]);
const MIME_BY_EXTENSION: Record<string, string> = {
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  mov: 'video/quicktime',
  webm: 'video/webm',
  gif: 'image/gif',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  mp3: 'audio/mpeg',
  ogg: 'audio/ogg',
  [COLOUR_TABLE_EXTENSION]: 'text/plain',
  aac: 'audio/aac',
  wav: 'audio/wav',
};

/** The path is a single encoded component. Anything after an unencoded "/" does not belong to it. */
export const localFilePath = (requested: string): string | undefined => {
  const component = requested.replace(/^\/+/, '').split('/')[0];
  if (!component) return undefined;
  try {
    return decodeURIComponent(component);
  } catch {
    return undefined;
  }
};

const extensionOf = (path: string) => path.match(/\.([^./\\]+)$/)?.[1]?.toLowerCase() ?? '';

export const isServableLocalFile = (path: string): boolean => SERVABLE_EXTENSIONS.has(extensionOf(path));

/**
 * Ordinary elements need no headers, and foreign pages are refused (`undefined`). The origin in the answer lets a
 * canvas read the picture.
 */
export const corsHeadersFor = (origin = '', allowed: readonly string[]): Record<string, string> | undefined => {
  const asking = origin.trim();
  if (!asking) return {};
  if (!allowed.includes(asking)) return undefined;
  return {
    'Access-Control-Allow-Origin': asking,
    'Access-Control-Allow-Headers': 'Range',
    'Access-Control-Expose-Headers': 'Content-Length, Content-Range, Accept-Ranges',
    Vary: 'Origin',
  };
};

export const parseByteRange = (header = '', size: number): { start: number; end: number } | undefined => {
  const [, first, last] = header.trim().match(/^bytes=(\d*)-(\d*)$/) ?? [];
  if (size === 0 || (!first && !last)) return undefined;
  if (!first) {
    const length = Math.min(Number(last), size);
    return length > 0 ? { start: size - length, end: size - 1 } : undefined;
  }
  const start = Number(first);
  const end = last ? Math.min(Number(last), size - 1) : size - 1;
  return start < size && end >= start ? { start, end } : undefined;
};

/**
 * Media elements read ahead, stop in the middle of a long answer, and keep the connection open. The browser has only
 * six connections for everything that a page loads. After a short answer, the element requests the rest when it needs
 * it. With answers shorter than this, videos stutter on a busy computer.
 */
const ELEMENTS = ['audio', 'video'];
const ELEMENT_GETS_BYTES = 2 ** 22;
const READS_BYTES = 2 ** 18;

const NOT_FOUND: PageAnswer = { status: 404, body: 'Not found' };

/** A copy's name begins with the time of copying, so it stays unique wherever the library's folder is moved. */
const inLibrary = (path: string, assetsDir: string): string =>
  basename(dirname(path)) === basename(assetsDir) ? join(assetsDir, basename(path)) : path;

/** Serves media and pictures from anywhere on the computer, and nothing else. */
export const createLocalMediaHandler = (
  log: HostLog,
  allowedOrigins: readonly string[],
  assetsDir: () => string,
): PageHandler => {
  return async ({ path: requested, headers }: PageRequest): Promise<PageAnswer> => {
    const named = localFilePath(requested);
    // The type is checked first, so that nobody can find out whether other files exist.
    if (!named || !isServableLocalFile(named)) return NOT_FOUND;
    const corsHeaders = corsHeadersFor(headers.origin, allowedOrigins);
    if (!corsHeaders) return { status: 403, body: 'Forbidden' };
    const path = (await regularFile(named)) ? named : inLibrary(named, assetsDir());
    const stats = await regularFile(path);
    if (!stats) return NOT_FOUND;

    const range = parseByteRange(headers.range, stats.size);
    const isForElement = range && ELEMENTS.includes(String(headers['sec-fetch-dest']));
    const start = range?.start ?? 0;
    const asked = range?.end ?? stats.size - 1;
    const end = isForElement ? Math.min(asked, start + ELEMENT_GETS_BYTES - 1) : asked;
    const answerHeaders = {
      ...corsHeaders,
      'Content-Type': MIME_BY_EXTENSION[extensionOf(path)] ?? 'application/octet-stream',
      'Content-Length': end - start + 1,
      'Accept-Ranges': 'bytes',
      ...(range && { 'Content-Range': `bytes ${start}-${end}/${stats.size}` }),
    };
    if (stats.size === 0) return { status: 200, headers: answerHeaders };
    try {
      const file = await open(path);
      return {
        status: range ? 206 : 200,
        headers: answerHeaders,
        body: createReadStream('', { fd: file, start, end, highWaterMark: READS_BYTES }),
      };
    } catch (error) {
      log.warn('local-file', `[${LOCAL_FILE_SCHEME}] could not read ${path}: ${(error as Error).message}`);
      return { status: 500, body: 'Not readable' };
    }
  };
};
