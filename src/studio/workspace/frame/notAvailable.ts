import type { StudioNotice } from '../../runtime';

/** The notice for a command that is refused. */
export const notAvailable = (reason: string): StudioNotice => ({ title: 'Not available', text: reason });
