/*
 * Checks how publisher requests leave the host and how failures come back to the page. Forwarded
 * requests and server failures go over real HTTP to a local server that `signalingTo` starts for
 * the test. Refused requests use a stubbed fetch that would answer with success, so a check that
 * lets one through fails the test.
 */
import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import type { PublisherSignal } from '../../bridge/broadcast/stream';
import { createPublisherSignaling } from './publisherSignaling';

const OFFER = { url: '/webrtc/whip/1?a=b', authorization: { token: 'secret' }, sdp: 'v=0' };

/**
 * Port 0 lets the system choose a free port, which is known only after `listening`. The base path
 * `/api/` drops out because the offer's path starts with a slash.
 */
const signalingTo = async (answer: RequestListener) => {
  const server = createServer(answer).listen(0, '127.0.0.1');
  await once(server, 'listening');
  // `close()` does not cut off an answer that is still open, so the connections are closed as
  // well.
  onTestFinished(() => void server.close().closeAllConnections());
  const getMediaApiBaseUrl = () => `http://127.0.0.1:${(server.address() as AddressInfo).port}/api/`;
  return createPublisherSignaling({ fetchImpl: fetch, getMediaApiBaseUrl, appVersion: '3.0.0', timeoutMs: 2000 });
};

test('an offer is sent to the media server, and its answer is returned to the page', async () => {
  const { postOffer, deleteResource } = await signalingTo(({ method, url, headers }, response) =>
    response
      .writeHead(201, { location: '/webrtc/whip/1/r' })
      .end([method, url, headers.authorization, headers['content-type'], headers['content-length']].join()),
  );
  expect(await postOffer(OFFER)).toMatchObject({
    ok: true,
    location: '/webrtc/whip/1/r',
    body: 'POST,/webrtc/whip/1?a=b,Bearer secret,application/sdp,3',
  });
  // `join` turns missing headers into empty text. The two trailing commas show that DELETE sends
  // neither a content type nor a length, although `OFFER` has an `sdp`.
  expect((await deleteResource(OFFER)).body).toBe('DELETE,/webrtc/whip/1?a=b,Bearer secret,,');
});

// A user name leaves the origin equal and a lone `#` leaves the path equal, so both have a case.
// The last offer has 2,097,153 characters but 4,194,306 bytes, two over the limit.
test.each<[Partial<PublisherSignal>, string]>([
  [{ url: 'https://other.example/webrtc/whip' }, 'not owned'],
  [{ url: 'https://media.example:8443/webrtc/whip' }, 'not owned'],
  [{ url: 'http://media.example/webrtc/whip' }, 'not owned'],
  [{ url: 'https://ann@media.example/webrtc/whip' }, 'not owned'],
  [{ url: '/webrtc/whipped' }, 'path is not allowed'],
  [{ url: '/webrtc/whip/../../rtmp/end-stream' }, 'path is not allowed'],
  [{ url: '/webrtc/whip#' }, 'path is not allowed'],
  [{ authorization: null }, 'authorization is invalid'],
  [{ authorization: { token: 'a\r\nCookie: b' } }, 'authorization is invalid'],
  [{ authorization: { scheme: 'a'.repeat(33), token: 't' } }, 'authorization is invalid'],
  [{ sdp: '' }, 'empty or too large'],
  [{ sdp: 'ü'.repeat(2 * 1024 * 1024 + 1) }, 'empty or too large'],
])('a forbidden request is not sent (%#)', async (change, message) => {
  const { postOffer } = createPublisherSignaling({
    fetchImpl: async () => new Response('sent'),
    getMediaApiBaseUrl: () => 'https://media.example/',
    appVersion: '',
  });
  expect(await postOffer({ ...OFFER, ...change })).toMatchObject({
    ok: false,
    status: 0,
    message: expect.stringContaining(message),
  });
});

// A followed redirect would end with 200 at `/away`, so the 307 case shows that it is refused. The
// last answer never ends, so the timeout must cover the body too.
test.each<[number, string, RequestListener]>([
  [400, 'No.', (_request, response) => response.writeHead(400).end('{"message":" No. "}')],
  [500, 'one two', (_request, response) => response.writeHead(500).end('one\r\ntwo')],
  [403, 'The media server rejected the publisher request.', (_request, response) => response.writeHead(403).end()],
  [
    0,
    'The publisher request could not reach the media server.',
    ({ url }, response) => response.writeHead(url === '/away' ? 200 : 307, { location: '/away' }).end(),
  ],
  [0, 'The publisher request timed out.', (_request, response) => response.writeHead(201).write('v=')],
])('%i: %s', async (status, message, answer) => {
  expect(await (await signalingTo(answer)).postOffer(OFFER)).toMatchObject({ ok: false, status, message });
});
