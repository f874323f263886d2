/**
 * A Studio sends this to every window of the browser. Its own windows join it, even those that the page before it
 * opened.
 */
export const STUDIO_IS_BACK = 'varnelo-studio-is-back';

/** The page that opened a window, as that window sees it. */
export type StudioPage = {
  /** Returns false if the window belongs to another version of the Studio. */
  varneloJoinStudio?: (popup: Window, version: string) => boolean;
};
