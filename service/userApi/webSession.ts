/*
 * Connects the web-session routes to one shared sessions object; only the exchange resolves a
 * signed-in caller first, while the other three hand over the call or its body.
 */
import { createWebSessions } from '../accounts/webSessions';
import type { Routes } from '../http/routes';
import type { UserServices } from './services';

export const webSessionRoutes = ({ signIns }: UserServices): Routes => {
  const sessions = createWebSessions(signIns);
  return {
    'POST auth/web-session/exchange': (call) => sessions.exchange(signIns.signedIn(call), call.body),
    'POST auth/web-session/challenge': ({ body }) => sessions.challenge(body),
    'POST auth/web-session/refresh': sessions.refresh,
    'POST auth/web-session/logout': sessions.logout,
  };
};
