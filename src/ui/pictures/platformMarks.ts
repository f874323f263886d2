/*
 * Builds React icon components from bare SVG shapes with the factory of lucide-react, so they take
 * the same props as the library's own icons. Coordinates lie on a 24 by 24 grid, and shapes are
 * stroked in the current colour without a fill, so a closed path shows as an outline. The key of a
 * shape becomes its React key and must be unique within its icon.
 */
import { createLucideIcon } from 'lucide-react';

/** The logos of platforms, in the style of the other icons. */

export const FacebookMark = createLucideIcon('facebook-mark', [
  ['path', { d: 'M18 2h-3a5 5 0 0 0-5 5v3H7v4h3v8h4v-8h3l1-4h-4V7a1 1 0 0 1 1-1h3z', key: 'f' }],
]);

export const LinkedInMark = createLucideIcon('linkedin-mark', [
  ['path', { d: 'M16 8a6 6 0 0 1 6 6v7h-4v-7a2 2 0 0 0-2-2 2 2 0 0 0-2 2v7h-4v-7a6 6 0 0 1 6-6z', key: 'n' }],
  ['rect', { width: '4', height: '12', x: '2', y: '9', key: 'i' }],
  ['circle', { cx: '4', cy: '4', r: '2', key: 'dot' }],
]);

/**
 * After z the pen is back at 21,2, so m-10 9 starts the first inner line at 11,11, and m5 4 the
 * second at 16,11.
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

/**
 * The dot is a line of length 0.01. It is visible because the round line caps widen it to the
 * stroke width.
 */
export const InstagramMark = createLucideIcon('instagram-mark', [
  ['rect', { width: '20', height: '20', x: '2', y: '2', rx: '5', key: 'frame' }],
  ['circle', { cx: '12', cy: '12', r: '4', key: 'lens' }],
  ['path', { d: 'M17.5 6.5h.01', key: 'dot' }],
]);

export const TikTokMark = createLucideIcon('tiktok-mark', [
  ['path', { d: 'M9 12a4 4 0 1 0 4 4V3c.5 3 2.5 5 6 5', key: 'note' }],
]);

export const KickMark = createLucideIcon('kick-mark', [
  ['path', { d: 'M4 3h6v5h2V5.5h2V3h6v6h-2v2h-2v2h2v2h2v6h-6v-2.5h-2V16h-2v5H4z', key: 'k' }],
]);

/**
 * The fold starts on the third corner of the plane, 8.1,13.1 (21.5 - 19 + 5.6 and 3.5 + 7.4 +
 * 2.2), so move both together.
 */
export const TelegramMark = createLucideIcon('telegram-mark', [
  ['path', { d: 'm21.5 3.5-19 7.4 5.6 2.2L18 6.5l-7.5 8.4 6.6 5.1z', key: 'plane' }],
  ['path', { d: 'M8.1 13.1v6.4l2.9-3.3', key: 'fold' }],
]);

export const XMark = createLucideIcon('x-mark', [
  ['path', { d: 'M3 3h4.5L21 21h-4.5z', key: 'stroke' }],
  ['path', { d: 'M20 3 4 21', key: 'line' }],
]);

export const VimeoMark = createLucideIcon('vimeo-mark', [
  ['path', { d: 'M2.5 8 7 4c3 0 3 8 4.5 8S15 8.5 13 8c1-3 3-4.5 5.5-4 5 1-1 13-8 16-4 0-3.5-10-5.5-11z', key: 'v' }],
]);

export const AmazonMark = createLucideIcon('amazon-mark', [
  ['path', { d: 'M3 15c5 4.5 12 5 17 1.5', key: 'smile' }],
  ['path', { d: 'M17 15.5c1.5-.5 3-.5 4 0 .2 1.5-.5 3-1.5 4', key: 'tip' }],
  ['path', { d: 'M15 12V7a3 3 0 0 0-6-.5M15 8.5c-8 0-7 5-4 5 2 0 4-1.5 4-4', key: 'a' }],
]);

export const SnapStreamMark = createLucideIcon('snapstream-mark', [
  ['path', { d: 'M12 2 3.5 7v10l8.5 5 8.5-5V7z', key: 'frame' }],
  ['path', { d: 'm10 8.5 5.5 3.5-5.5 3.5z', key: 'play' }],
]);
