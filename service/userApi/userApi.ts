/*
 * Joins the routes of the user server into one table and supplies the check for calls to them.
 * Both come from one createUserApi call and share its key: a Studio fetches the key from one route
 * and sends it back as a header with its other calls. checkCall returns nothing when a call may go
 * on and throws a Refusal when the key is wrong.
 */
import { randomBytes } from 'node:crypto';
import { checkVersion } from '../http/contract';
import { Refusal } from '../http/refusal';
import type { Call, Routes } from '../http/routes';
import { announcementRoutes } from './announcements';
import { commentRoutes } from './comments';
import { connectedAccountRoutes } from './connectedAccounts';
import { contributionRoutes } from './contributions';
import { inviteSettingsRoutes } from './inviteSettings';
import { oauthRoutes } from './oauth';
import { pluginRoutes } from './plugins';
import { productionRoutes } from './productions';
import { profileRoutes } from './profile';
import { registrationRoutes } from './registration';
import type { UserServices } from './services';
import { signInRoutes } from './signIn';
import { telegramRoutes } from './telegram';
import { ticketRoutes } from './tickets';
import { UPDATE_POLICY } from './updatePolicy';
import { usageRoutes } from './usage';
import { verificationRoutes } from './verification';
import { watermarkRoutes } from './watermark';
import { webinarRoutes } from './webinar';
import { webSessionRoutes } from './webSession';
import { workspaceLayoutRoutes } from './workspaceLayout';

/**
 * The first of these hands out the key, so it cannot ask for it.
 */
const WITHOUT_KEY = ['auth/get-varnelo-key', 'app/update-policy'];

export const createUserApi = (services: UserServices) => {
  // Made anew each time the API is created and kept only in memory. After a restart, an old key
  // gets the 511 below and has to be fetched again.
  const serverKey = randomBytes(24).toString('hex');
  // Where two groups name the same route, the later one replaces the earlier without a warning.
  const routes: Routes = {
    'GET auth/get-varnelo-key': () => ({ key: serverKey }),
    /** The servers for each installed version. A version that is not listed uses the production servers. */
    'GET config/app-environment.json': () => services.appEnvironment.read(),
    /** The update policy for an installed version. */
    'GET app/update-policy': () => UPDATE_POLICY,
    ...signInRoutes(services),
    ...webSessionRoutes(services),
    ...registrationRoutes(services),
    ...verificationRoutes(services),
    ...profileRoutes(services),
    ...connectedAccountRoutes(services),
    ...oauthRoutes(services),
    ...telegramRoutes(services),
    ...workspaceLayoutRoutes(services),
    ...watermarkRoutes(services),
    ...productionRoutes(services),
    ...contributionRoutes(services),
    ...webinarRoutes(services),
    ...inviteSettingsRoutes(services),
    ...commentRoutes(services),
    ...ticketRoutes(services),
    ...announcementRoutes(services),
    ...pluginRoutes(services),
    ...usageRoutes(services),
  };
  const checkCall = (call: Call): void => {
    // An image element sends no headers.
    if (call.method === 'GET' && call.path.startsWith('images/')) return;
    // These are called by a browser, or by a Studio that does not know its server yet.
    if (['consent', 'config', 'production'].includes(call.path.split('/')[0] ?? '')) return;
    // Comes before the key, so the two routes that need no key still have their version checked.
    checkVersion(call);
    if (WITHOUT_KEY.includes(call.path) || call.headers['x-varnelo-key'] === serverKey) return;
    throw new Refusal(511, 'The VarNelo key is missing or invalid.', { code: 'VARNELO_KEY_INVALID' });
  };
  return { routes, checkCall };
};
