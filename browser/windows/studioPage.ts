/** What a Studio says to every window of this browser. Its own ones join it, also those that the page before it opened. */
export const STUDIO_IS_BACK = 'varnelo-studio-is-back';

/** The page that has opened a window, as that window sees it. */
export type StudioPage = {
  /** False for a window that is not of the Studio's own version. */
  varneloJoinStudio?: (popup: Window, version: string) => boolean;
};
