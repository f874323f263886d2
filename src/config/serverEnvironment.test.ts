/*
 * Checks which servers follow from the words of the build and the host, by calling
 * `resolveServers` with plain values.
 */
import { expect, test } from 'vitest';
import { resolveServers } from './serverEnvironment';

const onThisComputer = { user: 'http://127.0.0.1:9001/', media: 'http://127.0.0.1:9002/' };

// Only a production build follows its host, and only to "development" or "production". "toString"
// is a name that every plain object inherits; it must count as unknown and give development.
test.each([
  { buildWord: 'production', hostWord: 'development', environment: 'development' },
  { buildWord: 'production', hostWord: '', environment: 'production' },
  { buildWord: 'production', hostWord: 'local', environment: 'production' },
  { buildWord: 'development', hostWord: 'production', environment: 'development' },
  { buildWord: 'local', hostWord: 'production', environment: 'local' },
  { buildWord: 'toString', hostWord: '', environment: 'development' },
])('a "$buildWord" build with a "$hostWord" host uses the $environment servers', ({ environment, ...given }) => {
  expect(resolveServers(given).ENVIRONMENT).toBe(environment);
});

test('only a local build uses other addresses of local servers', () => {
  const local = resolveServers({ buildWord: 'local', localServers: onThisComputer });
  expect(local).toMatchObject({ serverUrlUser: onThisComputer.user, serverUrlMedia: onThisComputer.media });
  // Sign-ins of a local build go through the development relay, even when its servers have other
  // addresses.
  expect(local.redirectCallbackUrl).toMatch(/^https:\/\/user\.dev\..*\/callback$/);
  const released = resolveServers({ buildWord: 'production', localServers: onThisComputer });
  expect(released.serverUrlUser).toMatch(/^https:/);
});
