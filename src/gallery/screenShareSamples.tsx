/*
 * Shows the screen share dialog with seven sources and with none. The thumbnails are drawn as
 * small SVG pictures in data URLs, so no image files are needed.
 */
import type { PickerSource } from '../../bridge/devices/desktop';
import { ScreenShareDialog } from '../studio/capture';

/**
 * Only the ratio of width to height counts, as the SVG scales. The encoding is needed because a
 * raw `#` or `%` would break the URL.
 */
const pictureOf = (width: number, height: number, hue: number): string =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}"><rect width="100%" height="100%" fill="hsl(${hue} 25% 45%)"/><rect width="100%" height="8%" fill="hsl(${hue} 25% 25%)"/></svg>`,
  )}`;

/**
 * The id is made of type and name, so two sources of one type need different names.
 */
const source = (type: PickerSource['type'], name: string, thumbnail = ''): PickerSource => ({
  id: `${type}:${name}`,
  name,
  type,
  thumbnail,
  appIcon: '',
});

/**
 * The shapes range from 3:4 to 3:1, and "Music" has no thumbnail at all.
 */
const SOURCES = [
  source('screen', 'Screen eDP-1', pictureOf(16, 10, 210)),
  source('screen', 'Screen HDMI-1', pictureOf(16, 9, 160)),
  source('window', 'Quarterly figures, final version for the broadcast - Slides', pictureOf(4, 3, 30)),
  source('window', 'Running order', pictureOf(3, 4, 80)),
  source('window', 'Terminal', pictureOf(16, 9, 260)),
  source('window', 'Music'),
  source('window', 'Stopwatch', pictureOf(3, 1, 320)),
];
const nothing = () => {};

const picker = (sources: PickerSource[]) => () => (
  <ScreenShareDialog
    sources={sources}
    layout="focusContent"
    hasSound
    isStarting={false}
    onOptions={nothing}
    onStart={nothing}
    onClose={nothing}
  />
);

export const ShareScreen = picker(SOURCES);
export const NothingToShare = picker([]);
