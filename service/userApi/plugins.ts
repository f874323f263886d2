import { asText } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Routes } from '../http/routes';
import type { UserServices } from './services';

/** Sign-ins by account and device. Each plug-in has one of its own, which it renews itself. */
type Devices = Record<string, Record<string, string[]>>;

/** The plug-ins in DAWs, which sign in and out with the Studio on their computer. */
export const pluginRoutes = ({ signIns, dataFile }: UserServices): Routes => {
  const devices = dataFile<Devices>('plugin-devices', {});
  const change = (accountId: string, deviceId: string, signInIds: string[]) =>
    devices.update((content) => ({ ...content, [accountId]: { ...content[accountId], [deviceId]: signInIds } }));
  const readDevice = (value: unknown): string => {
    const deviceId = asText(value);
    if (!/^[0-9a-f]{64}$/.test(deviceId)) throw new Refusal(400, 'A valid device is required.', { field: 'deviceId' });
    return deviceId;
  };

  return {
    // This starts a new sign-in, which would outlast the one that asks.
    'POST plugin/pair': (call) => {
      const { account } = signIns.signedInAsOwner(call);
      const deviceId = readDevice(call.body.deviceId);
      const { accessToken, refreshToken } = signIns.start(account);
      const known = devices.read()[account.id]?.[deviceId] ?? [];
      change(account.id, deviceId, [...known, signIns.findSignedIn(accessToken)?.signIn.id ?? '']);
      return { refreshToken, user: { id: account.id, name: account.fullName } };
    },

    'POST plugin/logout-device': (call) => {
      const { account } = signIns.signedIn(call);
      const deviceId = readDevice(call.body.deviceId);
      signIns.end(...(devices.read()[account.id]?.[deviceId] ?? []));
      change(account.id, deviceId, []);
      return { ok: true };
    },
  };
};
