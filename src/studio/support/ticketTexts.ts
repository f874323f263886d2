/*
 * Turns ticket records into the short English lines shown in the list, the thread and the closing
 * notice. The functions return strings and change nothing. Parts that are empty or unreadable are
 * left out together with their separator, so callers need no checks of their own. Dates are parsed
 * in one place and then read in the local time zone.
 */
import { cutText } from '../../cutText';
import type { SupportTicketDetail, SupportTicketSummary, TicketReply } from './ticketRecords';

const LONGEST_PREVIEW = 140;
const MONTHS = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun', 'Jul', 'Aug', 'Sep', 'Oct', 'Nov', 'Dec'];
const STATES = {
  'waiting-team': { short: 'Waiting', long: 'Waiting for the VarNelo team' },
  answered: { short: 'Waiting for you', long: 'Waiting for your reply' },
  closed: { short: 'Closed', long: 'Closed' },
};

export const contactSupportMenuLabel = (answered: number): string =>
  answered > 0 ? `Contact support (${answered})` : 'Contact support';

const twoDigits = (number: number): string => String(number).padStart(2, '0');
const dayOf = (date: Date): string => `${date.getDate()} ${MONTHS[date.getMonth()]}`;
/**
 * An unreadable time does not make the Date constructor throw; it gives a date whose time is NaN.
 * Returning undefined lets the callers leave the date out instead of printing "NaN undefined".
 */
const parsed = (time: string): Date | undefined => {
  const date = new Date(time);
  return Number.isNaN(date.getTime()) ? undefined : date;
};

/** For example "5 Mar 2026, 09:07", in the operator's time zone. */
export const formatTicketDate = (time: string, { hasYear = true } = {}): string => {
  const date = parsed(time);
  if (!date) return '';
  const clock = `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
  return `${dayOf(date)}${hasYear ? ` ${date.getFullYear()}` : ''}, ${clock}`;
};

export const ticketMetaLine = ({ category, product, createdAt, replyCount }: SupportTicketSummary): string => {
  // Zero replies give false, which the filter below removes like an empty category, so no stray
  // dot is left in the line.
  const replies = replyCount > 0 && `${replyCount} ${replyCount === 1 ? 'reply' : 'replies'}`;
  return [category, product, formatTicketDate(createdAt), replies].filter(Boolean).join(' · ');
};

export const ticketPreviewLine = (message: string): string => {
  const lines = message.split(/\r?\n/).map((line) => line.trim());
  // Blank lines are '' after trimming, so find skips them. A message of nothing but blanks gives
  // ''.
  const first = lines.find(Boolean) ?? '';
  // One place is kept for the ellipsis: 200 letters become 139 and "…", 140 in all.
  return first.length > LONGEST_PREVIEW ? `${cutText(first, LONGEST_PREVIEW - 1)}…` : first;
};

/**
 * An unread reply outranks the state, so even a closed ticket shows "New reply" until it is read.
 */
export const ticketChip = ({ unread, state }: SupportTicketSummary): string =>
  unread ? 'New reply' : STATES[state].short;

export const ticketHeadLine = ({ state, category, product }: SupportTicketDetail): string =>
  [STATES[state].long, category, product].filter(Boolean).join(' · ');

/**
 * The name is ignored for the user's own words, and a blank one falls back to the team's name.
 */
export const authorOf = ({ from, authorName }: Pick<TicketReply, 'from' | 'authorName'>): string =>
  from === 'user' ? 'You' : authorName.trim() || 'VarNelo team';

export const ticketClosedNotice = ({ closedAt, closedBy }: SupportTicketDetail): string => {
  const date = parsed(closedAt);
  const when = date ? ` on ${dayOf(date)} ${date.getFullYear()}` : '';
  if (closedBy === 'user') return `You closed this ticket${when}.`;
  return `This ticket was closed${when}${closedBy === 'auto' ? ', 14 days after our answer' : ''}.`;
};

export const openTicketsLimit = (openCount: number): string =>
  `You have ${openCount} open tickets. You can open a new one once one of them is closed - you can close one yourself from inside it.`;
