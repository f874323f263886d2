import { isBroadcasting, type StudioState } from '../../runtime';

/** Says which show the title is for, since it stays from one show to the next. */
export const showTitleHint = (state: StudioState): string => {
  const title = state.streamTitle.trim();
  if (isBroadcasting(state)) return 'Changes are for your next show';
  if (title && title === state.lastShowTitle) return 'Title of your last show';
  return 'To Facebook, YouTube, LinkedIn and Twitch';
};
