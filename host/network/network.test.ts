/*
 * Checks the RTMP probe and the online check with real connections to this computer. Servers
 * listen on a port that the system picks, and leave a function in a shared list that closes them
 * after the test. Port 1 serves as the address that refuses connections. The handler tests use a
 * new bridge and invented network interfaces for each question, so the computer's own network does
 * not affect their results.
 */
import { createServer } from 'node:http';
import { type AddressInfo, connect, createServer as createTcpServer, Socket } from 'node:net';
import { afterEach, expect, test, vi } from 'vitest';
import { mainWindowBridge } from '../../bridge/mainWindow';
import type { Page } from '../../shell/index';
import { createBridgeHandlers } from '../ipc/bridgeHandlers';
import { registerNetworkDiagnosticsHandlers } from './networkHandlers';
import { parseRtmpEndpoint, probeRtmpEndpoint } from './rtmpProbe';

const ends: (() => void)[] = [];
afterEach(() => {
  // Taking the functions out of the list while reading it keeps a later test from closing the same
  // server again.
  for (const end of ends.splice(0)) end();
});

/** Accepts every connection, but never sends anything. */
const startSilentServer = async () => {
  // A plain connection succeeds here, but a TLS handshake or an HTTP request waits until its own
  // time limit.
  const server = createTcpServer(() => {});
  // The port is known only once the server listens, so the address is read after this.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  ends.push(() => server.close());
  return (server.address() as AddressInfo).port;
};

test.each([
  ['rtmp://host/app', { ok: true, host: 'host', port: 1935, secure: false }],
  ['rtmps://host/app', { ok: true, host: 'host', port: 443, secure: true }],
  ['rtmp://host:0/app', { ok: true, host: 'host', port: 1935, secure: false }],
  ['rtmp://[::1]:80/app', { ok: true, host: '::1', port: 80, secure: false }],
  ['https://host', { ok: false, message: 'The server URL must start with rtmp:// or rtmps://.' }],
  ['rtmp:///app', { ok: false, message: 'The RTMP server host is missing.' }],
  ['my server', { ok: false, message: 'Enter a valid RTMP or RTMPS server URL.' }],
  [undefined, { ok: false, message: 'Enter a valid RTMP or RTMPS server URL.' }],
])('%s is parsed', (address, expected) => {
  expect(parseRtmpEndpoint(address)).toEqual(expected);
});

test('a server that accepts connections is reachable; without TLS it fails as rtmps', async () => {
  const port = await startSilentServer();
  expect(await probeRtmpEndpoint(`rtmp://127.0.0.1:${port}/live`)).toMatchObject({ ok: true, port, secure: false });
  // The limit of 1 ms is raised to the shortest one, as the 500 in the message shows.
  expect(await probeRtmpEndpoint(`rtmps://127.0.0.1:${port}/live`, { timeoutMs: 1 })).toMatchObject({
    ok: false,
    secure: true,
    message: 'Connection timed out after 500 ms.',
  });
});

test('if all addresses of a server refuse, their reasons are reported', async () => {
  // The replaced lookup returns both addresses at once. The failure then holds one error for each,
  // and their texts are joined with a comma.
  const addresses = ['127.0.0.1', '127.0.0.2'].map((address) => ({ address, family: 4 }));
  const result = await probeRtmpEndpoint('rtmp://hall.example:1/live', {
    connectTcp: (endpoint) => connect({ ...endpoint, lookup: (_name, _options, found) => found(null, addresses) }),
  });
  expect(result).toMatchObject({ message: 'connect ECONNREFUSED 127.0.0.1:1, connect ECONNREFUSED 127.0.0.2:1' });
});

test('a closed port is reported with its reason', async () => {
  expect(await probeRtmpEndpoint('rtmp://127.0.0.1:1/live')).toMatchObject({
    ok: false,
    message: expect.stringContaining('ECONNREFUSED'),
  });
});

test('a hanging name lookup is limited, too', async () => {
  vi.useFakeTimers();
  // A socket that was never told to connect reports nothing, like a lookup that hangs. Only the
  // probe's own timer can end this.
  const probing = probeRtmpEndpoint('rtmp://nowhere/live', { timeoutMs: 20_000, connectTcp: () => new Socket() });
  // The requested 20 seconds are cut to 10, so this is enough to reach the limit.
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  expect(await probing).toMatchObject({ ok: false, message: 'Connection timed out after 10000 ms.' });
});

type Interfaces = ReturnType<typeof import('node:os').networkInterfaces>;
/**
 * Only the two fields that the check reads are filled in, hence the cast.
 */
const interfaceWith = (address: string) => ({ eth0: [{ internal: false, address }] }) as unknown as Interfaces;
const wired = interfaceWith('192.168.1.7');

/**
 * Without a health address, the handler asks the server URL below, whose port refuses the
 * connection.
 */
const askHost = async (channel: string, request: object, interfaces: Interfaces, healthAddress = '') => {
  const bridge = createBridgeHandlers(mainWindowBridge);
  const warnings: string[] = [];
  registerNetworkDiagnosticsHandlers({
    bridge,
    interfaces: () => interfaces,
    urls: { serverUrlUser: 'http://127.0.0.1:1/' },
    env: { VARNELO_HEALTHCHECK_URL: healthAddress },
    log: { warn: (_category, line) => warnings.push(line) > 0 },
  });
  return { answer: await bridge.call(channel, request, {} as Page), warnings };
};

test('any answer means that the server can be reached', async () => {
  // Even an error status proves that the server was reached.
  const server = createServer((_request, response) => response.writeHead(503).end());
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  ends.push(() => server.close());
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/healthz`;
  expect((await askHost('network:health', {}, wired, address)).answer).toMatchObject({ online: true });
  expect((await askHost('network:health', {}, wired)).answer).toMatchObject({ online: false, latencyMs: null });
  const onlyIpv6 = interfaceWith('2001:db8::7');
  expect((await askHost('network:health', {}, onlyIpv6, address)).answer).toMatchObject({ online: true });
  // The server would answer, but without a usable interface the check ends before it asks.
  for (const interfaces of [{}, interfaceWith('fe80::1')])
    expect((await askHost('network:health', {}, interfaces, address)).answer).toMatchObject({
      online: false,
      error: 'No active network interface',
    });
});

test('one late answer does not mean "offline", but no answer does', async () => {
  let questions = 0;
  // The first question stays open, so "online" can come only from the repeated one, which is sent
  // after 1.5 seconds.
  const server = createServer((_request, response) => {
    questions += 1;
    if (questions > 1) response.end();
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  ends.push(() => server.close());
  const { port } = server.address() as AddressInfo;
  const silentPort = await startSilentServer();
  // Both run at the same time, because the silent server takes the full four seconds. The test's
  // limit is raised for the same reason.
  const [late, silent] = await Promise.all(
    [port, silentPort].map((at) => askHost('network:health', {}, wired, `http://127.0.0.1:${at}/healthz`)),
  );
  expect([late?.answer, silent?.answer]).toMatchObject([{ online: true }, { online: false }]);
}, 10_000);

test('a failed test is logged without the path, which may contain a key', async () => {
  // The closed port makes the probe fail, which is what produces a log line.
  const { warnings } = await askHost('network:test-rtmp', { serverUrl: 'rtmp://127.0.0.1:1/live/my-key' }, wired);
  expect(warnings).toEqual([expect.stringMatching(/host=127\.0\.0\.1 port=1 secure=false message=/)]);
  expect(warnings.join()).not.toContain('my-key');
});
