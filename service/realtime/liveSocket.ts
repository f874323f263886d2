/*
 * Lets a signed-in account follow one of its own broadcasts. The middleware compares the token's
 * account with the broadcast's owner and leaves the stream id on the socket; the connection
 * handler joins the room of that id, and `tell` sends to the same room. Until `open` has run,
 * `tell` does nothing.
 */
import type { Server } from 'socket.io';
import type { SignIns } from '../accounts/signIns';
import type { Chat } from '../chat/chat';
import { asText } from '../http/fields';
import type { Broadcasts } from '../mediaApi/broadcasts';

/** The connection over which a Studio follows its own broadcast. */
export const createLiveSocket = (signIns: SignIns) => {
  let server: Server | undefined;
  return {
    open: (opened: Server, broadcasts: Broadcasts, chat: Chat): void => {
      server = opened;
      opened.use((socket, next) => {
        const signedIn = signIns.findSignedIn(asText(socket.handshake.auth.token));
        const broadcast = broadcasts.find(asText(socket.handshake.query.streamId));
        if (!signedIn || !broadcast || broadcast.accountId !== signedIn.account.id)
          return next(new Error('Unauthorized'));
        socket.data.streamId = broadcast.id;
        next();
      });
      opened.on('connection', (socket) => {
        const { streamId } = socket.data;
        socket.join(streamId);
        // Tell the Studio what it missed while it was not connected.
        const { endReason, startedAt } = broadcasts.find(streamId) ?? {};
        // The end reason is tested first, so a broadcast that has both started and ended is
        // reported only as finished.
        if (endReason) socket.emit('stream-finished', { reason: endReason });
        else if (startedAt) socket.emit('stream-live', { streamId });
        socket.emit('Chat-Data', chat.missed(streamId));
      });
    },
    tell: (streamId: string, event: string, payload: unknown): void => {
      server?.in(streamId).emit(event, payload);
    },
  };
};
export type LiveSocket = ReturnType<typeof createLiveSocket>;
