/*
 * Builds four platform icons as lucide-react components from shapes on its 24 by 24 grid.
 * src/ui/pictures/platformMarks.ts exports the same four names with the same shapes, but nothing
 * links the two, so a drawing changed here stays as it was there.
 */
import { createLucideIcon } from 'lucide-react';

/** Marks of platforms, drawn like every other icon. */

export const FacebookMark = createLucideIcon('facebook-mark', [
  ['path', { d: 'M18 2h-3a5 5 0 0 0-5 5v3H7v4h3v8h4v-8h3l1-4h-4V7a1 1 0 0 1 1-1h3z', key: 'f' }],
]);

export const LinkedInMark = createLucideIcon('linkedin-mark', [
  ['path', { d: 'M16 8a6 6 0 0 1 6 6v7h-4v-7a2 2 0 0 0-2-2 2 2 0 0 0-2 2v7h-4v-7a6 6 0 0 1 6-6z', key: 'n' }],
  ['rect', { width: '4', height: '12', x: '2', y: '9', key: 'i' }],
  ['circle', { cx: '4', cy: '4', r: '2', key: 'dot' }],
]);

/**
 * One path holds the closed frame and both inner lines, so a single key is enough.
 */
export const TwitchMark = createLucideIcon('twitch-mark', [
  ['path', { d: 'M21 2H3v16h5v4l4-4h5l4-4V2zm-10 9V7m5 4V7', key: 'frame' }],
]);

export const YouTubeMark = createLucideIcon('youtube-mark', [
  [
    'path',
    {
      d: 'M2.5 17a24.12 24.12 0 0 1 0-10 2 2 0 0 1 1.4-1.4 49.56 49.56 0 0 1 16.2 0A2 2 0 0 1 21.5 7a24.12 24.12 0 0 1 0 10 2 2 0 0 1-1.4 1.4 49.55 49.55 0 0 1-16.2 0A2 2 0 0 1 2.5 17',
      key: 'frame',
    },
  ],
  ['path', { d: 'm10 15 5-3-5-3z', key: 'play' }],
]);
