import { type DesktopSourceName, isScreenId } from '../../../../bridge/devices/desktop';
import { mediaOwnerIdOf, type ScreenSource } from '../../composition';
import type { Store, StudioState } from '../../runtime';
import type { CanvasActions } from '../../scenes';
import type { OnAir } from '../heldLayers';
import type { Relink } from '../relink';
import type { Screens } from '../screens/createScreens';
import { sharesOfProduction } from '../screens/screenSlots';
import { quotedNames } from './logNames';
import { matchScreensToSources, type ScreenMatch, savedIdentityOf, screensNoLongerOnDesktop } from './matchScreens';

const TRY_AGAIN_MS = 1500;

const whyWaiting = (slot: ScreenSource, sharedIds: readonly string[]): string => {
  const { name, hint } = savedIdentityOf(slot);
  if (!name && !hint) return 'saved with no name and no id';
  return sharedIds.includes(hint) ? 'that source is already shared' : 'no single source with that name';
};

/** A minimized window has no picture until it is opened. */
const isHidden = ({ desktopSourceId }: ScreenMatch, present: readonly DesktopSourceName[]): boolean =>
  present.some((source) => source.id === desktopSourceId && source.isHidden);

const mayBeFilled = ({ unresolved, waitsForChoice }: ScreenSource) => unresolved && !waitsForChoice;

/** One layer of each capture: its duplicates get the same one. */
const oneOfEachOwner = (slots: readonly ScreenSource[]): ScreenSource[] =>
  slots.filter((slot) => slots.find((other) => mediaOwnerIdOf(other) === mediaOwnerIdOf(slot)) === slot);

type Given = {
  store: Store<StudioState>;
  onAir: Pick<OnAir, 'getState'>;
  screens: Pick<Screens, 'isStarting' | 'listDesktopSources' | 'startScreenShare'>;
  layers: Pick<CanvasActions, 'removeScreenShareSource'>;
  relink: Pick<Relink, 'startInto'>;
  addLog: (line: string) => void;
};

/**
 * Finds the screen or window of each saved share on the canvas or on Vero, once. If the match is not clear, the share
 * waits for the operator.
 */
export const createScreenRestore = ({ store, onAir, screens, layers, relink, addLog }: Given) => {
  const attempted = new Set<string>();
  /** Tried again when their scene comes to the canvas. */
  const attemptedOnAir = new Set<string>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isRunning = false;
  let hasToldOfLock = false;
  let isDisposed = false;

  const waitingSlots = () => store.getState().screenShares.filter(mayBeFilled);
  const dueSlots = () => waitingSlots().filter(({ id }) => !attempted.has(id));
  const isWaiting = (slotId: string) => waitingSlots().some(({ id }) => id === slotId);
  const dueOnAir = () => {
    const state = store.getState();
    const shown = onAir.getState().composition.screenShares.map(({ id }) => id);
    const isOnCanvas = (slotId: string) => state.screenShares.some(({ id }) => id === slotId);
    return sharesOfProduction(state).filter(
      (share) =>
        mayBeFilled(share) && shown.includes(share.id) && !isOnCanvas(share.id) && !attemptedOnAir.has(share.id),
    );
  };

  const mustWaitForLock = (): boolean => {
    const isLocked = screens.isStarting();
    if (isLocked && !hasToldOfLock)
      addLog('[restore] a screen capture is already starting; saved screens wait for it to finish');
    hasToldOfLock = isLocked;
    return isLocked;
  };

  const giveUp = (slots: readonly ScreenSource[], present: readonly DesktopSourceName[], sharedIds: string[]) => {
    const goneIds = screensNoLongerOnDesktop(slots, present);
    for (const slot of slots.filter(({ id }) => goneIds.includes(id))) {
      layers.removeScreenShareSource(slot.id);
      const name = quotedNames([slot.desktopSourceName || slot.name]);
      addLog(`[restore] removed a saved screen source that is no longer on the desktop - ${name}`);
    }
    const unclear = slots.filter(({ id }) => !goneIds.includes(id));
    if (unclear.length === 0) return;
    const saved = quotedNames(unclear.map(({ desktopSourceName }) => desktopSourceName));
    const available = quotedNames(present.map(({ name }) => name));
    addLog(
      `[restore] ${unclear.length} screen source(s) could not be matched and wait to be reconnected - saved ${saved}; available ${available}`,
    );
    for (const slot of unclear) {
      attempted.add(slot.id);
      const { name, hint } = savedIdentityOf(slot);
      addLog(`[restore] waiting: ${slot.id} name="${name}" id="${hint}" - ${whyWaiting(slot, sharedIds)}`);
    }
  };

  const reopen = async ({ slotId, desktopSourceId, captureKind }: ScreenMatch, layerIds: readonly string[]) => {
    if (!isWaiting(slotId))
      return addLog(`[restore] ${slotId} is no longer waiting (the stage changed) - not reopened`);
    for (const id of layerIds) attempted.add(id);
    const target = { kind: 'screen', slotId, isRestored: true } as const;
    await relink.startInto(target, () => screens.startScreenShare(desktopSourceId, captureKind));
    const isFilled = store.getState().screenShares.some(({ id, unresolved }) => id === slotId && !unresolved);
    if (!isFilled) return addLog('[restore] a saved screen source could not be reopened and waits to be reconnected');
    for (const id of layerIds) attempted.delete(id);
    addLog('[restore] reopened a saved screen source');
  };

  const restoreOnAir = async (present: readonly DesktopSourceName[]) => {
    const slots = dueOnAir();
    const matches = matchScreensToSources(oneOfEachOwner(slots), present);
    const hidden = matches.filter((match) => isHidden(match, present)).map(({ slotId }) => slotId);
    for (const { slotId, desktopSourceId, captureKind } of matches) {
      if (hidden.includes(slotId)) continue;
      if (isDisposed || mustWaitForLock()) return;
      const target = { kind: 'screen', slotId, isRestored: true } as const;
      await relink.startInto(target, () => screens.startScreenShare(desktopSourceId, captureKind));
    }
    for (const { id } of slots) if (!hidden.includes(id)) attemptedOnAir.add(id);
  };

  const restoreDue = async () => {
    if (mustWaitForLock()) return;
    const present = await screens.listDesktopSources();
    if (isDisposed) return;
    if (present.length === 0)
      return addLog('[restore] the desktop could not be enumerated; saved screens will be tried again');
    const slots = dueSlots();
    const sharedIds = store.getState().screenShares.flatMap(({ desktopSourceId }) => desktopSourceId ?? []);
    const matches = matchScreensToSources(oneOfEachOwner(slots), present, sharedIds);
    const layersOf = ({ slotId }: ScreenMatch) => {
      const slot = slots.find(({ id }) => id === slotId);
      return slots.filter((other) => slot && mediaOwnerIdOf(other) === mediaOwnerIdOf(slot)).map(({ id }) => id);
    };
    const matchedIds = matches.flatMap(layersOf);
    giveUp(
      slots.filter(({ id }) => !matchedIds.includes(id)),
      present,
      sharedIds,
    );
    for (const match of matches) {
      if (isHidden(match, present)) continue;
      if (isDisposed || mustWaitForLock()) return;
      await reopen(match, layersOf(match));
    }
    await restoreOnAir(present);
  };

  const restoreSavedScreens = async () => {
    if (isRunning || isDisposed || dueSlots().length + dueOnAir().length === 0) return;
    clearTimeout(timer);
    isRunning = true;
    try {
      await restoreDue();
    } finally {
      isRunning = false;
      if (!isDisposed) timer = setTimeout(restoreSavedScreens, TRY_AGAIN_MS);
    }
  };

  return {
    restoreSavedScreens,
    /** Another display has been connected. It may be one that a share waits for. */
    retryDisplays: () => {
      for (const slot of waitingSlots()) if (isScreenId(savedIdentityOf(slot).hint)) attempted.delete(slot.id);
      attemptedOnAir.clear();
      void restoreSavedScreens();
    },
    dispose: () => {
      isDisposed = true;
      clearTimeout(timer);
    },
  };
};
