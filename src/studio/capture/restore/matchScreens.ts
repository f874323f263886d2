import { isScreenId } from '../../../../bridge/devices/desktop';
import type { CaptureKind, ScreenSource } from '../../composition';

export type ScreenMatch = { slotId: string; desktopSourceId: string; captureKind: CaptureKind };
type SavedScreen = Pick<ScreenSource, 'id' | 'captureKind' | 'desktopSourceName' | 'desktopSourceIdHint'>;
type PresentSource = { id: string; name: string; isHidden?: boolean };

export const savedIdentityOf = ({ desktopSourceName = '', desktopSourceIdHint = '' }: SavedScreen) => ({
  name: desktopSourceName.trim(),
  hint: desktopSourceIdHint.trim(),
});

/**
 * After a window has closed, another one may get its id, so its name must match, too. A display keeps its id, but its
 * name depends on the number of displays, so it is only found by its id.
 */
export const matchScreensToSources = (
  saved: readonly SavedScreen[],
  present: readonly PresentSource[],
  takenIds: readonly string[] = [],
): ScreenMatch[] => {
  const taken = new Set(takenIds);
  return saved.flatMap((slot) => {
    const { name, hint } = savedIdentityOf(slot);
    const candidates = present
      .filter(({ id }) => !taken.has(id) && (!hint || isScreenId(id) === isScreenId(hint)))
      .filter((source) => (isScreenId(hint) ? source.id === hint : name !== '' && source.name.trim() === name));
    const chosen = candidates.find(({ id }) => id === hint) ?? (candidates.length === 1 ? candidates[0] : undefined);
    if (!chosen) return [];
    taken.add(chosen.id);
    return { slotId: slot.id, desktopSourceId: chosen.id, captureKind: slot.captureKind ?? 'screenShare' };
  });
};

/** A minimised window has no picture until it is opened. */
export const canBeCaptured = ({ desktopSourceId }: ScreenMatch, present: readonly PresentSource[]): boolean =>
  !present.some(({ id, isHidden }) => id === desktopSourceId && isHidden);
