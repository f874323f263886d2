/*
 * Decides what a page gets when it asks for a display, and turns the decision into an address for
 * the capture. A request with sound leads to the first listed screen, while one without sound uses
 * up the prepared grant or is refused. Both paths end in a `Decision`, whose `how` goes to the log
 * and, without a source, back to the page as the reason. Only then is the shell asked to capture.
 */
import type { DisplayMedia } from '../../bridge/devices/desktop';
import { messageOf } from '../../bridge/reading';
import type { Desktop, DesktopSource } from '../../shell/index';
import { type CaptureGrantStore, routeDisplayMediaRequest } from './captureGrants';
import {
  type CaptureLog,
  createFlight,
  DISPLAY_MEDIA_LOOKUP_DEADLINE_MS,
  LookupTimeout,
  withLookupDeadline,
} from './lookups';

type Given = { desktop: Pick<Desktop, 'list' | 'capture'>; grants: CaptureGrantStore; origin: string; log: CaptureLog };
/** Without a source, the request is refused. */
type Decision = { how: string; source?: DesktopSource };

/**
 * Answers a page that asks for the picture of a screen or window. Each step is logged, so that the log shows where it
 * hangs.
 */
export const createDisplayMediaHandler = ({ desktop, grants, origin, log }: Given) => {
  // Covers only the screen lookup. A prepared grant brings its source along and needs no lookup,
  // so it is served even while one is running.
  const lookup = createFlight();
  let requestSeq = 0;

  const firstScreen = async (tag: string): Promise<Decision> => {
    if (lookup.inFlight()) return { how: 'denied-busy (another lookup in flight)' };
    log.info(`${tag} screen lookup started`);
    try {
      // When the deadline of 8000 ms passes, `during` ends as well and clears the mark. The next
      // request can then start a new lookup although the old one may still hang.
      const screens = await lookup.during(() => withLookupDeadline(desktop.list({ types: ['screen'] }), 'timed out'));
      log.info(`${tag} screen lookup found ${screens.length} source(s)`);
      // The order is the shell's: of three screens, the first is granted. An empty list leaves
      // `source` undefined, which is a refusal.
      const [source] = screens;
      return source ? { how: `granted video=${source.id}`, source } : { how: 'denied-no-source' };
    } catch (error) {
      if (error instanceof LookupTimeout) {
        const limit = DISPLAY_MEDIA_LOOKUP_DEADLINE_MS;
        log.warn(`${tag} screen lookup exceeded ${limit} ms - request refused, capture request context reset`);
        return { how: 'denied-timeout' };
      }
      log.warn(`${tag} screen lookup failed: ${messageOf(error)}`);
      return { how: 'denied-error' };
    }
  };

  const decide = async (tag: string, audioRequested: boolean): Promise<Decision> => {
    // This call already removes the grant when there is no sound. If the capture fails afterwards,
    // the source has to be prepared again.
    const route = routeDisplayMediaRequest({ audioRequested }, grants);
    if (route.kind === 'loopback') return firstScreen(tag);
    if (route.kind === 'deny') return { how: `denied (${route.reason})` };
    const { requestId, generation, sourceId, source } = route.grant;
    log.info(`${tag} consuming prepared grant requestId=${requestId} gen=${generation} sourceId=${sourceId}`);
    return { how: `granted prepared video sourceId=${sourceId} (no audio)`, source };
  };

  return {
    lookup,
    request: async (request: { audioRequested?: boolean }): Promise<DisplayMedia> => {
      const tag = `[display-media req=${++requestSeq}]`;
      // Only a literal `true` counts as asking for sound, so a missing flag leads to the grant.
      const audioRequested = request.audioRequested === true;
      log.info(`${tag} handler invoked (audioRequested=${audioRequested} inFlight=${lookup.inFlight()})`);
      const { how, source } = await decide(tag, audioRequested);
      log.info(`${tag} responded ${how}`);
      if (!source) return { ok: false, reason: how };
      try {
        // A failure can show in two ways: the callback only writes to the log, while a rejected
        // promise becomes a refusal with its message.
        const address = await desktop.capture(source, origin, (reason) => log.warn(`${tag} capture failed: ${reason}`));
        return { ok: true, address };
      } catch (error) {
        return { ok: false, reason: messageOf(error, 'lookup failed') };
      }
    },
  };
};
