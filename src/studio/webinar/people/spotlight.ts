import { useStore } from '../../../store';
import type { MenuEntry } from '../../../ui';
import { useWebinar } from '../createWebinar';
import type { PersonId } from '../stage/choices';

/** What the stage makes of somebody, as their row says it, and what the host can make of them. */
export const useSpotlight = (id: PersonId) => {
  const { stage, actions } = useWebinar();
  const isSpotlit = useStore(stage.choices, ({ spotlight }) => spotlight.includes(id));
  const isMain = useStore(stage.choices, ({ mainSpeakerId }) => mainSpeakerId === id);
  const pinned = isMain ? 'Main' : '';
  return {
    badge: isSpotlit ? 'Spotlight' : pinned,
    entry: {
      label: isSpotlit ? 'Remove spotlight' : 'Spotlight',
      onSelect: () => actions.toggleSpotlight(id),
    } satisfies MenuEntry,
    pinEntry: {
      label: isMain ? 'Unpin main speaker' : 'Make main speaker',
      onSelect: () => actions.toggleMainSpeaker(id),
    } satisfies MenuEntry,
  };
};
