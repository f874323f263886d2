import { join } from 'node:path';
import { createAccounts } from './accounts/accounts';
import { createPasswordChallenge } from './accounts/passwords';
import { createPost } from './accounts/post';
import { createSignIns } from './accounts/signIns';
import { createVerification } from './accounts/verification';
import { createControl } from './control/control';
import { createDataFile } from './data/dataFile';
import { type RunningServer, startServer } from './http/server';
import type { CreateMediaServer } from './media';
import { createBroadcasts } from './mediaApi/broadcasts';
import { createMediaApi } from './mediaApi/mediaApi';
import { createConnectedAccounts } from './platforms/connectedAccounts';
import { createProviders } from './platforms/providers';
import { createLiveSocket } from './realtime/liveSocket';
import { createRooms } from './realtime/rooms';
import { createSockets } from './realtime/sockets';
import type { Settings } from './settings';
import type { UserServices } from './userApi/services';
import { createUserApi } from './userApi/userApi';

/** What is kept on the disk, for the running service and for the commands beside it. */
export const openData = (dataFolder: string) => {
  const dataFile = <Content>(name: string, initial: Content) =>
    createDataFile(join(dataFolder, `${name}.json`), initial);
  return {
    dataFile,
    accounts: createAccounts(dataFolder),
    connectedAccounts: createConnectedAccounts(dataFile('connected-accounts', {})),
  };
};

export const startService = async (settings: Settings, createMediaServer: CreateMediaServer) => {
  const { host, userPort, mediaPort, controlPort } = settings;
  const data = openData(settings.dataFolder);
  const { accounts, connectedAccounts } = data;
  const signIns = createSignIns(accounts);
  const post = createPost();
  const rooms = createRooms(signIns);
  const services: UserServices = {
    ...data,
    signIns,
    post,
    rooms,
    challenge: createPasswordChallenge(),
    verification: createVerification({ accounts, post }),
    providers: createProviders(),
  };
  const control = controlPort === undefined ? undefined : createControl();
  const running: RunningServer[] = [];
  const closeAll = () => Promise.all(running.map((server) => server.close()));
  const start = async (options: Parameters<typeof startServer>[0]): Promise<RunningServer> => {
    const server = await startServer(options);
    running.push(server);
    return server;
  };

  const live = createLiveSocket(signIns);
  const broadcasts = createBroadcasts({
    createMediaServer,
    tell: live.tell,
    onLive: ({ id, title, calledAt, viewToken }) =>
      console.log(`${JSON.stringify(title)} is on air. Watch it: ${calledAt}/watch/${id}#${viewToken}`),
  });

  try {
    const user = await start({
      host,
      port: userPort,
      ...createUserApi(services),
      intercept: control?.intercept('user'),
    });
    const mediaApi = createMediaApi({ signIns, connectedAccounts, broadcasts });
    const media = await start({ host, port: mediaPort, ...mediaApi, intercept: control?.intercept('media') });
    const sockets = { rooms: createSockets(user.http, user.address), live: createSockets(media.http, media.address) };
    rooms.open(sockets.rooms);
    live.open(sockets.live, broadcasts);
    const routes = control?.createRoutes({ services, broadcasts, live, sockets });
    const steering = routes && (await start({ host, port: controlPort ?? 0, routes }));

    return {
      addresses: { user: user.address, media: media.address, ...(steering && { control: steering.address }) },
      accounts,
      dispose: async () => {
        rooms.dispose();
        for (const server of Object.values(sockets)) server.disconnectSockets(true);
        await closeAll();
        await broadcasts.dispose();
      },
    };
  } catch (error) {
    rooms.dispose();
    await closeAll();
    await broadcasts.dispose();
    throw error;
  }
};
export type Service = Awaited<ReturnType<typeof startService>>;
