import type { AuthFailure } from '../../bridge/account/auth';
import { fieldsOf, firstText } from '../../bridge/reading';
import type { Page } from '../../shell/index';
import { SESSION_EXPIRED } from '../api/failures';
import type { Shared } from '../shared';
import type { MainWindow } from '../windows/mainWindow';

/** The parts that all requests about the account need. */
export type AuthServices = Pick<Shared, 'clients' | 'account' | 'diagnose'>;

/** Wraps a handler so that it answers only the main window's page. */
export const forOwnPage =
  ({ isPage }: Pick<MainWindow, 'isPage'>) =>
  <Request, Answer>(handler: (request: Request) => Answer | Promise<Answer>) =>
  (request: Request, sender: Page): Answer | AuthFailure | Promise<Answer> =>
    isPage(sender) ? handler(request) : { ok: false, unauthorized: true };

export const GENERAL_FAILURE = 'Something went wrong, Please try again';

/** The service answered, but somebody has signed in or out meanwhile. */
export const OVERTAKEN: AuthFailure = { ok: false, stale: true, message: SESSION_EXPIRED };

export const refusal = (status: number, data: unknown, fallback: string): AuthFailure => ({
  ok: false,
  status,
  message: firstText(fieldsOf(data).message) || fallback,
});
