import { randomBytes } from 'node:crypto';
import { checkVersion } from '../http/contract';
import { Refusal } from '../http/refusal';
import type { Call, Routes } from '../http/routes';
import { connectedAccountRoutes } from './connectedAccounts';
import { profileRoutes } from './profile';
import { registrationRoutes } from './registration';
import type { UserServices } from './services';
import { signInRoutes } from './signIn';
import { verificationRoutes } from './verification';
import { WATERMARK_FOLDER, watermarkRoutes } from './watermark';
import { workspaceLayoutRoutes } from './workspaceLayout';

const WITHOUT_KEY = ['auth/get-varnelo-key', 'app/update-policy'];

export const createUserApi = (services: UserServices) => {
  const serverKey = randomBytes(24).toString('hex');
  const routes: Routes = {
    'GET auth/get-varnelo-key': () => ({ key: serverKey }),
    ...signInRoutes(services),
    ...registrationRoutes(services),
    ...verificationRoutes(services),
    ...profileRoutes(services),
    ...connectedAccountRoutes(services),
    ...workspaceLayoutRoutes(services),
    ...watermarkRoutes(services),
  };
  const checkCall = (call: Call): void => {
    // An image element sends no headers.
    if (call.method === 'GET' && call.path.startsWith(WATERMARK_FOLDER)) return;
    checkVersion(call);
    if (WITHOUT_KEY.includes(call.path) || call.headers['x-varnelo-key'] === serverKey) return;
    throw new Refusal(511, 'The VarNelo key is missing or invalid.', { code: 'VARNELO_KEY_INVALID' });
  };
  return { routes, checkCall };
};
