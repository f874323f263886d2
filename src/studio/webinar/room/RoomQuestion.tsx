import { useStore } from '../../../store';
import { AskDialog, Button } from '../../../ui';
import { isBroadcasting, useStudio } from '../../runtime';
import { useWebinar } from '../createWebinar';
import { Problem } from '../Problem';
import { countGuests, type RoomQuestion as Question } from './createRoom';

const STILL_LIVE = ' Going live to your destinations is separate - it keeps running until you end it in Destinations.';

const wordsFor = (question: Question, hasGuests: boolean, isLive: boolean) => {
  const suffix = isLive ? STILL_LIVE : '';
  if (question.about === 'cancel')
    return {
      title: 'Cancel this webinar?',
      text: `“${question.plan.production.title || 'Webinar'}” is called off and its link stops working.`,
      no: 'No, keep it',
      yes: 'Yes, cancel it',
    };
  if (question.about === 'end')
    return {
      title: 'End the webinar for everyone?',
      text: `Everyone in the room is disconnected and the link stops working.${suffix}`,
      no: 'No, keep it open',
      yes: 'Yes, end webinar',
    };
  if (hasGuests)
    return {
      title: 'People are still in the webinar',
      text: `To go back to VarNelo, end the webinar for everyone first - they will all be disconnected.${suffix}`,
      no: 'Stay',
      yes: 'End for everyone',
    };
  return {
    title: 'Leave the webinar?',
    text: 'The webinar closes when you leave. If you kept the link, it is still yours.',
    no: 'Stay',
    yes: 'Leave and close',
  };
};

/** Before people are sent home. It stays until the service has agreed, unless the host needs what lies beneath. */
export const RoomQuestion = () => {
  const { room, actions } = useWebinar();
  const { question, isAnswering, error } = useStore(room, (now) => now);
  const hasGuests = useStudio((state) => countGuests(state) > 0);
  const isLive = useStudio(isBroadcasting);
  if (!question) return null;
  const { title, text, no, yes } = wordsFor(question, hasGuests, isLive);
  return (
    <AskDialog
      title={title}
      text={text}
      onClose={actions.dropQuestion}
      {...(isAnswering && { closeLabel: 'Close' })}
      isTopmost
      foot={
        <>
          <Button data-first-focus disabled={isAnswering} onClick={actions.dropQuestion}>
            {no}
          </Button>
          <Button kind="danger" isBusy={isAnswering} onClick={actions.answerQuestion}>
            {yes}
          </Button>
        </>
      }
    >
      <Problem text={error} />
    </AskDialog>
  );
};
