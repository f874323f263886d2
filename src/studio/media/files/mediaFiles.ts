import type { MediaKind } from '../../../../bridge/media/media';

const VIDEO = ['mp4', 'm4v', 'ts', 'mov', 'mxf', 'flv', 'mkv', 'avi', 'webm'];
const AUDIO = ['mp3', 'ogg', 'aac', 'wav'];
const UNDECODABLE = ['mxf', 'flv', 'mkv', 'avi', 'ts'];

const lastPart = (path: string): string => path.split(/[/\\]/).at(-1) ?? '';

export const mediaFileName = (path: string): string => lastPart(path.trim()) || path.trim();

/** In lower case, without the dot. A name like ".hidden" has no extension. */
export const extensionOf = (path: string): string => {
  const name = lastPart(path);
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : '';
};

export const mediaKindForFile = (path: string): MediaKind | undefined => {
  const extension = extensionOf(path);
  if (VIDEO.includes(extension)) return 'video';
  return AUDIO.includes(extension) ? 'audio' : undefined;
};

export type MediaRefusal = {
  ok: false;
  reason: 'wrong-kind' | 'not-media' | 'container' | 'codec';
  message: string;
};

/** Judges a file by its name alone. `validateMediaFile` also looks inside. */
export const refuseByName = (path: string, expected?: MediaKind): MediaRefusal | undefined => {
  const extension = extensionOf(path);
  const kind = mediaKindForFile(path);
  const refusal = (reason: MediaRefusal['reason'], message: string) => ({ ok: false, reason, message }) as const;
  if (kind && expected && kind !== expected)
    return refusal(
      'wrong-kind',
      expected === 'video'
        ? `.${extension} is an audio file. Add it with "Audio file".`
        : `.${extension} is a video format. Choose an audio file for an audio source.`,
    );
  if (!kind)
    return refusal(
      'not-media',
      extension
        ? `.${extension} is not a media format Studio can use.`
        : 'That file has no media extension Studio recognizes.',
    );
  if (UNDECODABLE.includes(extension))
    return refusal(
      'container',
      `.${extension} files cannot be decoded here. Convert the file to MP4 (H.264 + AAC) or WebM and add it again.`,
    );
  return undefined;
};

/** `code` is a media element's: 1 aborted, 2 not read, 3 not decoded, 4 not supported. */
export const mediaErrorMessage = (code: number, path = ''): string => {
  const name = mediaFileName(path) || 'That file';
  switch (code) {
    case 1:
      return `${name} could not be opened - loading it was interrupted.`;
    case 2:
      return `${name} could not be read from disk.`;
    case 3:
      return `${name} could not be decoded. Its format is recognized but this build has no decoder for the codec inside it. Convert it to MP4 (H.264 + AAC) or WebM.`;
    case 4:
      return `${name} is not a format this build can play. Convert it to MP4 (H.264 + AAC) or WebM and add it again.`;
    default:
      return `${name} could not be played.`;
  }
};

const quoted = (path: string): string => `'${path.replaceAll("'", "'\\''")}'`;

/**
 * Of a file whose type is fine, and whose codec is not. The command works in a terminal in any folder. It removes the
 * mark of HDR, because the browser shows films with it far too dark.
 */
export const codecMessage = (path: string): string => {
  const message = mediaErrorMessage(3, path);
  if (mediaKindForFile(path) !== 'video') return message;
  const converted = `${path.slice(0, -extensionOf(path).length - 1)} converted.mp4`;
  return `${message}\n\nMany phones film like this. To convert it, type in a terminal:\nffmpeg -i ${quoted(path)} -vf setparams=color_trc=bt709 ${quoted(converted)}`;
};

export const missingMessage = (path: string): string =>
  `${mediaFileName(path)} is no longer at its saved location. Relink it to point this source at the file. If its disk was unplugged, plug it in again, then press Play.`;

/** "2.1 GB", "340 MB" or "12 KB"; empty for an unknown size. */
export const formatFileSize = (bytes = 0): string => {
  if (!(bytes > 0)) return '';
  if (bytes >= 1024 ** 3) return `${(bytes / 1024 ** 3).toFixed(1)} GB`;
  if (bytes >= 1024 ** 2) return `${Math.round(bytes / 1024 ** 2)} MB`;
  return `${Math.max(1, Math.round(bytes / 1024))} KB`;
};
