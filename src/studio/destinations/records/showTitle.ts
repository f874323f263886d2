import { isBroadcasting, type StudioState } from '../../runtime';

/** Says which show the title is for, since it stays from one show to the next. */
export const showTitleHint = (state: StudioState): string => {
  const { streamTitle, lastShowTitle } = state;
  if (isBroadcasting(state)) return 'Changes are for your next show';
  if (lastShowTitle && streamTitle.trim() === lastShowTitle) return 'Title of your last show';
  return 'For Facebook, YouTube, LinkedIn and Twitch';
};
