import type { Routes } from '../http/routes';
import type { UserServices } from './services';

export const connectedAccountRoutes = ({ signIns, connectedAccounts }: UserServices): Routes => ({
  'GET users/user-accounts': (call) => {
    const { account } = signIns.signedIn(call);
    const accounts = connectedAccounts.of(account.id).map(({ destinations, ...connected }) => ({
      ...connected,
      destinations: destinations.map(({ rtmpUrl: _secret, ...shown }) => shown),
    }));
    return { accounts };
  },

  'DELETE users/platform-logout': (call) => {
    const { account } = signIns.signedIn(call);
    connectedAccounts.disconnect(account.id, call.query.get('platformName') ?? '', call.query.get('accountId') ?? '');
    return { message: 'The account has been disconnected.' };
  },
});
