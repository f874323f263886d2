import type { AuthAnswer, AuthFailure, RestoredSession } from '../../bridge/auth';
import type { Page } from '../../shell/index';
import type { Shared } from '../shared';
import type { MainWindow } from '../windows/mainWindow';
import { createPasswordSignIn } from './passwordSignIn';
import { createRegistration } from './registration';
import { countryByIp, validateRegistrationField } from './registrationNetwork';
import type { AuthServices } from './services';
import { createSignOut, type Departures } from './signOut';
import { createSocialSignIn } from './socialSignIn';
import { createUserRefresh } from './userRefresh';
import { createVerification } from './verification';

type Given = AuthServices &
  Departures &
  Pick<Shared, 'bridge' | 'browser'> & {
    mainWindow: Pick<MainWindow, 'isPage' | 'onPageGone' | 'onPageNavigated'>;
    /** Whether a page that loads now takes over a broadcast. */
    isOnAir: () => boolean;
  };

/** Everything that a page may ask about the account on this computer. */
export const registerAuthHandlers = (given: Given) => {
  const { bridge, clients, account, mainWindow } = given;
  const trusted =
    <Request, Answer>(handler: (request: Request) => Answer | Promise<Answer>) =>
    (request: Request, sender: Page): Answer | AuthFailure | Promise<Answer> =>
      mainWindow.isPage(sender) ? handler(request) : { ok: false, unauthorized: true };

  mainWindow.onPageGone(account.pageEnded);
  mainWindow.onPageNavigated(account.pageEnded);

  const { login, resetPassword } = createPasswordSignIn(given);
  const { register, completeRegistration } = createRegistration(given);
  const { verifyOtp, resendOtp, updatePhone } = createVerification(given);

  const restoreSession = async (): Promise<AuthAnswer<RestoredSession>> => {
    const isOnAir = given.isOnAir();
    const answer = (isOnAir && account.sessionInHand()) || (await account.refreshDesktopAuthSession());
    return answer.ok ? { ...answer, isOnAir } : answer;
  };

  bridge.answer('auth', 'login', trusted(login));
  bridge.answer('auth', 'resetPassword', trusted(resetPassword));
  bridge.answer('auth', 'register', trusted(register));
  bridge.answer('auth', 'completeRegistration', trusted(completeRegistration));
  bridge.answer('auth', 'verifyOtp', trusted(verifyOtp));
  bridge.answer('auth', 'resendOtp', trusted(resendOtp));
  bridge.answer('auth', 'updatePhone', trusted(updatePhone));
  const signOut = createSignOut(given);
  bridge.answer('auth', 'logout', trusted(signOut));
  bridge.answer(
    'auth',
    'validateField',
    trusted((request) => validateRegistrationField(request, clients)),
  );
  bridge.answer(
    'auth',
    'countryByIp',
    trusted(() => countryByIp(clients)),
  );
  bridge.answer('auth', 'restoreSession', trusted(restoreSession));
  bridge.answer('auth', 'refreshSession', trusted(account.refreshDesktopAuthSession));
  bridge.answer(
    'auth',
    'migrateLegacySession',
    trusted(({ refreshToken }) => account.migrateLegacy(refreshToken)),
  );
  bridge.answer('auth', 'socialLogin', trusted(createSocialSignIn(given)));
  bridge.answer(
    'auth',
    'cancelSocialLogin',
    trusted((): AuthAnswer<{ cancelled: boolean }> => ({ ok: true, cancelled: given.browser.slot.cancel() })),
  );
  bridge.answer('user', 'refresh', trusted(createUserRefresh(given)));
  return { signOut };
};
