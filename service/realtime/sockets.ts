import type { Server as HttpServer } from 'node:http';
import { Server } from 'socket.io';
import { isAllowedOrigin } from '../http/origins';

/** The realtime side of one address. Browsers are held to the same pages as on its HTTP side. */
export const createSockets = (http: HttpServer, address: string): Server =>
  new Server(http, {
    transports: ['websocket'],
    serveClient: false,
    // Whoever connects is heard before their token is: a large message would hold everybody up.
    maxHttpBufferSize: 16 * 1024,
    allowRequest: (request, decide) => decide(null, isAllowedOrigin(request.headers.origin, address)),
  });
