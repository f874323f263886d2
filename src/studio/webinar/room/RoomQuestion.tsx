/*
 * Shows the one question that is open in the webinar's room store, such as whether to end, leave,
 * open or cancel. The studio state decides the wording and which ways out are offered, while the
 * buttons only call the webinar actions. While an answer is under way, the store's `answering`
 * tells which button is busy, and a failure comes back as `error`, which may add a further way
 * out. With no question in the store, nothing is rendered.
 */
import type { PlannedWebinar } from '../../../../bridge/guests/production';
import { useStore } from '../../../store';
import { AskDialog, Button } from '../../../ui';
import { isOpenLink, isWebinarOpen } from '../../remote';
import { useStudio, whatGoesOn } from '../../runtime';
import { switchBlockerOf } from '../../systems';
import { useWebinar } from '../createWebinar';
import { Problem } from '../Problem';
import { formatScheduleLine } from '../plans/planTimes';
import { endsByLeaving, guestsInside, isBeforeItsTime, type RoomQuestion as Question } from './createRoom';

/**
 * `no` and `yes` are the labels of the two buttons that are there for every question. The others
 * have fixed labels.
 */
type Words = { title: string; text: string; no: string; yes: string };

/** For example "Ana, Ben and 3 more". */
const written = (names: readonly string[]): string => {
  // An empty list gives "Somebody", so the sentence still reads well if the guests have left in
  // the meantime. Three names give "Ana, Ben and 1 more".
  const [first = 'Somebody', second, ...others] = names;
  if (!second) return first;
  if (others.length === 0) return `${first} and ${second}`;
  return `${first}, ${second} and ${others.length} more`;
};

/**
 * Words for the questions that concern one scheduled webinar. The guests matter only for "clear",
 * and the start only for "instead".
 */
const aboutPlan = (about: 'cancel' | 'open' | 'instead' | 'clear', plan: PlannedWebinar, guests: string[]): Words => {
  const { title = 'Webinar', webinar } = plan.production;
  // Called without minutes, so the line ends with the time and has no length. A plan without a
  // start gives "No time set".
  const start = formatScheduleLine(webinar?.scheduledFor);
  switch (about) {
    case 'cancel':
      return {
        title: 'Cancel this webinar?',
        text: isWebinarOpen({ remoteProduction: plan.production })
          ? `“${title}” is open on another computer. Everyone in it is disconnected and its link stops working.`
          : `“${title}” is called off and its link stops working.`,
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
        text: `Planned for ${start}. People who have its link can only join that webinar. A new room has another link.`,
        no: 'Open a new room',
        yes: `Open “${title}”`,
      };
    case 'clear':
      return {
        title: 'Guests are still with you',
        text: `${written(guests)} came by a guest link. To open “${title}”, send them home first. Your guest links then stop working.`,
        no: 'Not now',
        yes: 'Send them home and open',
      };
  }
};

/**
 * `isEarly`: a scheduled webinar is open before its time, for a rehearsal. `hasPeople`: leaving would end the
 * webinar for people who have come to it. `isScheduled`: its link outlasts the host's leaving. That of another webinar may
 * end, because its production is then no webinar any more. `keepsLink`: the key after which the link works again, or an
 * empty text. `staying`: what goes on afterwards.
 */
type Room = {
  guests: string[];
  hasGuestLinks: boolean;
  isEarly: boolean;
  hasPeople: boolean;
  isScheduled: boolean;
  keepsLink: string;
  staying: string;
};

/**
 * The order of the cases matters. Questions about a plan come first, then "end", so that ending a
 * webinar before its time still warns that the link stops working. What remains is leaving: being
 * early goes before having people inside, because an early room can be closed and its link opened
 * again.
 */
const wordsFor = (question: Question, room: Room): Words => {
  const { guests, hasGuestLinks, isEarly, hasPeople, isScheduled, keepsLink, staying } = room;
  if ('plan' in question) return aboutPlan(question.about, question.plan, guests);
  // Brings its own leading space, so the texts can append it directly. With nothing going on
  // afterwards it stays empty and leaves no stray space at the end.
  const suffix = staying && ` ${staying}`;
  if (question.about === 'end')
    return {
      title: 'End the webinar for everyone?',
      text: `Everyone in the room is disconnected and the link stops working.${hasGuestLinks ? ' Your guest links stop working, too.' : ''}${keepsLink && ` For another group with the same link, choose “${keepsLink}”.`}${suffix}`,
      no: 'No, keep it open',
      yes: 'Yes, end webinar',
    };
  // Only the first sentence depends on who is inside: with guests they are sent home, with none
  // the room just closes.
  if (isEarly)
    return {
      title: 'Leave the webinar?',
      text: `${guests.length > 0 ? 'Everyone in the room is sent home' : 'The room closes'}. The link works again when you open the webinar.${suffix}`,
      no: 'Stay',
      yes: 'Leave and close',
    };
  // Here "yes" ends the webinar for everyone. The text names the button that spares the link only
  // if `keepsLink` is set; otherwise it says plainly that links stop working.
  if (hasPeople)
    return {
      title: 'People are still in the webinar',
      text: `To go back to VarNelo, end the webinar for everyone first - they will all be disconnected. Links stop working${keepsLink && `, unless you choose “${keepsLink}”`}.${suffix}`,
      no: 'Stay',
      yes: 'End for everyone',
    };
  // Nobody would lose a running webinar here, so the text is only about what becomes of the link.
  return {
    title: 'Leave the webinar?',
    text: `The webinar closes when you leave. ${isScheduled ? 'If you kept the link, it is still yours.' : 'Its link may stop working, and the next webinar gets a new one.'}${suffix}`,
    no: 'Stay',
    yes: 'Leave and close',
  };
};

/**
 * A scheduled webinar keeps its link in any case, so that is checked first. An unscheduled one
 * keeps it only while the host stays in the webinar, and otherwise the tip promises no more than
 * the guest links.
 */
const closeTip = (isScheduled: boolean, staysInWebinar: boolean): string => {
  if (isScheduled) return 'Everyone is disconnected. The link works again when you open the webinar.';
  return staysInWebinar
    ? 'Everyone is disconnected. The link works again when you open the room, if you stay in the webinar until then.'
    : 'Everyone in the webinar is disconnected. Your guest links still work.';
};

/**
 * Asks before people are disconnected or let in. It stays until the service has answered, unless the host closes it.
 */
export const RoomQuestion = () => {
  const { room, actions } = useWebinar();
  // `answering` is null while nothing has been sent, and otherwise "yes" or "close" for the button
  // that was pressed.
  const { question, answering, error } = useStore(room, (now) => now);
  const relays = useStudio((state) => state.relays);
  const staying = useStudio((state) => whatGoesOn(state, 'webinar'));
  const blocker = useStudio(switchBlockerOf);
  const isEarly = useStudio(isBeforeItsTime);
  const hasPeople = useStudio(endsByLeaving);
  const isScheduled = useStudio((state) => Boolean(state.remoteProduction?.webinar?.scheduledFor));
  // Must come after the hooks above, which React needs to run in the same order whether or not
  // there is a question.
  if (!question) return null;
  const guests = guestsInside({ relays });
  const hasGuestLinks = relays.some(isOpenLink);
  // Blocks "no" and "Leave anyway" during any answer. The buttons for "yes" and "close" each show
  // themselves as busy and are disabled only while the other one is being answered.
  const isAnswering = answering !== null;
  // Offered only after an answer has failed, when nothing blocks the switch, and just for ending
  // or leaving. It then takes the place of "Close for now".
  const canLeaveAnyway = error !== '' && !blocker && (question.about === 'end' || question.about === 'leave');
  // Leaving a room that nobody would lose needs no such button, because "yes" already closes it.
  const mayClose = question.about === 'end' || (question.about === 'leave' && hasPeople);
  // Ending for everyone leaves the host in the webinar, but "Leave anyway" does not, so this turns
  // false as soon as that is offered.
  const staysInWebinar = question.about === 'end' && !canLeaveAnyway;
  // Names the button on screen that spares the link. Ending an unscheduled webinar first gives
  // "Close for now"; after a failure that allows leaving anyway, it gives an empty text, as that
  // link would not last. For a scheduled webinar the same failure gives "Leave anyway".
  const keepsLink = isScheduled || staysInWebinar ? (canLeaveAnyway ? 'Leave anyway' : 'Close for now') : '';
  const about = { guests, hasGuestLinks, isEarly, hasPeople, isScheduled, keepsLink, staying };
  const { title, text, no, yes } = wordsFor(question, about);
  // Declining this question opens a new room, so it is no way to back out. The dialog therefore
  // gets a separate close label, and the first focus goes to "yes" instead of "no".
  const isOffer = question.about === 'instead';
  // These two disconnect nobody, so "yes" looks like a normal main button. For the other questions
  // it has the danger look.
  const isHarmless = isOffer || question.about === 'open';
  return (
    <AskDialog
      title={title}
      text={text}
      onClose={actions.dropQuestion}
      {...((isAnswering || isOffer) && { closeLabel: 'Close' })}
      isTopmost
      foot={
        <>
          <Button data-first-focus={!isOffer || undefined} disabled={isAnswering} onClick={actions.declineQuestion}>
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
          {mayClose && !canLeaveAnyway && (
            <Button
              disabled={answering === 'yes'}
              isBusy={answering === 'close'}
              data-tip={closeTip(isScheduled, staysInWebinar)}
              onClick={() => void actions.answerQuestion('close')}
            >
              Close for now
            </Button>
          )}
          <Button
            kind={isHarmless ? 'main' : 'danger'}
            data-first-focus={isOffer || undefined}
            disabled={answering === 'close'}
            isBusy={answering === 'yes'}
            onClick={() => void actions.answerQuestion()}
          >
            {yes}
          </Button>
        </>
      }
    >
      <Problem text={error} />
    </AskDialog>
  );
};
