/*
 * Connects watch pages to the chat of one broadcast through a Socket.IO namespace. The handshake
 * checks the page's view token, and the connection then joins a room named after the stream.
 * Comments and hearts go from the page to the chat, and tell sends the chat's items back to that
 * room. Until open has run, tell does nothing.
 */
import type { Server } from 'socket.io';
import { asFields, asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Broadcasts } from '../mediaApi/broadcasts';
import type { Chat, ChatItem } from './chat';

const NAMESPACE = '/audience';

/** The open watch pages. Each is a viewer, who reads the conversation and takes part in it. */
export const createAudience = () => {
  let server: Server | undefined;
  return {
    open: (opened: Server, broadcasts: Broadcasts, chat: Chat): void => {
      server = opened;
      const audience = opened.of(NAMESPACE);
      audience.use((socket, next) => {
        const { streamId, token } = asFields(socket.handshake.auth);
        const broadcast = broadcasts.findRunning(asText(streamId));
        // A refused page gets no connection event, so it is never counted.
        if (!broadcast || broadcast.viewToken !== token) return next(new Error('Unauthorized'));
        socket.data.streamId = broadcast.id;
        next();
      });
      audience.on('connection', (socket) => {
        const { streamId } = socket.data;
        socket.join(streamId);
        chat.count(streamId, 1);
        socket.on('disconnect', () => chat.count(streamId, -1));
        for (const kind of ['comment', 'heart'] as const)
          socket.on(kind, (given) => {
            try {
              // A page can outlive its broadcast; what it sends after the end is dropped without
              // an answer.
              if (broadcasts.findRunning(streamId)) chat[kind](streamId, asFields(given));
            } catch (error) {
              // Only refusals, such as a comment that is too long, are meant for the viewer.
              if (!(error instanceof Refusal)) throw error;
              socket.emit('refused', error.message);
            }
          });
      });
    },
    tell: (streamId: string, item: ChatItem): void => {
      server?.of(NAMESPACE).in(streamId).emit('said', item);
    },
  };
};
