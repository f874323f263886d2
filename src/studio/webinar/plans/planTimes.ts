import type { PlannedWebinar } from '../../../../bridge/guests/production';

export const WEBINAR_LENGTHS = [30, 45, 60, 90, 120, 180];
export const USUAL_LENGTH = 60;

const startOf = ({ production }: PlannedWebinar): number => Date.parse(production.webinar?.scheduledFor ?? '');
const endOf = (plan: PlannedWebinar): number =>
  startOf(plan) + (plan.production.webinar?.durationMinutes || USUAL_LENGTH) * 60_000;

/** How long the link works after the scheduled end, in case the webinar starts late. */
const LINK_OUTLASTS_MS = 24 * 60 * 60_000;

/** The webinars whose link still works, the next one first. Includes late ones and those that are running. */
export const upcomingWebinars = (plans: readonly PlannedWebinar[], now = Date.now()): PlannedWebinar[] =>
  plans
    .filter(({ production }) => production.status !== 'ended')
    .filter((plan) => endOf(plan) + LINK_OUTLASTS_MS > now)
    .sort((a, b) => startOf(a) - startOf(b));

/** People come to the door up to this long before the start. */
const GATHERS_MS = 60 * 60_000;

/**
 * The webinar in front of which people may be waiting: the one whose time is nearest, past or to come. Of several that
 * are equally near, the one that has begun last, or else the first to begin.
 */
export const nearestWebinar = (plans: readonly PlannedWebinar[], now = Date.now()): PlannedWebinar | undefined => {
  const all = upcomingWebinars(plans, now);
  const distanceTo = (plan: PlannedWebinar) => Math.max(startOf(plan) - GATHERS_MS - now, now - endOf(plan), 0);
  const least = Math.min(...all.map(distanceTo));
  const nearest = all.filter((plan) => distanceTo(plan) === least);
  return nearest.findLast((plan) => startOf(plan) <= now) ?? nearest[0];
};

/** For example "45 min", "1 h" or "1 h 30". */
export const formatWebinarLength = (given: number): string => {
  const minutes = Math.max(0, Math.round(given) || 0);
  if (minutes < 60) return `${minutes} min`;
  const rest = minutes % 60;
  return `${Math.floor(minutes / 60)} h${rest > 0 ? ` ${String(rest).padStart(2, '0')}` : ''}`;
};

/** For example "Sat 2 May · 15:00 · 1 h". */
export const formatScheduleLine = (scheduledFor: string | null | undefined, minutes?: number | null): string => {
  const start = new Date(scheduledFor ?? '');
  if (Number.isNaN(start.getTime())) return 'No time set';
  const date = start.toLocaleDateString('en-GB', { weekday: 'short', day: 'numeric', month: 'short' });
  const time = start.toLocaleTimeString('en-GB', { hour: '2-digit', minute: '2-digit' });
  return [date.replace(/,/g, ''), time, ...(minutes ? [formatWebinarLength(minutes)] : [])].join(' · ');
};

/** Converts the values of date and time fields from the operator's time zone. `null` if they are incomplete. */
export const scheduleTimeToIso = (date: string, time: string): string | null => {
  if (!/^\d{4}-\d{2}-\d{2}$/.test(date) || !/^\d{2}:\d{2}$/.test(time)) return null;
  const start = new Date(`${date}T${time}`);
  return Number.isNaN(start.getTime()) ? null : start.toISOString();
};

/** The next full hour that is at least half an hour away. */
export const defaultScheduleSlot = (now = new Date()): { date: string; time: string } => {
  const slot = new Date(now.getTime() + 30 * 60_000);
  slot.setHours(slot.getHours() + 1, 0, 0, 0);
  const [month, day, hours] = [slot.getMonth() + 1, slot.getDate(), slot.getHours()].map((part) =>
    String(part).padStart(2, '0'),
  );
  return { date: `${slot.getFullYear()}-${month}-${day}`, time: `${hours}:00` };
};
