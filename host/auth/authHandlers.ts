/*
 * Connects the account requests that a page sends over the bridge to the functions that carry them
 * out. Every handler goes through the wrapper from `forOwnPage` before it is registered. The
 * handlers work on one shared account object, which is also told when a page is gone or navigates.
 */
import type { AuthAnswer, RestoredSession } from '../../bridge/account/auth';
import type { Shared } from '../shared';
import type { MainWindow } from '../windows/mainWindow';
import { createPasswordSignIn } from './passwordSignIn';
import { createRegistration } from './registration';
import { countryByIp, validateRegistrationField } from './registrationNetwork';
import { type AuthServices, forOwnPage } from './services';
import { createSignOut, type Departures } from './signOut';
import { createUserRefresh } from './userRefresh';
import { createVerification } from './verification';

type Given = AuthServices &
  Departures &
  Pick<Shared, 'bridge'> & {
    mainWindow: Pick<MainWindow, 'isPage' | 'onPageGone' | 'onPageNavigated'>;
    /** True when a page that loads now would take over a broadcast. */
    isOnAir: () => boolean;
  };

/** Answers a page's requests about the account on this computer. */
export const registerAuthHandlers = (given: Given) => {
  const { bridge, clients, account, mainWindow } = given;
  const trusted = forOwnPage(mainWindow);

  mainWindow.onPageGone(account.pageEnded);
  mainWindow.onPageNavigated(account.pageEnded);

  const { login, resetPassword } = createPasswordSignIn(given);
  const { register, completeRegistration } = createRegistration(given);
  const { verifyOtp, resendOtp, updatePhone } = createVerification(given);

  // On air, a session already in hand is the answer and no renewal is awaited. Otherwise the
  // account is refreshed first, and its failure is returned unless the expired session below can
  // stand in.
  const restoreSession = async (): Promise<AuthAnswer<RestoredSession>> => {
    const inHand = given.isOnAir() ? account.sessionInHand() : undefined;
    const renewed = inHand ?? (await account.refreshDesktopAuthSession());
    // A recording needs no service. The Studio renews an expired sign-in as soon as it can.
    const isUnanswered = !renewed.ok && !renewed.authInvalid && !renewed.noSession;
    // The broadcast is asked about again, since it may have started or ended during the wait. A
    // failure with neither `authInvalid` nor `noSession` falls back to the expired session while
    // on air; with `authInvalid` set, the failure itself is returned.
    const expired = isUnanswered && given.isOnAir() ? account.sessionInHand({ mayBeExpired: true }) : undefined;
    const answer = expired ?? renewed;
    return answer.ok ? { ...answer, isOnAir: given.isOnAir() } : answer;
  };

  bridge.answer('auth', 'login', trusted(login));
  bridge.answer('auth', 'resetPassword', trusted(resetPassword));
  bridge.answer('auth', 'register', trusted(register));
  bridge.answer('auth', 'completeRegistration', trusted(completeRegistration));
  bridge.answer('auth', 'verifyOtp', trusted(verifyOtp));
  bridge.answer('auth', 'resendOtp', trusted(resendOtp));
  bridge.answer('auth', 'updatePhone', trusted(updatePhone));
  // Kept in a constant because the page's logout and the caller of this function must share one
  // sign-out.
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
  // Unlike `restoreSession`, this asks for a renewal even during a broadcast.
  bridge.answer('auth', 'refreshSession', trusted(account.refreshDesktopAuthSession));
  bridge.answer(
    'auth',
    'migrateLegacySession',
    trusted(({ refreshToken }) => account.migrateLegacy(refreshToken)),
  );
  bridge.answer('user', 'refresh', trusted(createUserRefresh(given)));
  return { signOut };
};
