import type { Failure } from '../../../bridge/declaration';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { Store } from '../../store';
import { displayNameOf } from '../account';
import type { ChatItem } from '../program';
import type { Notices, StudioState, StudioUser } from '../runtime';

export const LONGEST_MESSAGE = 500;
const FAILED = 'Unable to send your comment. Please try again later';

/**
 * The service also sends the host's message back as a chat event. If its answer is lost, Studio waits this long for that event.
 */
const HEARD_WITHIN_MS = 3000;

/** `message` is the reason, which the writer reads below the field. */
export type Sent = { ok: true } | { ok: false; message: string };

type PostComment = NonNullable<NonNullable<VarNeloBridge['user']>['postComment']>;

/** The host's own message, tied to its conversation: a new one may have begun before the answer comes. */
export type OwnMessage = { heard: Promise<void>; isHeard: () => boolean; add: () => void };

export type Given = {
  store: Store<StudioState>;
  host: VarNeloBridge['user'];
  canPost: boolean;
  session: () => { token: string; user: StudioUser | null };
  notices: Pick<Notices, 'showNoticeModal'>;
  addLog: (line: string) => void;
  expectOwn: (item: ChatItem) => OwnMessage;
};

const newId = (now: number): string => `desktop-${now}-${Math.random().toString(16).slice(2)}`;

/** Sends the host's messages to the viewers of all platforms. */
export const createSending = ({ store, host, canPost, session, notices, addLog, expectOwn }: Given) => {
  /**
   * A message whose answer was lost. If the host sends it again it keeps its id, so the service does not post it twice.
   */
  let uncertain: { streamId: string; comment: ChatItem } | undefined;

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

  /** Gives the reason if the message was not sent. */
  const say = async (post: PostComment, streamId: string, comment: ChatItem): Promise<string | undefined> => {
    uncertain = undefined;
    const own = expectOwn(comment);
    const answered = post({ token: session().token, streamId, comment }).catch(
      ({ message }: Error): Failure => ({ ok: false, message }),
    );
    const answer = await Promise.race([own.heard, answered]);
    const refusal = answer && !answer.ok ? answer : undefined;
    const isLost = refusal?.status === 0;
    if (isLost) await Promise.race([own.heard, new Promise((resolve) => setTimeout(resolve, HEARD_WITHIN_MS))]);
    if (refusal && !own.isHeard()) {
      if (isLost) uncertain = { streamId, comment };
      return refusal.message || FAILED;
    }
    own.add();
    return undefined;
  };

  return async (given: string): Promise<Sent> => {
    const value = given.trim();
    if (!value) return { ok: false, message: '' };
    if (!canPost || !host?.postComment)
      return refuse('Chat posting unavailable', 'You can read chat here, but not write.');
    if (value.length > LONGEST_MESSAGE)
      return refuse('Message is too long', `Chat messages are limited to ${LONGEST_MESSAGE} characters.`);
    const { isVero, veroStreamId } = store.getState();
    if (!isVero || !veroStreamId) {
      addLog('[chat] message was not sent: start a live stream first.');
      return { ok: false, message: 'Nobody is watching yet. Start a broadcast first.' };
    }
    const isAgain = uncertain?.streamId === veroStreamId && uncertain.comment.value === value;
    const comment = (isAgain && uncertain?.comment) || commentOf(value);
    const message = await say(host.postComment, veroStreamId, comment);
    if (message) {
      addLog(`[chat] send failed: ${message}`);
      return { ok: false, message };
    }
    addLog('[chat] message sent to the active live destinations through the user server comments endpoint.');
    return { ok: true };
  };
};
