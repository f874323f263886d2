/*
 * Checks the encrypted password against a fixed OpenSSL result, and checks that two calls with the
 * same input but random salts give different results.
 */
import { expect, test } from 'vitest';
import { encryptPassword } from './passwordCipher';

test('a password is encrypted like OpenSSL does it, including its spaces', async () => {
  // openssl enc -aes-256-cbc -md md5 -pass pass:hex-salt -S 0102030405060708
  const ciphertext = Buffer.from('Vqxjr+W9RYvrjB6GrIK5Kg==', 'base64');
  const salt = Buffer.from('0102030405060708', 'hex');
  const expected = Buffer.concat([Buffer.from('Salted__'), salt, ciphertext]).toString('base64');
  // The two-byte `ä` and the outer spaces matter: trimming the password or using another text
  // encoding would change the result.
  expect(await encryptPassword(' pä ss ', 'hex-salt', salt)).toBe(expected);
  expect(await encryptPassword('a', 'hex-salt')).not.toBe(await encryptPassword('a', 'hex-salt'));
});
