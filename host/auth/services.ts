import type { AuthFailure } from '../../bridge/account/auth';
import { fieldsOf, firstText } from '../../bridge/reading';
import type { Page } from '../../shell/index';
import { SESSION_EXPIRED } from '../api/failures';
import type { Shared } from '../shared';
import type { MainWindow } from '../windows/mainWindow';

/** What every flow of the account works with. */
export type AuthServices = Pick<Shared, 'clients' | 'account' | 'diagnose'>;

/** A handler that answers the page of the main window, and no other one. */
export const forOwnPage =
  ({ isPage }: Pick<MainWindow, 'isPage'>) =>
  <Request, Answer>(handler: (request: Request) => Answer | Promise<Answer>) =>
  (request: Request, sender: Page): Answer | AuthFailure | Promise<Answer> =>
    isPage(sender) ? handler(request) : { ok: false, unauthorized: true };

export const GENERAL_FAILURE = 'Something went wrong, Please try again';

/** The service answered, but whoever asked is no longer the one who is signed in. */
export const OVERTAKEN: AuthFailure = { ok: false, stale: true, message: SESSION_EXPIRED };

export const isSuccess = (status: number): boolean => status >= 200 && status < 300;
export const refusal = (status: number, data: unknown, fallback: string): AuthFailure => ({
  ok: false,
  status,
  message: firstText(fieldsOf(data).message) || fallback,
});
