/*
 * Lists the platform accounts connected to the signed-in account, and disconnects one unless a
 * live broadcast needs it.
 */
import { Refusal } from '../http/refusal';
import type { Routes } from '../http/routes';
import type { UserServices } from './services';

export const connectedAccountRoutes = ({ signIns, connectedAccounts, broadcasts }: UserServices): Routes => ({
  'GET users/user-accounts': (call) => {
    const { account } = signIns.signedIn(call);
    // Each destination is copied without its rtmpUrl, so that address does not reach the client. A
    // field added to a destination is sent unless it is taken out here too.
    const accounts = connectedAccounts.of(account.id).map(({ destinations, ...connected }) => ({
      ...connected,
      destinations: destinations.map(({ rtmpUrl: _secret, ...shown }) => shown),
    }));
    return { accounts };
  },

  'DELETE users/platform-logout': (call) => {
    const { account } = signIns.signedIn(call);
    const platform = call.query.get('platformName') ?? '';
    const accountId = call.query.get('accountId') ?? '';
    // Without a live broadcast the list is empty.
    const carried = broadcasts.findLive(account.id)?.destinations ?? [];
    // On all devices: without its connection, a broadcast could neither be changed nor resume after a lost connection.
    if (connectedAccounts.holds(account.id, accountId, carried))
      throw new Refusal(409, `Stop broadcasting before disconnecting ${platform}.`, { code: 'ACCOUNT_ON_AIR' });
    // Must follow the check, whose refusal leaves the connection in place.
    connectedAccounts.disconnect(account.id, platform, accountId);
    return { message: 'The account has been disconnected.' };
  },
});
