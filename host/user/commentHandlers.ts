/*
 * Sends one chat comment to the service and returns its status and data. The token, the stream id
 * and the text are checked in that order before any request, so the page gets the first message
 * that applies. A failed request is logged through `diagnose` and returned as a failure.
 */
import type { Failure, Result } from '../../bridge/declaration';
import { fieldsOf, textOf } from '../../bridge/reading';
import { ApiFailure, normalizeAxiosError, statusOf } from '../api/failures';
import type { Shared } from '../shared';
import { signInAgain, type UserRecords } from './userApi';

const FAILED = 'Unable to send your comment. Please try again later';
const refused = (message: string): Failure => ({ ok: false, message });

/** Sends the host's comments to the service, which passes them on to the destinations. */
export const registerCommentHandlers = ({
  bridge,
  clients,
  account,
  diagnose,
}: UserRecords & Pick<Shared, 'diagnose'>): void => {
  bridge.answer('user', 'postComment', async (request): Promise<Result<{ status: number; data: unknown }>> => {
    const token = account.tokenFromPayload(request);
    if (!token) return signInAgain;
    const { streamId, comment } = fieldsOf(request);
    if (!textOf(streamId)) return refused('Stream ID is missing. Start a live stream before sending chat messages.');
    // The trim is only for this check. The comment itself is sent as given, with its outer spaces.
    if (!textOf(fieldsOf(comment).value).trim()) return refused('Comment text is empty.');
    try {
      const body = { streamId, comment };
      const { data, status } = await clients.userAxios('comments/', { method: 'POST', token, body });
      return { ok: true, status, data };
    } catch (failure) {
      const status = statusOf(failure);
      const message = normalizeAxiosError(failure, FAILED);
      // The full answer of the service goes only to the log; the page gets the status and the
      // message.
      const answer = failure instanceof ApiFailure ? failure.data : undefined;
      diagnose('[VarNelo Desktop] user:post-comment failed', { status, answer, message });
      return { ok: false, status, message };
    }
  });
};
