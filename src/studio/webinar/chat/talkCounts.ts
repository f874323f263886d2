import type { Talk } from './createRoomChat';
import { countUnread } from './roomTalk';

export const countOpenQuestions = ({ questions }: Talk): number =>
  questions.filter(({ status }) => status === 'open').length;

export const countUnreadMessages = ({ messages, lastSeenId }: Talk): number => countUnread(messages, lastSeenId);
