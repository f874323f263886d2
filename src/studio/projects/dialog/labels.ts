/*
 * Words the age and preset count of a project for its row in the list.
 */
import type { ProjectListEntry } from '../../../../bridge/media/projects';

const plural = (count: number): string => (count === 1 ? '' : 's');

export const projectEditedLabel = (updatedAt: number, now = Date.now()): string => {
  // A time of 0 counts as unknown.
  if (!updatedAt) return 'Saved locally';
  // A time in the future counts as 0 seconds.
  const seconds = Math.max(0, Math.round((now - updatedAt) / 1000));
  if (seconds < 60) return 'Edited just now';
  const minutes = Math.round(seconds / 60);
  if (minutes < 60) return `Edited ${minutes} min ago`;
  const hours = Math.round(minutes / 60);
  if (hours < 24) return `Edited ${hours} hr ago`;
  // Each step rounds the one before: 35 hours give 1 day, but 36 give 2 and show the date.
  if (Math.round(hours / 24) === 1) return 'Edited yesterday';
  return `Edited ${new Date(updatedAt).toLocaleDateString(undefined, { month: 'short', day: 'numeric' })}`;
};

export const projectMetaLabel = ({ unreadable, presetCount }: ProjectListEntry): string =>
  unreadable ? 'Could not read project file' : `${presetCount} workspace preset${plural(presetCount)}`;
