/*
 * Sends calls to a started test service and checks which ones it turns away, with what status, and
 * what a page of another origin may read of the answer. One service starts before the tests and
 * ends after them, so the cases share it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { startTestService, type TestService } from '../testing/service.fixture';

let service: TestService;
beforeAll(async () => {
  service = await startTestService();
});
afterAll(() => service.end());

type Case = { name: string; path: string; headers: Record<string, string>; status: number };

test.each<Case>([
  { name: 'no key', path: 'auth/hex-code', headers: {}, status: 511 },
  { name: 'a refused key', path: 'auth/hex-code', headers: { 'x-varnelo-key': 'old' }, status: 511 },
  { name: 'another version', path: 'auth/get-varnelo-key', headers: { 'x-app-version': '2.0.0' }, status: 426 },
  { name: 'a page of the web', path: 'auth/get-varnelo-key', headers: { origin: 'https://evil.example' }, status: 403 },
])('a call is refused for $name', async ({ path, headers, status }) => {
  const refused = await service.call(`${service.addresses.user}/${path}`, 'GET', undefined, headers);
  expect(refused.status).toBe(status);
  expect(refused.body.message).toEqual(expect.any(String));
  // Some refusals have no code. Where the body names one, the `x-error-code` header must repeat
  // it.
  if (refused.body.code) expect(refused.headers.get('x-error-code')).toBe(refused.body.code);
});

test('the Studio’s pages may call and read what they need', async () => {
  const origin = 'http://studio.localhost';
  // The preflight carries no key and no bearer, as a browser sends it, and must still be answered.
  const preflight = await service.call(`${service.addresses.media}/webrtc/whip/1`, 'OPTIONS', undefined, {
    origin,
    'access-control-request-method': 'DELETE',
    'access-control-request-headers': 'authorization,x-app-version',
  });
  expect(preflight.status).toBe(204);
  expect(preflight.headers.get('access-control-allow-origin')).toBe(origin);
  expect(preflight.headers.get('access-control-allow-methods')).toContain('DELETE');
  const refused = await service.call(`${service.addresses.media}/rtmp/active-live`, 'GET', undefined, { origin });
  expect(refused.status).toBe(401);
  // Even a refusal must expose its headers, or the page's script could not read `x-error-code`.
  expect(refused.headers.get('access-control-expose-headers')).toBe('Location, x-error-code');
});
