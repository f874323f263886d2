/*
 * Describes the webinar calls of a host in the same form as the general production requests,
 * reusing their path builders and checks. Page fields are first narrowed to known switches, words
 * and lengths, and then placed in the body. Changes to the room, a participant or the schedule are
 * confirmed by comparing ids, whereas chat, questions and reactions fall back to empty values if
 * the answer lacks them. Scheduling and rescheduling share one conversion of the plan on the way
 * out and one shape for the result on the way back.
 */
import { type Fields, fieldsOf, isObjectId, isRecord, textOf } from '../../bridge/reading';
import { WEBINAR_ROLES } from './records';
import {
  inPath,
  isAskedProduction,
  isProductionId,
  needsContribution,
  needsProduction,
  ofContribution,
  ofProduction,
  oneOf,
  type ProductionRequest,
  trimmed,
} from './requests';

/**
 * These names are both the keys read from the page and the keys sent to the service. A switch that
 * is not in its list is silently left out of the request.
 */
const ROOM_SWITCHES = [
  'waitingRoom',
  'joinMuted',
  'attendeesCanUnmute',
  'attendeesCanCamera',
  'micsLocked',
  'everyoneOnStage',
  'audienceSeesVero',
];
const PARTICIPANT_SWITCHES = [
  'canUnmute',
  'canCamera',
  'canShare',
  'lowerHand',
  'closeMic',
  'askMic',
  'askCamera',
  'answerShare',
];
const STATES = ['open', 'rehearsal', 'closed'];
const QUESTION_STATUSES = ['open', 'answered', 'dismissed'];
const LONGEST_MESSAGE = 2000;
const LONGEST_NAME = 120;
const LONGEST_TITLE = 100;

/**
 * Keeps false but drops anything that is not a boolean, so a switch that was not given does not
 * turn into false. For example, `{ joinMuted: false, micsLocked: 'yes' }` becomes `{ joinMuted:
 * false }`.
 */
const switchesOf = (asked: Fields, names: readonly string[]): Fields =>
  Object.fromEntries(names.flatMap((name) => (typeof asked[name] === 'boolean' ? [[name, asked[name]]] : [])));

/**
 * Asks for an id that passes `isObjectId`. A contribution id does not help here, because all paths
 * that follow this check are built from the production.
 */
const needsRoom = (asked: Fields) => (isProductionId(asked) ? undefined : 'productionId is required.');
const recordOrNull = (value: unknown) => (isRecord(value) ? value : null);
const listOf = (value: unknown) => (Array.isArray(value) ? value : []);

/** Keeps only the valid fields of a plan. */
const planOf = ({ title, scheduledFor, durationMinutes }: Fields): Fields => {
  // Unreadable text gives `NaN`, and the field is then left out. Readable text is sent in UTC:
  // 10:00 with the offset +02:00 becomes 08:00Z. A date and time without an offset is read in the
  // time zone of this computer.
  const startsAt = Date.parse(textOf(scheduledFor));
  // Anything but a whole number becomes 0, which lies below the smallest permitted duration and is
  // therefore left out. The limits are inclusive: 5 and 600 are sent, while 4, 601 and the text
  // '90' are not.
  const minutes = Number.isInteger(durationMinutes) ? (durationMinutes as number) : 0;
  return {
    ...(typeof title === 'string' && { title: trimmed(title, LONGEST_TITLE) }),
    ...(Number.isFinite(startsAt) && { scheduledFor: new Date(startsAt).toISOString() }),
    ...(minutes >= 5 && minutes <= 600 && { durationMinutes: minutes }),
  };
};
/**
 * A link needs both its code and its universal link; otherwise the result is `null`. The deep link
 * is optional and is left out if it is not a string.
 */
const linkOf = (value: unknown) => {
  const { code, universalLink, deepLink } = fieldsOf(value);
  if (typeof code !== 'string' || typeof universalLink !== 'string') return null;
  return { code, universalLink, ...(typeof deepLink === 'string' && { deepLink }) };
};
/**
 * Passes the production on unchecked, so callers must have verified its id before they use this.
 */
const planned = ({ production, link }: Fields) => ({ production, link: linkOf(link) });

/** The requests of a webinar's host, by their names on the bridge. */
export const webinarRequests = {
  configureWebinar: {
    refuse: needsProduction,
    // An unknown state becomes `undefined` rather than a refusal, so a request can change switches
    // alone.
    send: (asked) => ({
      method: 'PATCH',
      path: ofProduction(asked, '/webinar'),
      body: { state: oneOf(STATES, asked.state), ...switchesOf(asked, ROOM_SWITCHES) },
    }),
    // Confirms that the answer is about the requested production, but does not compare the state
    // or the switches with what was asked.
    confirm: (answer, asked) => (isAskedProduction(answer, asked) ? { production: answer.production } : undefined),
    unconfirmed: 'The production API did not confirm the webinar.',
    failed: 'Unable to update the webinar.',
  },
  setParticipantWebinar: {
    refuse: needsContribution,
    send: (asked) => ({
      method: 'PATCH',
      path: ofContribution(asked, 'webinar'),
      body: { role: oneOf(WEBINAR_ROLES, asked.role), ...switchesOf(asked, PARTICIPANT_SWITCHES) },
    }),
    // The contribution decides whether the change is confirmed. The production is included only if
    // it is the requested one, and its absence does not make the answer fail.
    confirm: (answer, asked) => {
      const { production, contribution } = answer;
      const isAsked = fieldsOf(contribution).id === trimmed(asked.contributionId);
      return isAsked ? { ...(isAskedProduction(answer, asked) && { production }), contribution } : undefined;
    },
    unconfirmed: 'The production API did not confirm the change.',
    failed: 'Unable to update this person in the webinar.',
  },
  lowerWebinarHands: {
    refuse: needsProduction,
    send: (asked) => ({ method: 'POST', path: ofProduction(asked, '/webinar/lower-hands') }),
    confirm: ({ lowered = 0 }) => ({ lowered }),
    unconfirmed: '',
    failed: 'Unable to lower the hands.',
  },
  sendWebinarPictureSent: {
    refuse: (asked) =>
      isProductionId(asked) && isRecord(asked.stats) ? undefined : 'productionId and stats are required.',
    // The numbers are sent as the page gave them; `refuse` has only made sure that they are a
    // record.
    send: (asked) => ({
      method: 'POST',
      path: ofProduction(asked, '/webinar/picture-sent'),
      body: fieldsOf(asked.stats),
    }),
    confirm: () => ({}),
    unconfirmed: '',
    failed: 'Unable to send the picture numbers.',
  },
  setWebinarTalking: {
    refuse: needsRoom,
    // The name is not required by `refuse`, and it is cut to its limit without being trimmed.
    send: (asked) => ({
      method: 'POST',
      path: ofProduction(asked, '/webinar/talking'),
      body: { name: textOf(asked.name).slice(0, LONGEST_NAME) },
    }),
    confirm: () => ({}),
    unconfirmed: '',
    failed: 'Unable to say who is talking.',
  },

  listWebinarChat: {
    refuse: needsRoom,
    send: (asked) => ({ path: ofProduction(asked, '/webinar/chat') }),
    // A page gets a list and either a record or `null`, whatever the service answered, so it needs
    // no checks of its own.
    confirm: ({ messages, page }) => ({ messages: listOf(messages), page: recordOrNull(page) }),
    unconfirmed: '',
    failed: 'Unable to load the room chat.',
  },
  sendWebinarChat: {
    refuse: (asked) =>
      isProductionId(asked) && trimmed(asked.body) ? undefined : 'productionId and a message are required.',
    // `refuse` trims the message only to detect a blank one. The text is sent with its surrounding
    // spaces, and these count towards the limit.
    send: (asked) => ({
      method: 'POST',
      path: ofProduction(asked, '/webinar/chat'),
      body: { body: textOf(asked.body).slice(0, LONGEST_MESSAGE) },
    }),
    confirm: ({ message }) => ({ message: recordOrNull(message) }),
    unconfirmed: '',
    failed: 'Unable to send the message.',
  },
  reactToWebinarMessage: {
    // A reaction is a word of 1 to 16 lowercase letters, such as 'heart'; 'Heart' or a pictorial
    // symbol is refused. The check trims the id and the word just as `send` does, so both work on
    // the same values.
    refuse: (asked) =>
      isProductionId(asked) && isObjectId(trimmed(asked.messageId)) && /^[a-z]{1,16}$/.test(trimmed(asked.reaction))
        ? undefined
        : 'productionId, messageId and a reaction are required.',
    send: (asked) => ({
      method: 'POST',
      path: ofProduction(asked, `/webinar/chat/${inPath(asked.messageId)}/reactions`),
      body: { reaction: trimmed(asked.reaction) },
    }),
    confirm: ({ message }) => ({ message: recordOrNull(message) }),
    unconfirmed: '',
    failed: 'Unable to react to the message.',
  },
  listWebinarQuestions: {
    refuse: needsRoom,
    send: (asked) => ({ path: ofProduction(asked, '/webinar/questions') }),
    confirm: ({ questions }) => ({ questions: listOf(questions) }),
    unconfirmed: '',
    failed: 'Unable to load the questions.',
  },
  setWebinarQuestionStatus: {
    // The question's id may have spaces around it, as `inPath` trims it again, but the status must
    // match exactly because it is sent as it is.
    refuse: (asked) =>
      isProductionId(asked) && isObjectId(trimmed(asked.questionId)) && oneOf(QUESTION_STATUSES, asked.status)
        ? undefined
        : 'productionId, questionId and a status are required.',
    send: (asked) => ({
      method: 'PATCH',
      path: ofProduction(asked, `/webinar/questions/${inPath(asked.questionId)}`),
      body: { status: asked.status },
    }),
    confirm: ({ question }) => ({ question: recordOrNull(question) }),
    unconfirmed: '',
    failed: 'Unable to update the question.',
  },
  listWebinarReactions: {
    refuse: needsRoom,
    send: (asked) => ({ path: ofProduction(asked, '/webinar/reactions') }),
    // The counts are read through `fieldsOf`, and recent reactions that are not an array become an
    // empty list.
    confirm: ({ counts, recent }) => ({ counts: fieldsOf(counts), recent: listOf(recent) }),
    unconfirmed: '',
    failed: 'Unable to load the reactions.',
  },

  scheduleWebinar: {
    // Uses the same conversion as the body, so a date that could not be sent is refused here.
    // Title and duration may be missing or invalid; they are then simply left out.
    refuse: (asked) => (planOf(asked).scheduledFor ? undefined : 'Choose a date and time for the webinar.'),
    send: (asked) => ({ method: 'POST', path: 'productions/webinars', body: planOf(asked) }),
    confirm: (answer) => (fieldsOf(answer.production).id ? planned(answer) : undefined),
    unconfirmed: 'The production API did not confirm the webinar.',
    failed: 'Unable to schedule the webinar.',
  },
  listScheduledWebinars: {
    send: () => ({ path: 'productions/webinars' }),
    // Entries without a production id are removed before `planned` runs, which does not check for
    // one. An entry with an unusable link stays in the list, with `link` set to `null`.
    confirm: ({ webinars }) => ({
      webinars: listOf(webinars)
        .map(fieldsOf)
        .filter(({ production }) => fieldsOf(production).id)
        .map(planned),
    }),
    unconfirmed: '',
    failed: 'Unable to load the upcoming webinars.',
  },
  updateWebinarSchedule: {
    refuse: needsRoom,
    // Only the valid fields are sent, so a new title can go without a date. An unreadable date is
    // left out here instead of being refused as it is when scheduling.
    send: (asked) => ({ method: 'PATCH', path: ofProduction(asked, '/webinar/schedule'), body: planOf(asked) }),
    confirm: (answer, asked) => (isAskedProduction(answer, asked) ? planned(answer) : undefined),
    unconfirmed: 'The production API did not confirm the change.',
    failed: 'Unable to change the webinar.',
  },
} satisfies Record<string, ProductionRequest>;
