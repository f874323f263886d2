import { type Account, newId } from '../accounts/accounts';
import { asNumber, asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import { type Contribution, type Production, ROOM_SWITCHES, type WebinarRoom } from './records';
import type { Store } from './store';

const STATES = ['rehearsal', 'open', 'closed'] as const;
const LONGEST_TITLE = 100;
const LASTS_MINUTES = 60;
const NOTED_EVERY_MS = 60_000;

const NEW_ROOM: WebinarRoom = {
  state: 'rehearsal',
  openedAt: null,
  scheduledFor: null,
  durationMinutes: null,
  waitingRoom: true,
  joinMuted: false,
  attendeesCanUnmute: true,
  attendeesCanCamera: false,
  micsLocked: false,
  everyoneOnStage: false,
  audienceSeesVero: true,
};

const readPlan = (given: Fields) => {
  const title = asText(given.title).slice(0, LONGEST_TITLE);
  const scheduledFor = asText(given.scheduledFor);
  const durationMinutes = asNumber(given.durationMinutes);
  if (scheduledFor && !(Date.parse(scheduledFor) > Date.now())) throw new Refusal(400, 'Choose a time in the future.');
  if (durationMinutes !== undefined && !(durationMinutes >= 5 && durationMinutes <= 600))
    throw new Refusal(400, 'A webinar lasts 5 to 600 minutes.');
  return {
    ...(title && { title }),
    room: { ...(scheduledFor && { scheduledFor }), ...(durationMinutes && { durationMinutes }) },
  };
};

/** Says whether the webinar was planned ahead. Only its host can open such a production. */
export const isPlanned = ({ webinar }: Production): boolean => Boolean(webinar?.scheduledFor);
export const isRoomOpen = ({ webinar, endedAt }: Production): boolean => !endedAt && webinar?.state === 'open';

/** For example "Sat 2 May, 15:00 CEST". */
const formatStart = (scheduledFor: string): string =>
  new Date(scheduledFor).toLocaleString('en-GB', {
    weekday: 'short',
    day: 'numeric',
    month: 'short',
    hour: '2-digit',
    minute: '2-digit',
    timeZoneName: 'short',
  });
/** An empty text once its time has come, or if it has none. */
export const beginningOf = ({ webinar, endedAt }: Production): string => {
  const startsAt = webinar?.scheduledFor ?? '';
  return !endedAt && Date.parse(startsAt) > Date.now() ? `It begins on ${formatStart(startsAt)}.` : '';
};
/** When people can come into a closed room. */
const openingOf = (production: Production): string => beginningOf(production) || 'Try again in a moment.';
/** For people who were sent home when the host closed the room. */
export const whyClosed = (production: Production): string =>
  production.endedAt ? 'This webinar has ended.' : `The host has closed the webinar for now. ${openingOf(production)}`;

/** Says whether people in the room see the comments from the destinations. */
export const audienceSeesVero = (production: Production): boolean =>
  isRoomOpen(production) && production.webinar?.audienceSeesVero !== false;

/** Productions as webinar rooms: opening them, their settings, and the planned ones. */
export const createWebinars = (store: Store) => {
  const change = (production: Production, changes: Partial<WebinarRoom>, title = production.title): Production =>
    store.put('productions', { ...production, title, webinar: { ...NEW_ROOM, ...production.webinar, ...changes } });

  return {
    configure: (production: Production, given: Fields, signInId: string): Production => {
      if (production.endedAt) throw new Refusal(409, 'This production has ended.', { code: 'ENDED' });
      const switches = ROOM_SWITCHES.flatMap((name) =>
        typeof given[name] === 'boolean' ? [[name, given[name]] as const] : [],
      );
      const state = STATES.find((known) => known === given.state) ?? production.webinar?.state ?? 'rehearsal';
      // A planned webinar that was opened too early can be opened again.
      const openedAt = state === 'open' ? (production.webinar?.openedAt ?? new Date().toISOString()) : null;
      const openedBy = isRoomOpen(production) ? production.webinar?.openedBy : signInId;
      return change(production, {
        ...Object.fromEntries(switches),
        state,
        openedAt,
        openedBy: state === 'open' ? openedBy : undefined,
        hostSeenAt: undefined,
      });
    },
    /** Another Studio goes on with an open webinar. */
    handOver: (production: Production, openedBy: string): Production => change(production, { openedBy }),
    /** Remembers when the host was last there, for a service that starts again. */
    noteHost: (production: Production, goneForMs: number): void => {
      const seenAt = Date.now() - goneForMs;
      const notedAt = Date.parse(production.webinar?.hostSeenAt ?? '') || 0;
      if (seenAt - notedAt >= NOTED_EVERY_MS) change(production, { hostSeenAt: new Date(seenAt).toISOString() });
    },
    plan: (account: Account, given: Fields): Production => {
      const { title = 'Webinar', room } = readPlan(given);
      if (!room.scheduledFor) throw new Refusal(400, 'Choose a date and time for the webinar.');
      const production = {
        id: newId(),
        accountId: account.id,
        title,
        streamId: '',
        hostMicMuted: false,
        endedAt: null,
      };
      return change(production, { durationMinutes: LASTS_MINUTES, ...room });
    },
    changePlan: (production: Production, given: Fields): Production => {
      const { title, room } = readPlan(given);
      return change(production, room, title);
    },
    plannedBy: (account: Account): Production[] =>
      store
        .all('productions')
        .filter((production) => production.accountId === account.id && !production.endedAt && isPlanned(production)),
    /** Refuses people who use the public link while the doors are closed. `isLinkOver`: they will not open again for it. */
    checkOpen: (production: Production, isLinkOver = false): void => {
      if (isRoomOpen(production)) return;
      if (production.endedAt || isLinkOver)
        throw new Refusal(410, 'This webinar has ended or was canceled.', { code: 'ENDED' });
      throw new Refusal(409, `This webinar is not open yet. ${openingOf(production)}`, { code: 'WEBINAR_NOT_OPEN' });
    },
    shown: ({ webinar }: Production) => {
      if (!webinar) return undefined;
      const { openedBy: _openedBy, hostSeenAt: _hostSeenAt, ...shown } = webinar;
      return { ...shown, enabled: webinar.state !== 'closed' };
    },
  };
};

export type Webinars = ReturnType<typeof createWebinars>;

const ROLES = ['attendee', 'speaker', 'cohost'] as const;
type Part = NonNullable<Contribution['webinar']>;
const NEW_PART: Part = {
  permissions: { canUnmute: false, canCamera: false, canShare: false },
  isMicOpen: false,
  isMicClosed: false,
  handRaisedAt: null,
  shareRequestedAt: null,
  asked: {},
};
/** For a guest of the Studio, who can already be heard. The host's other decisions do not give them a role. */
const GUEST_PART: Part = { ...NEW_PART, isMicOpen: true };

/** In a meeting, everybody is on stage. */
const roleIn = (role: Part['role'], { webinar }: Production): Part['role'] =>
  webinar?.everyoneOnStage && role !== 'cohost' ? 'speaker' : role;

export const startPart = (role: Part['role'], production: Production): Part => ({
  ...NEW_PART,
  role: roleIn(role, production),
  isMicClosed: production.webinar?.joinMuted === true,
});

/** For people who are there when the room becomes a meeting. When the meeting ends, they stay on stage. */
export const withMeeting = (part: Part = GUEST_PART, production: Production): Part => {
  const role = roleIn(part.role, production);
  return role === part.role ? part : { ...part, role, handRaisedAt: null };
};

const mayOpenMic = ({ role, permissions }: Part, { webinar }: Production): boolean =>
  permissions.canUnmute || (!webinar?.micsLocked && (role !== 'attendee' || webinar?.attendeesCanUnmute !== false));

/**
 * Applies the microphone state that a guest's program reports. Once the host has closed a microphone, the program must
 * report it off before it can open again.
 */
export const withMicrophone = (part: Part, wantsOpen: boolean, production: Production): Part => {
  const isMicClosed = part.isMicClosed && wantsOpen;
  const isMicOpen = wantsOpen && !isMicClosed && (part.isMicOpen || mayOpenMic(part, production));
  return isMicOpen === part.isMicOpen && isMicClosed === part.isMicClosed ? part : { ...part, isMicOpen, isMicClosed };
};

/** Applies the host's decision about one person. */
export const withDecision = (part: Part = GUEST_PART, given: Fields): Part => {
  const now = new Date().toISOString();
  const { permissions, asked } = part;
  const chosenRole = ROLES.find((role) => role === given.role);
  const flag = (name: keyof Part['permissions'], before = permissions[name]) =>
    typeof given[name] === 'boolean' ? given[name] : before;
  const hasAnswer = typeof given.answerShare === 'boolean';
  return {
    ...part,
    ...(chosenRole && {
      role: chosenRole,
      onStageSince: chosenRole === 'attendee' ? undefined : (part.onStageSince ?? now),
    }),
    permissions: {
      canUnmute: flag('canUnmute', permissions.canUnmute && given.closeMic !== true),
      canCamera: flag('canCamera'),
      canShare: hasAnswer ? given.answerShare === true : flag('canShare'),
    },
    ...(given.closeMic === true && { isMicOpen: false, isMicClosed: true }),
    // An invitation to speak answers the raised hand.
    handRaisedAt: given.lowerHand === true || given.role !== undefined ? null : part.handRaisedAt,
    shareRequestedAt: hasAnswer ? null : part.shareRequestedAt,
    asked: {
      ...asked,
      ...(given.askMic === true && { microphone: now }),
      ...(given.askCamera === true && { camera: now }),
    },
  };
};

/** Applies a guest's request. */
export const withRequest = (part: Part = GUEST_PART, { handRaised, wantsToShare }: Fields): Part => {
  const now = new Date().toISOString();
  return {
    ...part,
    handRaisedAt:
      typeof handRaised === 'boolean' ? (handRaised ? (part.handRaisedAt ?? now) : null) : part.handRaisedAt,
    shareRequestedAt: wantsToShare === true ? now : part.shareRequestedAt,
  };
};
