/*
 * Runs the service inside the test process and wraps it in helpers for requests, sockets and
 * clean-up. The start silences console.log, keeps hold of the media server and of its event
 * callback, then fetches the key that user requests carry. To encrypt a password, a helper first
 * asks the service for its current salt, which serves as the passphrase. A test finishes with end,
 * which stops the service and restores the log.
 */
import { createCipheriv, createHash, randomBytes } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { io, type Socket } from 'socket.io-client';
import { vi } from 'vitest';
import type { Fields } from '../http/fields';
import type { MediaEvent, MediaServer } from '../media';
import type { CreateMediaServer } from '../mediaApi/broadcasts';
import { startService } from '../service';
import { createStandInMediaServer, type StandIn } from './standInMediaServer.fixture';

export type Answer = { status: number; body: Fields; headers: Headers };

/** Encrypts a password as the Studio does: AES-256-CBC in OpenSSL's salted form. */
const encrypt = (password: string, passphrase: string): string => {
  const salt = randomBytes(8);
  // Each MD5 digest has 16 bytes and feeds the next one. The first two make the 32-byte key, the
  // third the 16-byte initialization vector.
  const step = (last: Buffer) => createHash('md5').update(last).update(passphrase).update(salt).digest();
  const first = step(Buffer.alloc(0));
  const second = step(first);
  const cipher = createCipheriv('aes-256-cbc', Buffer.concat([first, second]), step(second));
  // The random salt travels in the clear behind its marker, so that the receiver can derive the
  // same key from the passphrase.
  return Buffer.concat([Buffer.from('Salted__'), salt, cipher.update(password), cipher.final()]).toString('base64');
};

/**
 * Starts the service in this process, with real HTTP and sockets. Its media server carries nothing unless one is given.
 */
export const startTestService = async (
  dataFolder = mkdtempSync(join(tmpdir(), 'varnelo-service-')),
  createMediaServer: CreateMediaServer = createStandInMediaServer,
  host = '127.0.0.1',
) => {
  // Comes before the start, so that printed() also has what the service logs while it starts.
  const terminal = vi.spyOn(console, 'log').mockImplementation(() => {});
  let media: MediaServer | undefined;
  let report: (event: MediaEvent) => void = () => {};
  const settings = { host, userPort: 0, mediaPort: 0, rtmpPort: 0, controlPort: 0, dataFolder };
  const service = await startService(settings, (given) => {
    report = given.onEvent;
    media = createMediaServer(given);
    return media;
  });
  const { addresses } = service;
  const sockets: Socket[] = [];

  const call = async (
    address: string,
    method: string,
    body?: object,
    { token = '', ...headers }: Record<string, string> = {},
  ): Promise<Answer> => {
    // A redirect makes fetch reject, so a test cannot take the page behind it for the answer.
    const response = await fetch(address, {
      method,
      redirect: 'error',
      headers: {
        'x-app-version': '3.0.0',
        ...(body && !(body instanceof FormData) && { 'content-type': 'application/json' }),
        ...(token && { authorization: `Bearer ${token}` }),
        ...headers,
      },
      ...(body && { body: body instanceof FormData ? body : JSON.stringify(body) }),
    });
    const text = await response.text();
    // The content type must match exactly. With a charset behind it, the body would come back as
    // text.
    const isJson = response.headers.get('content-type') === 'application/json';
    return { status: response.status, body: isJson ? JSON.parse(text) : { text }, headers: response.headers };
  };
  const keyAnswer = await call(`${addresses.user}/auth/get-varnelo-key`, 'GET');
  const key = String(keyAnswer.body.key);

  const user = (method: string, path: string, body?: object, token = '') =>
    call(`${addresses.user}/${path}`, method, body, { token, 'x-varnelo-key': key });

  return {
    addresses,
    dataFolder,
    call,
    user,
    mediaApi: (method: string, path: string, body?: object, token = '') =>
      call(`${addresses.media}/${path}`, method, body, { token }),
    steer: (operation: string, body: object = {}) => call(`${addresses.control}/${operation}`, 'POST', body),
    encrypt: async (password: string) => {
      const { body } = await user('GET', 'auth/hex-code');
      return encrypt(password, String(body.currentSalt));
    },
    // The cast holds for the default media server. A test that gives its own cannot count on
    // destinations and closed.
    mediaServer: () => media as StandIn,
    // Looks up the callback at each call, so it reaches the service whenever the media server was
    // created.
    report: (event: MediaEvent) => report(event),
    printed: () => terminal.mock.calls.flat().join('\n'),
    connect: (address: string, options: Parameters<typeof io>[1]): Socket => {
      // forceNew gives each call its own connection, even to the same address. The given options
      // come last and can replace these.
      const socket = io(address, { transports: ['websocket'], forceNew: true, reconnectionDelay: 50, ...options });
      sockets.push(socket);
      return socket;
    },
    end: async ({ keepsData = false } = {}) => {
      await service.dispose();
      for (const socket of sockets) socket.disconnect();
      terminal.mockRestore();
      // A test that restarts the service keeps the folder and passes it to the next start.
      if (!keepsData) rmSync(dataFolder, { recursive: true, force: true });
    },
  };
};
export type TestService = Awaited<ReturnType<typeof startTestService>>;

/**
 * Resolves with the first argument of the next such event. An earlier one is missed, so call this
 * before the action that causes it.
 */
export const nextEvent = (socket: Socket, event: string): Promise<unknown> =>
  new Promise((resolve) => {
    socket.once(event, resolve);
  });

/**
 * Decodes the middle part of a token without checking its signature. A text without dots makes
 * JSON.parse throw.
 */
export const claimsOf = (token: unknown): Fields =>
  JSON.parse(Buffer.from(String(token).split('.')[1] ?? '', 'base64url').toString('utf8'));
