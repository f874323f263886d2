/*
 * Gives tests a set of routes that steer a running service, and a hook that sees its API calls.
 * `intercept` notes a call, refuses it during a media outage, and otherwise lets the planned
 * faults decide. The routes change the same state that the hook reads, and reach into the services
 * for accounts, letters, rooms, sockets and media. Guests, phone and audience have controls of
 * their own, whose routes are merged in here and which `dispose` shuts down.
 */
import { setTimeout as sleep } from 'node:timers/promises';
import type { Server } from 'socket.io';
import type { Account } from '../accounts/accounts';
import type { Letter } from '../accounts/mail';
import { createReadyAccount } from '../accounts/readyAccount';
import { asFields, asText, type Fields } from '../http/fields';
import { Refusal } from '../http/refusal';
import type { Call, Routes } from '../http/routes';
import type { OtherDevice } from '../mediaApi/broadcasts';
import { type Difference, readDifferences } from '../plain/differences';
import type { LiveSocket } from '../realtime/liveSocket';
import { readTarget, roomOf } from '../realtime/rooms';
import type { UserServices } from '../userApi/services';
import { createAudienceControl } from './audience';
import { createFaults, type Fault } from './faults';
import { createGuestControl } from './guests';
import { createPhoneControl } from './phone';

const LETTER_WITHIN_MS = 10_000;

export type SeenRequest = {
  at: string;
  api: 'user' | 'media';
  method: string;
  path: string;
  query: Record<string, string>;
  headers: Record<string, string>;
  body: unknown;
};

type Given = {
  services: UserServices;
  live: LiveSocket;
  sockets: Record<'live' | 'rooms', Server>;
  userAddress: string;
  plain: Set<Difference>;
};

/** Lets tests steer the service. It exists only in a service that was started for them. */
export const createControl = () => {
  const faults = createFaults();
  const guests = createGuestControl();
  const audience = createAudienceControl();
  const phone = createPhoneControl();
  // Grows with every intercepted call until a test deletes the requests.
  let requests: SeenRequest[] = [];
  let isMediaDown = false;

  // Takes the name of the API first, so that one list can hold the calls of both. The returned
  // function resolves to `false` when the answer must be lost, and throws when the call is
  // refused.
  const intercept = (api: SeenRequest['api']) => (call: Call) => {
    const { method, path, query, headers, text } = call;
    // A body without any fields is noted as its raw text, so an empty JSON object appears as `{}`
    // in a string.
    const isJson = Object.keys(call.body).length > 0;
    const seen = { at: new Date().toISOString(), api, method, path, body: isJson ? call.body : text };
    // Noted before anything can refuse the call, so that tests also see the calls that failed.
    requests.push({
      ...seen,
      query: Object.fromEntries(query),
      headers: Object.fromEntries(Object.entries(headers).map(([name, value]) => [name, String(value)])),
    });
    // Comes before the faults, so a call that the outage refuses does not use up a planned fault.
    if (isMediaDown && path.startsWith('webrtc/')) throw new Refusal(502, 'The media server is not available.');
    return faults.meet(call);
  };

  const createRoutes = ({ services, live, sockets, userAddress, plain }: Given): Routes => {
    const { accounts, signIns, mail, providers, connectedAccounts, rooms, broadcasts } = services;
    // Collects letters from the moment the routes are created; `next-code` takes them out again.
    let letters: Letter[] = [];
    mail.onLetter((letter) => letters.push(letter));

    const accountOf = (body: Fields): Account => {
      const account = accounts.findBy('email', asText(body.email));
      if (!account) throw new Refusal(404, 'There is no account with this e-mail address.');
      return account;
    };

    return {
      'POST faults': ({ body }) => faults.add(body as Fault),
      'DELETE faults': () => faults.clear(),

      'GET requests': ({ query }) => {
        const path = query.get('path');
        // The path must match exactly, unlike that of a fault, which also covers what lies below
        // it. Without a path, all requests are returned.
        return { requests: requests.filter((request) => !path || request.path === path) };
      },
      'DELETE requests': () => {
        requests = [];
      },

      'POST plain': ({ body }) => {
        // Read before the set is emptied, so that the old differences stay if reading throws.
        const differences = readDifferences(asText(body.differences));
        // The set was handed in and is changed in place. A new set would not reach the others that
        // hold this one.
        plain.clear();
        for (const difference of differences) plain.add(difference);
      },

      /** Returns the oldest unread letter, or waits for one that is still on its way. */
      'POST next-code': async ({ body }) => {
        const to = asText(body.to);
        const until = Date.now() + LETTER_WITHIN_MS;
        while (Date.now() < until) {
          // Without a recipient, the oldest letter to anybody is taken.
          const letter = letters.find((candidate) => !to || candidate.to === to);
          // Each letter is handed out once. Nothing is awaited between finding and removing it, so
          // two waiting calls cannot get the same one. If none was found, the list keeps its
          // content.
          letters = letters.filter((other) => other !== letter);
          if (letter) return letter;
          // Gives way to other work, so that a letter can arrive in the meantime.
          await sleep(20);
        }
        throw new Refusal(404, 'No code was sent.');
      },

      /** Makes the sending of codes fail, or work again. */
      'POST mail': ({ body }) => mail.setDown(body.isDown === true),

      'POST accounts': async ({ body }) => {
        // The address is for the connected platforms and not for the account, so it is kept out of
        // the account's fields.
        const { rtmpAddress, ...given } = body;
        const { account, password } = await createReadyAccount(accounts, given);
        if (rtmpAddress) connectedAccounts.giveForTrying(account.id, asText(rtmpAddress));
        // The new account is signed in at once, so the answer holds its password as well as the
        // fields of a started session.
        return { userId: account.id, email: account.email, password, ...signIns.start(account) };
      },
      'POST connected-accounts': ({ body }) =>
        connectedAccounts.giveForTrying(accountOf(body).id, asText(body.rtmpAddress)),
      'POST app-environment': ({ body }) =>
        services.appEnvironment.update(() => body as Record<string, Record<string, string>>),
      'POST stuck-connections': ({ body }) => connectedAccounts.setStuck(body.isStuck === true),
      'POST provider-token': ({ body }) => ({
        token: providers.issueToken({
          provider: asText(body.provider),
          email: asText(body.email),
          fullName: asText(body.fullName),
        }),
      }),

      /** Sends an event to the Studio of a broadcast, to a room, or to everything that an account has open. */
      'POST events': ({ body }) => {
        const event = asText(body.event);
        const target = readTarget(body);
        // The first match decides: a `streamId` wins over a room, and a room over the account.
        if (body.streamId) live.tell(asText(body.streamId), event, body.payload);
        else if (target) rooms.tellRoom(target, asText(asFields(body.payload).kind));
        else rooms.tellAccount(accountOf(body).id, event, body.payload);
      },
      /** Lets an account into the room of a production or a contribution. */
      'POST rooms': ({ body }) => {
        const account = accountOf(body);
        const opened = readTarget(body);
        if (!opened) throw new Refusal(400, 'A productionId or a contributionId is required.');
        // Admits just this account to just this room and returns `undefined` for the rest. Targets
        // are compared by their room, since two separate objects are never equal. Another call
        // adds another doorkeeper.
        rooms.addDoorkeeper((accountId, target) =>
          accountId === account.id && roomOf(target) === roomOf(opened) ? { presence: true } : undefined,
        );
      },
      /**
       * Drops connections like a broken network, after which clients come back; with `sentAway`, the service ends them.
       */
      'POST drop-sockets': async ({ body }) => {
        const server = sockets[body.of === 'rooms' ? 'rooms' : 'live'];
        const namespace = server.of(body.of === 'rooms' ? '/rooms' : '/');
        for (const socket of namespace.sockets.values()) {
          // After `disconnect`, a Socket.IO client does not reconnect by itself. Closing the
          // connection underneath looks like a network failure, after which it does by default.
          if (body.sentAway === true) socket.disconnect();
          else socket.conn.close();
        }
      },

      ...guests.createRoutes(services),
      ...phone.createRoutes(services, userAddress),
      ...audience.createRoutes(live),

      /** Ends all media and refuses new ones. Everything else keeps running. */
      'POST media-outage': ({ body }) => {
        // Set before the connections are dropped, so that clients which try again at once are
        // already refused.
        isMediaDown = body.isDown === true;
        if (isMediaDown) broadcasts.media.dropConnections();
      },

      'POST other-device': ({ body }) => broadcasts.setOtherDevice(body as Partial<OtherDevice>),
      'POST withhold-live': ({ body }) => broadcasts.withholdLive(body.isWithheld === true),
      'POST forwarding': ({ body }) => {
        const { picture, sound } = asFields(body);
        // Only an explicit `false` stops the picture or the sound; a field that is left out counts
        // as on.
        broadcasts.media.setForwarding(asText(body.streamId), { picture: picture !== false, sound: sound !== false });
      },
    };
  };

  // The audience stops at once, while the promise waits for the guests and the phone to leave.
  const dispose = () => {
    audience.dispose();
    return Promise.all([guests.dispose(), phone.dispose()]);
  };
  return { intercept, createRoutes, dispose };
};
