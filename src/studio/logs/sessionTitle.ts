import type { SessionLogEntry } from '../../../bridge/app/logs';

const twoDigits = (number: number): string => String(number).padStart(2, '0');

const sizeText = (bytes: number): string => {
  if (bytes <= 0) return 'empty';
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1024 * 1024 ? `${Math.round(bytes / 1024)} KB` : `${(bytes / 1024 / 1024).toFixed(1)} MB`;
};

/** The title says when a session began, in local time. */
export const logSessionTitle = ({ name, startedAtMs, size, current }: Omit<SessionLogEntry, 'modifiedAtMs'>) => {
  const at = new Date(startedAtMs);
  const day = [at.getFullYear(), twoDigits(at.getMonth() + 1), twoDigits(at.getDate())].join('-');
  return {
    title: startedAtMs > 0 ? `${day} ${twoDigits(at.getHours())}:${twoDigits(at.getMinutes())}` : name,
    subtitle: sizeText(size) + (current ? ' · this launch' : ''),
  };
};
