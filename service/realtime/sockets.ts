import type { Server as HttpServer } from 'node:http';
import { Server } from 'socket.io';
import { isAllowedOrigin } from '../http/origins';

/** The sockets of one address. They accept the same pages as its HTTP side. */
export const createSockets = (http: HttpServer, address: string): Server =>
  new Server(http, {
    transports: ['websocket'],
    serveClient: false,
    // A message is read before its sender's token is checked, and a large one would block everybody.
    maxHttpBufferSize: 16 * 1024,
    // A failed line does not close its connection. Until it is noticed, no other Studio can carry on a webinar.
    pingInterval: 5000,
    pingTimeout: 10_000,
    allowRequest: (request, decide) => decide(null, isAllowedOrigin(request.headers.origin, address)),
  });
