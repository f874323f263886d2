import type { DesktopSourceName } from '../../../../bridge/devices/desktop';
import { createStore, watch } from '../../../store';
import { isLayerSeen, type ScreenSource } from '../../composition';
import { isAtWork, type Store, type StudioState } from '../../runtime';
import type { OnAir } from '../heldLayers';

const LOOKS_EVERY_MS = 3000;

type Given = {
  store: Store<StudioState>;
  onAir: Pick<OnAir, 'getState'>;
  listDesktopSources: () => Promise<readonly DesktopSourceName[]>;
};

/**
 * Follows the windows that stand still on Vero because they are minimised. Their capture repeats the last picture, as it
 * does for a window in which nothing moves, and their sound goes on.
 */
export const followHiddenWindows = ({ store, onAir, listDesktopSources }: Given) => {
  const names = createStore<readonly string[]>([]);
  const tell = (hidden: readonly string[]) =>
    names.update((known) => (known.join('\n') === hidden.join('\n') ? known : hidden));

  const seen = (): ScreenSource[] =>
    isAtWork(store.getState())
      ? onAir.getState().composition.screenShares.filter((share) => share.desktopSourceId && isLayerSeen(share))
      : [];
  const look = async () => {
    if (seen().length === 0) return tell([]);
    const present = await listDesktopSources();
    // The desktop could not be read now.
    if (present.length === 0) return;
    const hiddenIds = present.flatMap(({ id, isHidden }) => (isHidden ? [id] : []));
    const hidden = seen().filter(({ desktopSourceId = '' }) => hiddenIds.includes(desktopSourceId));
    tell([...new Set(hidden.map(({ desktopSourceName, name }) => desktopSourceName || name))]);
  };
  const timer = setInterval(look, LOOKS_EVERY_MS);
  const stopWatching = watch(store, isAtWork, () => void look());

  return {
    names,
    dispose: () => {
      clearInterval(timer);
      stopWatching();
    },
  };
};
