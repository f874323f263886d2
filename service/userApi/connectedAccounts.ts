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
});
