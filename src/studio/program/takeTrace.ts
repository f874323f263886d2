/*
 * Compares the screens of a TAKE's incoming composition with what the feeds hold, and writes the
 * result as log lines. If a screen is visible and some screen lacks a picture, it also subscribes
 * to the sources and logs later whether the pictures came or the time ran out. At most one such
 * wait is pending: the next trace or dispose ends it through the shared stopWaiting.
 */
import { type Composition, isCompositionEmpty, mediaOwnerIdOf, type ScreenSource } from '../composition';
import type { Feeds } from '../feeds';

const STATIC_SCREEN_BOUND_MS = 3000;
const SILENT_BELOW = 0.002;

type Given = { feeds: Pick<Feeds, 'sources' | 'heldFrame'>; masterLevel: () => number; addLog: (line: string) => void };

/**
 * `nowMs` must come from performance.now(), because the age of a wait is calculated by subtracting
 * it from that clock.
 */
type Take = { incoming: Composition; leaving: Composition; nowMs: number; isSilent: boolean };

/** Logs whether the screens that a TAKE puts on air had a picture. */
export const createTakeTrace = ({ feeds, masterLevel, addLog }: Given) => {
  let stopWaiting = () => {};

  // Accepts undefined, since an empty composition has no first screen; the log then shows -1 for
  // the generation.
  const feedOf = (screen?: ScreenSource) => screen && feeds.sources.getState()[mediaOwnerIdOf(screen)];
  const heldOf = (screen?: ScreenSource) => screen && feeds.heldFrame(mediaOwnerIdOf(screen));
  // The reason doubles as a predicate: undefined means that nothing is lacking. A held frame is
  // checked first, so a screen without frame and feed reports 'no-holder'. With a frame but no
  // feed it reports 'track-ended'.
  const lackOf = (screen: ScreenSource): string | undefined => {
    if (!heldOf(screen)) return 'no-holder';
    return feedOf(screen)?.track.readyState === 'live' ? undefined : 'track-ended';
  };
  const idsOf = (screens: readonly ScreenSource[]) => screens.map(({ id }) => id).join(',');

  const waitForPictures = (screens: readonly ScreenSource[], epoch: number) => {
    const leave = feeds.sources.subscribe(() => {
      if (screens.some(lackOf)) return;
      stopWaiting();
      const now = performance.now();
      addLog(
        `[av-transition] mode-promoted from=fresh-source-frame to=qualified-held-frame sourceId=${idsOf(screens)} ` +
          `atMs=${Math.round(now)} gateAgeMs=${Math.round(now - epoch)} trigger=accepted-frame`,
      );
    });
    const bound = setTimeout(() => {
      stopWaiting();
      addLog(
        `[av-transition] static-prep-timeout epoch=${epoch} boundMs=${STATIC_SCREEN_BOUND_MS} - bootstrap qualification ` +
          'did not complete; releasing on next routed PCM quantum (silent allowed), source=fresh-source-frame.',
      );
    }, STATIC_SCREEN_BOUND_MS);
    // Ends the subscription and the timer together, so that a wait logs one outcome, never both.
    stopWaiting = () => {
      leave();
      clearTimeout(bound);
    };
  };

  return {
    trace: ({ incoming, leaving, nowMs, isSilent }: Take) => {
      const log = isSilent ? () => {} : addLog;
      const screens = incoming.screenShares;
      const visible = screens.filter((screen) => screen.visible !== false);
      const lacking = screens.filter(lackOf);
      // Without screens nothing is lacking either, so the length check keeps an empty composition
      // from counting as qualified.
      const mode = screens.length > 0 && lacking.length === 0 ? 'qualified-held-frame' : 'fresh-source-frame';

      // Must come before a new wait begins, which overwrites stopWaiting and would leave the old
      // subscription and timer running.
      stopWaiting();
      for (const screen of lacking)
        log(`[av-transition] held-frame-unavailable sourceId=${screen.id} reason=${lackOf(screen)}`);
      if (visible.length > 0 && lacking.length > 0) {
        log(
          `[av-transition] readiness=preparing-static-screen targetSourceIds=[${idsOf(screens)}] boundMs=${STATIC_SCREEN_BOUND_MS}`,
        );
        waitForPictures(screens, nowMs);
      }

      // The held-frame fields describe the first screen only, even if the TAKE has several.
      const held = heldOf(screens[0]);
      const at = Math.round(nowMs);
      log(`[av-transition] takeRequestedAt=${at} transitionEpoch=${nowMs} audioRouteCommittedAtMs=${at}`);
      log(
        `[av-transition] targetVideoSourceMode=${mode} heldFrameQualified=${!!held} ` +
          `heldFrameGeneration=${held?.generation ?? -1} activeGeneration=${feedOf(screens[0])?.generation ?? -1} ` +
          `heldFrameTimestampUs=${held?.timestampUs ?? -1}`,
      );
      log(
        `[av-transition] targetProgramSourceIds=[${idsOf(screens)}] targetAudioSourceIds=[${idsOf(visible)}] ` +
          `audioRouteActivated=true masterWasSilentAtTake=${masterLevel() < SILENT_BELOW} ` +
          `outgoingProgramEmpty=${isCompositionEmpty(leaving)} transitionGateActive=${visible.length > 0}`,
      );
    },
    dispose: () => stopWaiting(),
  };
};
export type TakeTrace = ReturnType<typeof createTakeTrace>;
