import type { StudioNotice } from '../../runtime';

/** A command that is refused says why. */
export const notAvailable = (reason: string): StudioNotice => ({ title: 'Not available', text: reason });
