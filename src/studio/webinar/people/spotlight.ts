/*
 * Reads one person's place on the stage from the shared choices store and hands it back with menu
 * entries for a row. The entries hold no state of their own: they call the webinar's toggles with
 * the same id, and their labels change once the store does.
 */
import { useStore } from '../../../store';
import type { MenuEntry } from '../../../ui';
import { useWebinar } from '../createWebinar';
import type { PersonId } from '../stage/choices';

/** Somebody's state on the stage, with the menu entries that change it. */
export const useSpotlight = (id: PersonId) => {
  const { stage, actions } = useWebinar();
  const isSpotlit = useStore(stage.choices, ({ spotlight }) => spotlight.includes(id));
  const isMain = useStore(stage.choices, ({ mainSpeakerId }) => mainSpeakerId === id);
  const isTalking = useStore(stage.choices, ({ talkingId }) => talkingId === id);
  // The spotlight wins over this: somebody who is both spotlit and main speaker shows "Spotlight",
  // and somebody who is neither gets an empty text.
  const pinned = isMain ? 'Main' : '';
  return {
    isTalking,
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
