/*
 * Passes a comment from the owner of a running broadcast to its chat and returns what the chat
 * answers.
 */
import { asFields, asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Routes } from '../http/routes';
import type { UserServices } from './services';

export const commentRoutes = ({ signIns, broadcasts, chat }: UserServices): Routes => ({
  'POST comments/': (call) => {
    const { account } = signIns.signedIn(call);
    const broadcast = broadcasts.findRunning(asText(call.body.streamId));
    if (!broadcast) throw new Refusal(404, 'This broadcast has ended.', { code: 'STREAM_NOT_FOUND' });
    // Comes after the search, since ownership can be judged only on a broadcast that was found:
    // 404 goes before 403.
    if (broadcast.accountId !== account.id) throw new Refusal(403, 'This is not your broadcast.');
    return { comment: chat.answer(broadcast, asFields(call.body.comment)) };
  },
});
