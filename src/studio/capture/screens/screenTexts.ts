/*
 * Holds the wording of the notices about screen sharing, keyed by the situation in which they are
 * shown. `satisfies` checks each entry against the notice type and keeps the exact keys, so a
 * misspelled key does not compile where an entry is used.
 */
import type { StudioNotice } from '../../runtime';

/**
 * Used for a source without a picture and for one that is gone. Whoever compares only titles, as
 * the tests do, cannot tell these two apart.
 */
const COULD_NOT_START = 'Screen sharing could not start';

export const SCREEN_NOTICES = {
  alreadyStarting: {
    title: 'Screen sharing is already starting',
    text: 'Wait for the current screen request to finish, then try again.',
  },
  notListed: {
    title: 'Screens could not be loaded',
    text: 'Studio could not load the available screens and windows. Close any system sharing prompt, then try again.',
  },
  alreadyShared: { title: 'Screen already shared', text: 'This screen is already shared. Use the existing source.' },
  sceneChanged: {
    title: 'Screen not added',
    text: 'The screen is ready, but you have changed the scene since. Add it again where you want it.',
  },
  noPicture: {
    title: COULD_NOT_START,
    text: 'The selected source did not provide a picture. Reopen the picker and choose another screen or window.',
  },
  unavailable: {
    title: COULD_NOT_START,
    text: 'The selected screen or window is no longer available. Reopen the picker and select it again.',
  },
  noSound: {
    title: 'Computer sound is unavailable',
    text: 'The screen is shared without computer sound. Add a loopback input in the mixer, or share a source that has sound.',
  },
} satisfies Record<string, StudioNotice>;
