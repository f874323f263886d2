import { isScreenId } from '../../../../bridge/devices/desktop';
import type { CaptureKind, ScreenSource } from '../../composition';

export type ScreenMatch = { slotId: string; desktopSourceId: string; captureKind: CaptureKind };
type SavedScreen = Pick<ScreenSource, 'id' | 'captureKind' | 'desktopSourceName' | 'desktopSourceIdHint'>;
type PresentSource = { id: string; name: string };

export const savedIdentityOf = ({ desktopSourceName = '', desktopSourceIdHint = '' }: SavedScreen) => ({
  name: desktopSourceName.trim(),
  hint: desktopSourceIdHint.trim(),
});

/**
 * The id of a window passes to another once it has closed, so it counts only together with the name. A display keeps its
 * id, while its name depends on how many there are; without its id, another one would be shown in its place.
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

/** An empty desktop is one that could not be asked, and a display that is switched off comes back. */
export const screensNoLongerOnDesktop = (saved: readonly SavedScreen[], present: readonly PresentSource[]): string[] =>
  saved
    .filter((slot) => {
      const { name, hint } = savedIdentityOf(slot);
      const isThere = present.some((source) => source.id === hint || (name !== '' && source.name.trim() === name));
      return present.length > 0 && (name || hint) && !isThere && !isScreenId(hint);
    })
    .map(({ id }) => id);
