type Press = Pick<KeyboardEvent, 'code' | 'ctrlKey' | 'altKey'> & Partial<Pick<KeyboardEvent, 'getModifierState'>>;

/**
 * Keys that may belong to the show: all with Ctrl+Alt, and F keys except those that the browser keeps. Nothing else takes
 * them, so that TAKE and mute always work. AltGr is excluded: it counts as Ctrl+Alt, but types characters.
 */
export const isShowKey = (press: Press): boolean =>
  /^F(?!5$|12$)\d+$/.test(press.code) || (press.ctrlKey && press.altKey && !press.getModifierState?.('AltGraph'));

/** An element with this attribute gets every other key that is pressed in it. */
export const TAKES_KEYS = '[data-takes-keys]';

/** An element with this attribute gets all keys: Settings records those of a shortcut, which must not run it. */
export const RECORDS_KEYS = '[data-records-keys]';
