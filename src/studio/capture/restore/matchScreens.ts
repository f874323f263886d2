import type { CaptureKind, ScreenSource } from '../../composition';

export type ScreenMatch = { slotId: string; desktopSourceId: string; captureKind: CaptureKind };
type SavedScreen = Pick<ScreenSource, 'id' | 'captureKind' | 'desktopSourceName' | 'desktopSourceIdHint'>;
type PresentSource = { id: string; name: string };

const isDisplay = (sourceId: string): boolean => sourceId.startsWith('screen:');

export const savedIdentityOf = ({ desktopSourceName = '', desktopSourceIdHint = '' }: SavedScreen) => ({
  name: desktopSourceName.trim(),
  hint: desktopSourceIdHint.trim(),
});

/** The id of a window passes to another once it has closed, so only a display is found by its id alone. */
export const matchScreensToSources = (
  saved: readonly SavedScreen[],
  present: readonly PresentSource[],
  takenIds: readonly string[] = [],
): ScreenMatch[] => {
  const taken = new Set(takenIds);
  return saved.flatMap((slot) => {
    const { name, hint } = savedIdentityOf(slot);
    if (!name && !isDisplay(hint)) return [];
    const candidates = present
      .filter(({ id }) => !taken.has(id) && (!hint || isDisplay(id) === isDisplay(hint)))
      .filter((source) => (name ? source.name.trim() === name : source.id === hint));
    const chosen = candidates.find(({ id }) => id === hint) ?? (candidates.length === 1 ? candidates[0] : undefined);
    if (!chosen) return [];
    taken.add(chosen.id);
    return { slotId: slot.id, desktopSourceId: chosen.id, captureKind: slot.captureKind ?? 'screenShare' };
  });
};

/** An empty desktop is one that could not be asked. */
export const screensNoLongerOnDesktop = (saved: readonly SavedScreen[], present: readonly PresentSource[]): string[] =>
  saved
    .filter((slot) => {
      const { name, hint } = savedIdentityOf(slot);
      const isThere = present.some((source) => source.id === hint || (name !== '' && source.name.trim() === name));
      return present.length > 0 && (name || hint) && !isThere;
    })
    .map(({ id }) => id);
