import { useStore } from '../../../store';
import { isBroadcasting, useStudio } from '../../runtime';
import { useWebinar } from '../createWebinar';
import type { Talk } from './createRoomChat';
import { countNewComments, countUnread } from './roomTalk';

export const countOpenQuestions = ({ questions }: Talk): number =>
  questions.filter(({ status }) => status === 'open').length;

/** The number of messages and comments since the host last looked at the chat. */
export const useUnreadTalk = (): number => {
  const { talk } = useWebinar();
  const said = useStore(talk, ({ messages, lastSeenId }) => countUnread(messages, lastSeenId));
  const lastComment = useStore(talk, (now) => now.lastComment);
  // The comments of the last show stay until the next one begins.
  return said + useStudio((state) => (isBroadcasting(state) ? countNewComments(state.chatData, lastComment) : 0));
};
