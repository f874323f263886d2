/*
 * Draws the chip for somebody's place on the stage, lit while they are the one talking. It reads
 * the shared stage choices and falls back to the role word.
 */
import { useStore } from '../../../store';
import { Chip } from '../../../ui';
import { useWebinar } from '../createWebinar';
import type { PersonId } from '../stage/choices';
import type { ParticipantRole } from './participants';

const ROLE_WORDS: Partial<Record<ParticipantRole, string>> = { host: 'HOST', cohost: 'CO-HOST', speaker: 'SPEAKER' };

/** What somebody is on the stage now, else what they are in the room. */
export const StageMark = ({ id, part }: { id: PersonId; part: ParticipantRole }) => {
  const { choices } = useWebinar().stage;
  // The spotlight wins over the main speaker, so somebody who is both reads "Spotlight". An
  // attendee with neither gets no chip.
  const chosen = useStore(choices, ({ spotlight, mainSpeakerId }) => {
    if (spotlight.includes(id)) return 'Spotlight';
    return mainSpeakerId === id ? 'Main' : '';
  });
  const isTalking = useStore(choices, ({ talkingId }) => talkingId === id);
  const words = chosen || ROLE_WORDS[part];
  return words ? <Chip isLit={isTalking}>{words}</Chip> : null;
};
