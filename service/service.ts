/*
 * Builds the service from its settings, starts its servers and returns their addresses with a
 * `dispose` that stops them. The order follows what each part needs: the media API takes the port
 * of the RTMP server, the user API takes the address of the media server, and the sockets attach
 * to the two HTTP servers once these run. Along the way, steps add their own undoing to
 * `cleanups`, which serves both a normal stop and a start that fails halfway.
 */
import { join } from 'node:path';
import { createAccounts } from './accounts/accounts';
import { createInviteSettings } from './accounts/inviteSettings';
import { createMail } from './accounts/mail';
import { createPasswordCheck } from './accounts/passwordCheck';
import { createPasswordChallenge } from './accounts/passwords';
import { createSignIns } from './accounts/signIns';
import { createVerification } from './accounts/verification';
import { createAudience } from './chat/audience';
import { createChat } from './chat/chat';
import { createControl } from './control/control';
import { createDataFile } from './data/dataFile';
import { createPictures } from './data/pictures';
import { type RunningServer, type ServerOptions, startServer } from './http/server';
import { startRtmpServer } from './media/rtmp';
import { type CreateMediaServer, createBroadcasts } from './mediaApi/broadcasts';
import { createEncoderBroadcasts } from './mediaApi/encoderBroadcasts';
import { createEncoderInputs } from './mediaApi/encoderInputs';
import { createMediaApi } from './mediaApi/mediaApi';
import { createConsents } from './oauth/consents';
import type { Difference } from './plain/differences';
import { withOldLists } from './plain/oldLists';
import { createPlainAnswers } from './plain/plainAnswers';
import { createConnectedAccounts } from './platforms/connectedAccounts';
import { createProviders } from './platforms/providers';
import { createProductions } from './productions/productions';
import { createLiveSocket } from './realtime/liveSocket';
import { createRooms } from './realtime/rooms';
import { createSockets } from './realtime/sockets';
import type { Settings } from './settings';
import type { UserServices } from './userApi/services';
import { createUserApi } from './userApi/userApi';

/** The files in the data folder, for the running service and for the commands beside it. */
export const openData = (dataFolder: string) => {
  // The name becomes a file in the data folder, so `productions` is kept in `productions.json`.
  // `initial` also sets the type of the content.
  const dataFile = <Content>(name: string, initial: Content) =>
    createDataFile(join(dataFolder, `${name}.json`), initial);
  return {
    dataFile,
    accounts: createAccounts(dataFolder),
    connectedAccounts: createConnectedAccounts(dataFile('connected-accounts', {})),
  };
};

export const startService = async (settings: Settings, createMediaServer: CreateMediaServer) => {
  const { host, userPort, mediaPort, rtmpPort, rtmpHost, controlPort } = settings;
  const cleanups: (() => unknown)[] = [];
  const dispose = async () => {
    // `splice(0)` empties the list before the first cleanup runs, so a second call does not repeat
    // them. They run one at a time from the newest to the oldest, so a part stops before the parts
    // it was built on.
    for (const cleanUp of cleanups.splice(0).reverse()) await cleanUp();
  };
  const serve = async (options: Omit<ServerOptions, 'host'>): Promise<RunningServer> => {
    const server = await startServer({ ...options, host });
    // Added only once the server has started, so a failed start leaves nothing here to close.
    cleanups.push(server.close);
    return server;
  };
  const openSockets = ({ http, address }: RunningServer) => {
    const sockets = createSockets(http, address);
    // This comes after the server's own `close` in the list and therefore runs before it. Closing
    // the engine ends the connections but leaves the HTTP server to its own cleanup, whereas
    // closing the whole Socket.IO server would close both.
    cleanups.push(() => sockets.engine.close());
    return sockets;
  };

  const plain = new Set<Difference>(settings.plain);
  const bend = createPlainAnswers(plain);
  const data = openData(settings.dataFolder);
  const { accounts, connectedAccounts } = data;
  const signIns = createSignIns(accounts);
  const mail = createMail();
  const rooms = createRooms(signIns);
  cleanups.push(rooms.dispose);
  // The broadcasts and the chat need `live.tell` now, although its sockets can only be opened
  // after the media server has started. What they tell before `live.open` reaches nobody.
  const live = createLiveSocket(signIns);
  const broadcasts = createBroadcasts({
    createMediaServer,
    plain,
    tell: live.tell,
    // `JSON.stringify` puts the title in quotes and escapes line breaks, so the message stays on
    // one line. The token stands after the `#`, a part of the address that browsers do not send
    // with a request.
    onLive: ({ id, title, calledAt, viewToken }) =>
      console.log(
        `${title ? JSON.stringify(title) : 'Your broadcast'} is on air. Watch it: ${calledAt}/watch/${id}#${viewToken}`,
      ),
  });
  cleanups.push(broadcasts.dispose);
  const audience = createAudience();
  const chat = createChat({ tellStudio: live.tell, tellViewers: audience.tell });
  const inviteSettings = createInviteSettings({ file: data.dataFile('invite-settings', {}), accounts });
  const productions = createProductions({
    openFile: (initial) => data.dataFile('productions', initial),
    accounts,
    inviteSettings,
    rooms,
    broadcasts,
    plain,
  });
  cleanups.push(productions.dispose);
  // The callback reads both the broadcasts and the productions. Since this cleanup is added after
  // theirs, the watch ends before either of them is disposed.
  cleanups.push(signIns.watchShows((signIn) => broadcasts.isOnAir(signIn.id) || productions.isInShow(signIn)));
  const encoderInputs = createEncoderInputs({ ...signIns, file: data.dataFile('encoder-inputs', {}), plain });
  const encoderBroadcasts = createEncoderBroadcasts(broadcasts);
  // Only a missing port turns control off; port 0 turns it on. Without control, each `control?.`
  // below gives undefined, so requests have no `intercept` and no control server starts.
  const control = controlPort === undefined ? undefined : createControl();

  try {
    const rtmp = await startRtmpServer({
      // All networks of this computer: its address may change from one hall to the next.
      host: rtmpHost ? '0.0.0.0' : host,
      port: rtmpPort,
      // Encoder inputs are asked first, so they win if both know the key.
      findEntrance: (key) => encoderInputs.findEntrance(key) ?? encoderBroadcasts.findEntrance(key),
    });
    cleanups.push(rtmp.close);
    const mediaApi = createMediaApi({
      signIns,
      connectedAccounts,
      broadcasts,
      productions,
      encoderInputs,
      encoderBroadcasts,
      rtmpPort: rtmp.port,
      rtmpHost,
      plain,
    });
    const media = await serve({ port: mediaPort, ...mediaApi, intercept: control?.intercept('media'), bend });
    const services: UserServices = {
      ...data,
      plain,
      inviteSettings,
      signIns,
      mail,
      rooms,
      productions,
      broadcasts,
      chat,
      mediaAddress: media.address,
      isOpenToOthers: host !== '127.0.0.1',
      challenge: createPasswordChallenge(),
      passwordCheck: createPasswordCheck(accounts),
      verification: createVerification({ accounts, mail }),
      providers: createProviders(),
      consents: createConsents(),
      appEnvironment: data.dataFile('app-environment', {}),
      screenshots: createPictures(join(settings.dataFolder, 'screenshots')),
    };
    const userApi = createUserApi(services);
    // `routes` must stay below `...userApi`, or the spread would put back the routes without the
    // old lists.
    const user = await serve({
      port: userPort,
      ...userApi,
      routes: withOldLists(userApi.routes, plain),
      intercept: control?.intercept('user'),
      bend,
    });
    // Rooms are reached at the user address and live sockets at the media address, so a client has
    // to connect to the right one.
    const sockets = { rooms: openSockets(user), live: openSockets(media) };
    rooms.open(sockets.rooms);
    live.open(sockets.live, broadcasts, chat);
    // The audience shares one Socket.IO server with the Studios' live connection.
    audience.open(sockets.live, broadcasts, chat);
    const routes = control?.createRoutes({ services, live, sockets, userAddress: user.address, plain });
    // Control starts last because its routes take the user address and the opened sockets. The `??
    // 0` is never used: there are routes only if a control port was set.
    const steering = routes && (await serve({ port: controlPort ?? 0, routes }));
    if (control) cleanups.push(control.dispose);
    const addresses = { user: user.address, media: media.address, ...(steering && { control: steering.address }) };
    return { addresses, accounts, dispose };
  } catch (error) {
    // Stops what is already running before the caller gets the error. If the user port is taken,
    // for example, the media server closes first and then the RTMP server, so a new attempt finds
    // their ports free.
    await dispose();
    throw error;
  }
};
export type Service = Awaited<ReturnType<typeof startService>>;
