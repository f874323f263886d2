/*
 * Builds the two menu entries for one person's place on the stage, each pairing a label read from
 * the shared choices store with a toggle for the same id.
 */
import { useStore } from '../../../store';
import type { MenuEntry } from '../../../ui';
import { useWebinar } from '../createWebinar';
import type { PersonId } from '../stage/choices';

/** What the operator can do about somebody's place on the stage. */
export const useStageEntries = (id: PersonId) => {
  const { stage, actions } = useWebinar();
  // Selecting the boolean rather than the list spares a new render when only other people enter or
  // leave the spotlight.
  const isInSpotlight = useStore(stage.choices, ({ spotlight }) => spotlight.includes(id));
  const isMain = useStore(stage.choices, ({ mainSpeakerId }) => mainSpeakerId === id);
  const spotlight: MenuEntry = {
    label: isInSpotlight ? 'Remove spotlight' : 'Spotlight',
    onSelect: () => actions.toggleSpotlight(id),
  };
  const mainSpeaker: MenuEntry = {
    label: isMain ? 'Unpin main speaker' : 'Make main speaker',
    onSelect: () => actions.toggleMainSpeaker(id),
  };
  return { spotlight, mainSpeaker };
};
