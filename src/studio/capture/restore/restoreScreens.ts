import type { DesktopSourceName } from '../../../../bridge/devices/desktop';
import { watch } from '../../../store';
import { mediaOwnerIdOf, type ScreenSource } from '../../composition';
import { isAtWork, type Store, type StudioState } from '../../runtime';
import type { OnAir } from '../heldLayers';
import type { Relink } from '../relink';
import type { Screens } from '../screens/createScreens';
import { isWaiting, sharesOfProduction, sharesOfScenes } from '../screens/screenSlots';
import { quotedNames } from './logNames';
import { canBeCaptured, matchScreensToSources, type ScreenMatch, savedIdentityOf } from './matchScreens';

const LOOK_AGAIN_MS = 1500;

type Present = readonly DesktopSourceName[];

/** One layer of each capture: its duplicates get the same one. */
const waitingIn = (shares: readonly ScreenSource[]): ScreenSource[] =>
  shares
    .filter(isWaiting)
    .filter(
      (slot, index, slots) => slots.findIndex((other) => mediaOwnerIdOf(other) === mediaOwnerIdOf(slot)) === index,
    );

const sharedIdsIn = (shares: readonly ScreenSource[]): string[] =>
  shares.flatMap(({ desktopSourceId }) => desktopSourceId ?? []);

const whyWaiting = (slot: ScreenSource, sharedIds: readonly string[]): string => {
  const { name, hint } = savedIdentityOf(slot);
  if (!name && !hint) return 'saved with no name and no id';
  return sharedIds.includes(hint) ? 'that source is already shared' : 'no single source with that name';
};

type Given = {
  store: Store<StudioState>;
  onAir: Pick<OnAir, 'getState'>;
  screens: Pick<Screens, 'isStarting' | 'listDesktopSources' | 'startScreenShare' | 'hasLostWindow'>;
  relink: Pick<Relink, 'startInto'>;
  /** This page goes on with the show of one that has died. */
  isTakingOver?: boolean;
  addLog: (line: string) => void;
};

/**
 * Looks for the screen or window of each waiting share, in all scenes, until it is there. If the match is not clear, the
 * share waits for the operator.
 */
export const createScreenRestore = ({ store, onAir, screens, relink, isTakingOver = false, addLog }: Given) => {
  /** The layers whose waiting is in the log. */
  const told = new Set<string>();
  /** Sources that could not be captured. They are tried again when they have left the desktop and returned. */
  const failed = new Set<string>();
  let isLooking = false;
  let hasToldOfLock = false;
  let isDisposed = false;
  /** Until the show is there again. From then on, `isAtWork` knows. */
  let isResuming = isTakingOver;
  const stopAwaitingShow = watch(store, isAtWork, () => {
    isResuming = false;
  });

  const mustWaitForLock = (): boolean => {
    const isLocked = screens.isStarting();
    if (isLocked && !hasToldOfLock)
      addLog('[restore] a screen capture is already starting; saved screens wait for it to finish');
    hasToldOfLock = isLocked;
    return isLocked;
  };

  /** A page that has just opened does not know yet whether its webinar is open, or its recording goes on. */
  const mayBeWatched = (state: StudioState): boolean =>
    isResuming || isAtWork(state) || (state.system === 'varbinar' && state.remoteProduction === null);

  /**
   * Another window with the same title may show something else, so viewers get it only from the operator. While it is
   * away, it has no tile on the stage of a webinar, but would get one.
   */
  const mayBeSeen = (slot: ScreenSource, { desktopSourceId }: ScreenMatch): boolean => {
    const isShown = onAir
      .getState()
      .composition.screenShares.some((share) => share.visible && mediaOwnerIdOf(share) === mediaOwnerIdOf(slot));
    const isSame = desktopSourceId === slot.desktopSourceIdHint && !screens.hasLostWindow(slot.id);
    return isSame || !isShown || !mayBeWatched(store.getState());
  };

  const matchesIn = (shares: readonly ScreenSource[], present: Present): ScreenMatch[] => {
    const slots = waitingIn(shares);
    return matchScreensToSources(slots, present, sharedIdsIn(shares)).filter((match) =>
      slots.some((slot) => slot.id === match.slotId && mayBeSeen(slot, match)),
    );
  };

  /** The open scene comes first. */
  const nextMatch = (present: Present): ScreenMatch | undefined =>
    sharesOfScenes(store.getState())
      .flatMap((shares) => matchesIn(shares, present))
      .find((match) => !failed.has(match.desktopSourceId) && canBeCaptured(match, present));

  const reopen = async ({ slotId, desktopSourceId, captureKind }: ScreenMatch) => {
    const target = { kind: 'screen', slotId, isRestored: true } as const;
    await relink.startInto(target, () => screens.startScreenShare(desktopSourceId, captureKind));
    const isStillEmpty = sharesOfProduction(store.getState()).some(({ id, unresolved }) => id === slotId && unresolved);
    if (isStillEmpty) failed.add(desktopSourceId);
    addLog(
      isStillEmpty
        ? '[restore] a saved screen source could not be reopened and waits to be reconnected'
        : '[restore] reopened a saved screen source',
    );
  };

  const tellWaiting = (present: Present) => {
    const waiting = sharesOfScenes(store.getState()).flatMap((shares) => {
      const matched = matchesIn(shares, present).map(({ slotId }) => slotId);
      return waitingIn(shares)
        .filter(({ id }) => !matched.includes(id))
        .map((slot) => ({ slot, why: whyWaiting(slot, sharedIdsIn(shares)) }));
    });
    for (const id of told) if (!waiting.some(({ slot }) => slot.id === id)) told.delete(id);
    const news = waiting.filter(({ slot }) => !told.has(slot.id));
    if (news.length === 0) return;
    const saved = quotedNames(news.map(({ slot }) => slot.desktopSourceName));
    // Without the titles of the other windows: they name mails and documents, and others read this log.
    addLog(
      `[restore] ${news.length} screen source(s) could not be matched and wait to be reconnected - saved ${saved}; ${present.length} available`,
    );
    for (const { slot, why } of news) {
      told.add(slot.id);
      const { name, hint } = savedIdentityOf(slot);
      addLog(`[restore] waiting: ${slot.id} name="${name}" id="${hint}" - ${why}`);
    }
  };

  const look = async () => {
    if (mustWaitForLock()) return;
    const present = await screens.listDesktopSources();
    if (isDisposed) return;
    if (present.length === 0)
      return addLog('[restore] the desktop could not be enumerated; saved screens will be tried again');
    for (const id of failed) if (!present.some((source) => source.id === id)) failed.delete(id);
    // Each start takes a moment, in which the scenes may change.
    for (let match = nextMatch(present); match; match = nextMatch(present)) {
      if (isDisposed || mustWaitForLock()) return;
      await reopen(match);
    }
    tellWaiting(present);
  };

  return {
    /** Call this when the layers have changed. It goes on looking while a share waits. */
    restoreSavedScreens: async () => {
      if (isLooking) return;
      isLooking = true;
      while (!isDisposed && sharesOfProduction(store.getState()).some(isWaiting)) {
        await look();
        await new Promise((goOn) => setTimeout(goOn, LOOK_AGAIN_MS));
      }
      isLooking = false;
    },
    dispose: () => {
      isDisposed = true;
      stopAwaitingShow();
    },
  };
};
