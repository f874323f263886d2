/*
 * Answers the questions of a source picker: what can be shared, how it looks now, and which source
 * is to be captured next. Listings share one flight, so that only one runs at a time, and stills
 * have another, so a still and a listing do not block each other. Preparing a source looks it up
 * again and leaves a grant in `grants`, which a later display request consumes. Failures are
 * logged and come back as an empty list or a reason, not as an exception.
 */
import {
  type CaptureRequest,
  type DesktopSourceName,
  type DesktopStill,
  type PickerSource,
  type PreparedCapture,
  type StillRequest,
  sourceTypeOf,
} from '../../bridge/devices/desktop';
import { messageOf } from '../../bridge/reading';
import type { Desktop, DesktopQuestion, DesktopSource } from '../../shell/index';
import type { CaptureGrantStore } from './captureGrants';
import { type CaptureLog, createFlight, withLookupDeadline } from './lookups';
import { createPickerThumbnails } from './pickerThumbnails';

/**
 * `isHidden` is false unless the shell states it, and the type is derived from the id alone.
 */
const nameOf = ({ id, name, isHidden = false }: DesktopSource): DesktopSourceName => ({
  id,
  name,
  type: sourceTypeOf(id),
  isHidden,
});
const pickerSourceOf = (source: DesktopSource): PickerSource => ({
  ...nameOf(source),
  thumbnail: source.thumbnail?.dataUrl ?? '',
  appIcon: source.icon?.dataUrl ?? '',
});
/**
 * Keeps a side between 16 and 4096 whole pixels. Zero, a missing value or text that is no number
 * gives the usual size, so 0 with a usual 1920 gives 1920, while 5000 gives 4096 and -5 gives 16.
 */
const stillSide = (wanted: number, usual: number): number =>
  Math.min(4096, Math.max(16, Math.round(Number(wanted) || usual)));

type Given = { desktop: Pick<Desktop, 'list' | 'openStills'>; grants: CaptureGrantStore; log: CaptureLog };

/**
 * Lists the screens and windows that can be shared, and prepares the capture of a chosen one. An empty list means "ask
 * again", not that there are none.
 */
export const createDesktopSources = ({ desktop, grants, log }: Given) => {
  const enumeration = createFlight();
  const still = createFlight();
  const thumbnails = createPickerThumbnails(desktop);
  // Filled by `prepare` and handed out, so that others can tell which display a shared screen id
  // belongs to. Entries stay after the capture ends.
  const screenSourceDisplayIds = new Map<string, string>();
  let requestSeq = 0;

  const enumerate = async (name: string, what: string, list: (tag: string) => Promise<DesktopSource[]>) => {
    const tag = `[${name} req=${++requestSeq}]`;
    // Nothing is awaited between this check and the mark that `during` sets, so two calls cannot
    // both get through. The second one gets an empty list at once instead of waiting.
    if (enumeration.inFlight()) {
      log.warn(`${tag} rejected: another enumeration is already in flight`);
      return [];
    }
    try {
      // The `await` is needed here: without it, a failed listing would skip the `catch` below and
      // reach the caller as a rejection.
      return await enumeration.during(() => list(tag));
    } catch (error) {
      log.warn(`${tag} ${what} failed: ${messageOf(error)}`);
      return [];
    }
  };

  // Asks the shell for a single id, but still compares the ids of the answer, so that a different
  // source is never taken for the wanted one. `pictures` adds a thumbnail size when a still is
  // needed.
  const find = async (sourceId: string, timedOut: string, pictures: Partial<DesktopQuestion> = {}) => {
    const question = { types: [sourceTypeOf(sourceId)], onlyId: sourceId, ...pictures };
    return (await withLookupDeadline(desktop.list(question), timedOut)).find(({ id }) => id === sourceId);
  };

  return {
    enumeration,
    screenSourceDisplayIds,

    getSources: async (): Promise<PickerSource[]> => {
      const listAfresh = async (tag: string) => {
        log.info(`${tag} enumeration started (screen+window)`);
        // The earlier thumbnails are closed first, so that a newly opened picker starts from a
        // fresh listing. `refreshSources` skips this step and goes on with the open ones.
        thumbnails.close();
        const sources = await thumbnails.list();
        log.info(`${tag} enumeration completed (${sources.length} source(s))`);
        return sources;
      };
      return (await enumerate('desktop-sources', 'enumeration', listAfresh)).map(pickerSourceOf);
    },

    /** Called every second, so only failures are logged. */
    refreshSources: async (): Promise<PickerSource[]> => {
      // Returns before `during`, which would otherwise take over the mark of the running listing.
      if (enumeration.inFlight()) return [];
      try {
        return (await enumeration.during(thumbnails.list)).map(pickerSourceOf);
      } catch (error) {
        log.warn(`[desktop-sources] refresh failed: ${messageOf(error)}`);
        return [];
      }
    },

    /** A request for thumbnails that are no longer needed must not keep the next picker from getting its list. */
    releaseSources: () => {
      thumbnails.close();
      enumeration.reset();
    },

    /** Called repeatedly while a saved window is minimised, so only failures are logged. */
    listSourceNames: async () => {
      const list = () => withLookupDeadline(desktop.list({ types: ['screen', 'window'] }), 'source lookup timed out');
      return (await enumerate('desktop-source-names', 'light enumeration', list)).map(nameOf);
    },

    prepare: async (request: CaptureRequest): Promise<PreparedCapture> => {
      const { sourceId, requestId, generation } = request;
      if (!sourceId) return { ok: false, reason: 'missing sourceId' };
      const tag = `[prepare-source ${requestId} gen=${generation}]`;
      // The old grant is dropped before the lookup, not after it. If the lookup then fails, no
      // capture can use the source that was chosen earlier.
      if (grants.clear()) log.warn(`${tag} replaced a previous unconsumed grant`);
      log.info(`${tag} source lookup started sourceId=${sourceId}`);
      try {
        const source = await find(sourceId, 'source lookup timed out');
        if (!source) {
          log.warn(`${tag} source not found (closed/disconnected?) sourceId=${sourceId}`);
          return { ok: false, reason: 'source not found' };
        }
        // The lifetime starts here, after the lookup, so a slow lookup does not shorten it. With
        // the default of 20000 ms, a grant made at 5000 still counts at 25000, but not at 25001.
        grants.prepare({ sourceId, requestId, generation, source });
        // Windows have no entry. An unknown display is stored as an empty string, which
        // `mirroredSources` treats like a missing entry: the screen counts as showing the Studio.
        if (sourceTypeOf(sourceId) === 'screen') screenSourceDisplayIds.set(sourceId, source.displayId ?? '');
        log.info(`${tag} grant prepared sourceId=${sourceId}`);
        return { ok: true };
      } catch (error) {
        log.warn(`${tag} lookup failed: ${messageOf(error)}`);
        return { ok: false, reason: messageOf(error, 'lookup failed') };
      }
    },

    takeStill: async (request: StillRequest): Promise<DesktopStill> => {
      const { sourceId } = request;
      if (!sourceId) return { ok: false, reason: 'missing sourceId' };
      const tag = '[bootstrap-snapshot]';
      if (still.inFlight()) {
        log.warn(`${tag} rejected: another snapshot is already in flight sourceId=${sourceId}`);
        return { ok: false, reason: 'snapshot already in flight' };
      }
      const size = { width: stillSide(request.width, 1920), height: stillSide(request.height, 1080) };
      log.info(`${tag} lookup started sourceId=${sourceId} requestedSize=${size.width}x${size.height}`);
      try {
        const source = await still.during(() => find(sourceId, 'snapshot lookup timed out', { thumbnailSize: size }));
        // A source that was found but has no picture is refused as well, since the still is the
        // only thing asked for.
        if (!source?.thumbnail) {
          log.warn(`${tag} source not found or empty thumbnail sourceId=${sourceId}`);
          return { ok: false, reason: 'source not found or empty thumbnail' };
        }
        log.info(`${tag} captured sourceId=${sourceId} size=${source.thumbnail.width}x${source.thumbnail.height}`);
        return { ok: true, ...source.thumbnail };
      } catch (error) {
        log.warn(`${tag} lookup failed sourceId=${sourceId}: ${messageOf(error)}`);
        return { ok: false, reason: messageOf(error, 'lookup failed') };
      }
    },
  };
};
