import type { PlannedWebinar } from '../../../../bridge/guests/production';
import { useStore } from '../../../store';
import { AskDialog, Button } from '../../../ui';
import { useStudio, whatGoesOn } from '../../runtime';
import { switchBlockerOf } from '../../systems';
import { useWebinar } from '../createWebinar';
import { Problem } from '../Problem';
import { formatScheduleLine } from '../plans/planTimes';
import { guestsInside, isBeforeItsTime, type RoomQuestion as Question } from './createRoom';

type Words = { title: string; text: string; no: string; yes: string };

/** For example "Ana, Ben and 3 more". */
const written = (names: readonly string[]): string => {
  const [first = 'Somebody', second, ...others] = names;
  if (!second) return first;
  if (others.length === 0) return `${first} and ${second}`;
  return `${first}, ${second} and ${others.length} more`;
};

const aboutPlan = (about: 'cancel' | 'open' | 'instead' | 'clear', plan: PlannedWebinar, guests: string[]): Words => {
  const { title = 'Webinar', webinar } = plan.production;
  const start = formatScheduleLine(webinar?.scheduledFor);
  switch (about) {
    case 'cancel':
      return {
        title: 'Cancel this webinar?',
        text: `“${title}” is called off and its link stops working.`,
        no: 'No, keep it',
        yes: 'Yes, cancel it',
      };
    case 'open':
      return {
        title: `Open “${title}” now?`,
        text: 'People with the link can come in, and see and hear you.',
        no: 'Not now',
        yes: 'Open',
      };
    case 'instead':
      return {
        title: `Open “${title}”?`,
        text: `It is planned for ${start}. People who have its link can only join that webinar. A new room has another link.`,
        no: 'Open a new room',
        yes: `Open “${title}”`,
      };
    case 'clear':
      return {
        title: 'Guests are still with you',
        text: `${written(guests)} came by a guest link. To open “${title}”, send them home first.`,
        no: 'Not now',
        yes: 'Send them home and open',
      };
  }
};

/** `isEarly`: a scheduled webinar is open before its time, for a rehearsal. `staying`: what goes on afterwards. */
type Room = { guests: string[]; staying: string; isEarly: boolean };

const wordsFor = (question: Question, { guests, staying, isEarly }: Room): Words => {
  if ('plan' in question) return aboutPlan(question.about, question.plan, guests);
  const suffix = staying && ` ${staying}`;
  if (question.about === 'end')
    return {
      title: 'End the webinar for everyone?',
      text: `Everyone in the room is disconnected and the link stops working.${suffix}`,
      no: 'No, keep it open',
      yes: 'Yes, end webinar',
    };
  if (isEarly)
    return {
      title: 'Leave the webinar?',
      text: `${guests.length > 0 ? 'Everyone in the room is sent home' : 'The room closes'}. The link works again when you open the webinar.${suffix}`,
      no: 'Stay',
      yes: 'Leave and close',
    };
  if (guests.length > 0)
    return {
      title: 'People are still in the webinar',
      text: `To go back to VarNelo, end the webinar for everyone first - they will all be disconnected.${suffix}`,
      no: 'Stay',
      yes: 'End for everyone',
    };
  return {
    title: 'Leave the webinar?',
    text: `The webinar closes when you leave. If you kept the link, it is still yours.${suffix}`,
    no: 'Stay',
    yes: 'Leave and close',
  };
};

/**
 * Asks before people are disconnected or let in. It stays until the service has answered, unless the host closes it.
 */
export const RoomQuestion = () => {
  const { room, actions } = useWebinar();
  const { question, isAnswering, error } = useStore(room, (now) => now);
  const relays = useStudio((state) => state.relays);
  const staying = useStudio((state) => whatGoesOn(state, 'webinar'));
  const blocker = useStudio(switchBlockerOf);
  const isEarly = useStudio(isBeforeItsTime);
  if (!question) return null;
  const { title, text, no, yes } = wordsFor(question, { guests: guestsInside({ relays }), staying, isEarly });
  const canLeaveAnyway = error !== '' && !blocker && (question.about === 'end' || question.about === 'leave');
  const isHarmless = question.about === 'open' || question.about === 'instead';
  return (
    <AskDialog
      title={title}
      text={text}
      onClose={actions.dropQuestion}
      {...((isAnswering || question.about === 'instead') && { closeLabel: 'Close' })}
      isTopmost
      foot={
        <>
          <Button data-first-focus disabled={isAnswering} onClick={actions.declineQuestion}>
            {no}
          </Button>
          {canLeaveAnyway && (
            <Button
              disabled={isAnswering}
              data-tip="Nobody sees or hears you any more. The room closes as soon as the service answers."
              onClick={actions.leaveAnyway}
            >
              Leave anyway
            </Button>
          )}
          <Button kind={isHarmless ? 'main' : 'danger'} isBusy={isAnswering} onClick={actions.answerQuestion}>
            {yes}
          </Button>
        </>
      }
    >
      <Problem text={error} />
    </AskDialog>
  );
};
