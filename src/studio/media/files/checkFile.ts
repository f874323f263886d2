/*
 * Decides whether a file can be added, and gives either its metadata or a refusal with a message
 * for the user. The name is judged first, so a file refused by its name is never opened. After
 * that a reader inspects the tracks, and its finding is turned into metadata or text.
 */
import type { MediaKind } from '../../../../bridge/media/media';
import type { MediaMetadata } from '../../composition';
import type { Inspection } from '../reader/inspectFile';
import { addressOf, readFile } from '../reader/readFile';
import {
  codecMessage,
  extensionOf,
  type MediaRefusal,
  mediaErrorMessage,
  mediaFileName,
  mediaKindForFile,
  refuseByName,
} from './mediaFiles';

type Failure = Exclude<Inspection['found'], 'media'>;
const messageFor = (path: string, found: Failure): string => {
  switch (found) {
    case 'undecodable':
      return codecMessage(path);
    case 'unknown-format':
      return mediaErrorMessage(4, path);
    case 'unreadable':
      return mediaErrorMessage(2, path);
    case 'incomplete':
      return `${mediaFileName(path)} is not complete. Copy or download it again.`;
    case 'no-picture':
      return `${mediaFileName(path)} has no picture. Convert it to MP3 or WAV and add it as an audio file.`;
  }
};

/** Reads the tracks of a file. */
export const inspectMediaFile = async (path: string, kind: MediaKind): Promise<Inspection> => {
  // Stands if the read ends without an `inspected` message, so the caller still gets a finding.
  let inspection: Inspection = { found: 'unreadable' };
  await readFile({ kind: 'inspect', address: addressOf(path), as: kind }, (news) => {
    if (news.kind === 'inspected') inspection = news.inspection;
  });
  return inspection;
};

/** Checks whether a file can be played here, first by its name, then by its tracks. */
export const validateMediaFile = async (
  path: string,
  expected?: MediaKind,
  inspect = inspectMediaFile,
): Promise<{ ok: true; metadata: MediaMetadata } | MediaRefusal> => {
  const refusal = refuseByName(path, expected);
  if (refusal) return refusal;
  // A name without a known kind was refused above, so the fallback only satisfies the type.
  const inspection = await inspect(path, mediaKindForFile(path) ?? 'video');
  // Each failed inspection has the reason `codec`, even an unreadable file. Only the message tells
  // them apart.
  if (inspection.found !== 'media') return { ok: false, reason: 'codec', message: messageFor(path, inspection.found) };
  return {
    ok: true,
    metadata: { ...inspection.metadata, fileName: mediaFileName(path), container: extensionOf(path) },
  };
};
