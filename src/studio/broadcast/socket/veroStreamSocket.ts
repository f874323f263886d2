import { io } from 'socket.io-client';
import { REMOTE_CAMERA_EVENTS, type RemoteCameraEvent } from './remoteCameras';

const RECONNECTION = { reconnectionDelay: 1000, reconnectionDelayMax: 8000, timeout: 15_000 };

export type VeroStreamSocketHandlers = {
  onConnect: () => void;
  onDisconnect: () => void;
  onStreamVero: () => void;
  onStreamFinished: (payload: unknown) => void;
  onStreamFailed: (payload: unknown) => void;
  onStreamIssue: (payload: unknown) => void;
  onChatData: (payload: unknown) => void;
  onRemoteCamera: (event: RemoteCameraEvent, payload: unknown) => void;
  onSocketError: (kind: 'error' | 'connect_error', error: unknown) => void;
};

export type VeroStreamAddress = {
  streamId: string;
  /** Read for every connection: a broadcast may last longer than the token that it began with. */
  token: () => string;
};

/** Listens to the media server's events of one broadcast. Returns the function that stops listening. */
export const connectVeroStreamSocket = (
  url: string,
  { streamId, token }: VeroStreamAddress,
  handlers: VeroStreamSocketHandlers,
): (() => void) => {
  const socket = io(url, {
    ...RECONNECTION,
    transports: ['websocket'],
    forceNew: true,
    query: { streamId },
    auth: (give) => give({ token: token() }),
  });
  let retry: ReturnType<typeof setTimeout> | undefined;
  /** The client reconnects by itself after a network failure, but not after the server has refused it. */
  const comeBack = () => {
    clearTimeout(retry);
    if (!socket.active) retry = setTimeout(() => socket.connect(), RECONNECTION.reconnectionDelay * 3);
  };

  socket.on('disconnect', comeBack);
  socket.on('connect_error', comeBack);
  socket.on('connect', handlers.onConnect);
  socket.on('disconnect', handlers.onDisconnect);
  socket.on('stream-live', handlers.onStreamVero);
  socket.on('stream-finished', handlers.onStreamFinished);
  socket.on('stream-failed', handlers.onStreamFailed);
  socket.on('stream-issue', handlers.onStreamIssue);
  socket.on('Chat-Data', handlers.onChatData);
  for (const event of REMOTE_CAMERA_EVENTS) socket.on(event, (payload) => handlers.onRemoteCamera(event, payload));
  socket.on('error', (error) => handlers.onSocketError('error', error));
  socket.on('connect_error', (error) => handlers.onSocketError('connect_error', error));

  return () => {
    clearTimeout(retry);
    socket.removeAllListeners();
    socket.disconnect();
  };
};
