/*
 * Turns the facts about one session log into the title and subtitle under which it is listed.
 */
import type { SessionLogEntry } from '../../../bridge/app/logs';
import { sizeText } from '../../ui';

const twoDigits = (number: number): string => String(number).padStart(2, '0');

/** The title says when a session began, in local time. */
export const logSessionTitle = ({ name, startedAtMs, size, current }: Omit<SessionLogEntry, 'modifiedAtMs'>) => {
  const at = new Date(startedAtMs);
  // `getMonth` counts from 0, so March is 2 + 1 and is padded to "03".
  const day = [at.getFullYear(), twoDigits(at.getMonth() + 1), twoDigits(at.getDate())].join('-');
  return {
    title: startedAtMs > 0 ? `${day} ${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}` : name,
    subtitle: (size > 0 ? sizeText(size) : 'empty') + (current ? ' · this launch' : ''),
  };
};
