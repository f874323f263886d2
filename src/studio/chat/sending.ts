import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { Store } from '../../store';
import { displayNameOf } from '../account';
import type { ChatItem } from '../program';
import type { Notices, StudioState, StudioUser } from '../runtime';

export const LONGEST_MESSAGE = 500;
const FAILED = 'Unable to send your comment. Please try again later';

/** `message` is the reason, for the one who has written. */
export type Sent = { ok: true } | { ok: false; message: string };

export type Given = {
  store: Store<StudioState>;
  host: VarNeloBridge['user'];
  canPost: boolean;
  session: () => { token: string; user: StudioUser | null };
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
  /** Shows it as if it had been heard. */
  add: (item: ChatItem) => void;
  /** Whether the service has told of it already. */
  wasHeard: (item: ChatItem) => boolean;
};

const newId = (now: number): string => `desktop-${now}-${Math.random().toString(16).slice(2)}`;

/** What the host says to everybody who watches, wherever they do. */
export const createSending = ({ store, host, canPost, session, notices, addLog, add, wasHeard }: Given) => {
  const refuse = (title: string, text: string): Sent => {
    notices.showNoticeModal({ title, text });
    return { ok: false, message: text };
  };
  const commentOf = (value: string): ChatItem => {
    const user = store.getState().user ?? session().user;
    const now = Date.now();
    return {
      id: newId(now),
      value,
      type: 'comment',
      platformName: 'varnelo',
      profileDisplayName: displayNameOf(user),
      profilePhotoUrl: user?.pictureURL ?? '',
      isCommentByStreamer: true,
      paidStars: 0,
      timestamp: now,
    };
  };

  return async (given: string): Promise<Sent> => {
    const value = given.trim();
    if (!value) return { ok: false, message: '' };
    if (!canPost || !host?.postComment)
      return refuse('Chat posting unavailable', 'This host can receive chat but cannot post messages.');
    if (value.length > LONGEST_MESSAGE)
      return refuse('Message is too long', `Chat messages are limited to ${LONGEST_MESSAGE} characters.`);
    const { isVero, veroStreamId } = store.getState();
    if (!isVero || !veroStreamId) {
      addLog('[chat] message was not sent: start a live stream first.');
      return { ok: false, message: 'Nobody is watching yet. Start a broadcast first.' };
    }
    const comment = commentOf(value);
    try {
      const answer = await host.postComment({ token: session().token, streamId: veroStreamId, comment });
      if (!answer.ok) throw new Error(answer.message || FAILED);
    } catch (failure) {
      // Only the answer was lost: whoever tries again would say it twice.
      if (wasHeard(comment)) return { ok: true };
      const message = (failure instanceof Error && failure.message) || FAILED;
      addLog(`[chat] send failed: ${message}`);
      return { ok: false, message };
    }
    add(comment);
    addLog('[chat] message sent to the active live destinations through the user server comments endpoint.');
    return { ok: true };
  };
};
