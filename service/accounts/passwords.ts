import { createDecipheriv, createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';
import { Refusal } from '../http/refusal';

const derive = promisify(scrypt) as (password: string, salt: string, length: number) => Promise<Buffer>;

/** Derives key and initialization vector from a passphrase as OpenSSL does: MD5, one round. */
const keyAndVector = (passphrase: string, salt: Buffer): { key: Buffer; vector: Buffer } => {
  let derived = Buffer.alloc(0);
  let last = Buffer.alloc(0);
  while (derived.length < 48) {
    last = createHash('md5').update(last).update(passphrase).update(salt).digest();
    derived = Buffer.concat([derived, last]);
  }
  return { key: derived.subarray(0, 32), vector: derived.subarray(32, 48) };
};

/** Reads AES-256-CBC in OpenSSL's salted form. */
export const decryptSalted = (encrypted: string, passphrase: string): string => {
  const bytes = Buffer.from(encrypted, 'base64');
  if (bytes.subarray(0, 8).toString('latin1') !== 'Salted__') throw new Error('This is not the salted form.');
  const { key, vector } = keyAndVector(passphrase, bytes.subarray(8, 16));
  const decipher = createDecipheriv('aes-256-cbc', key, vector);
  return Buffer.concat([decipher.update(bytes.subarray(16)), decipher.final()]).toString('utf8');
};

/** Passwords arrive encrypted with a salt that changes with each start of the service. */
export const createPasswordChallenge = () => {
  const currentSalt = randomBytes(16).toString('hex');
  return {
    currentSalt,
    read: (encrypted: string): string => {
      try {
        return decryptSalted(encrypted, currentSalt);
      } catch {
        throw new Refusal(400, 'The password could not be read. Please try again.', { code: 'PASSWORD_UNREADABLE' });
      }
    },
  };
};
export type PasswordChallenge = ReturnType<typeof createPasswordChallenge>;

export const hashPassword = async (password: string): Promise<string> => {
  const salt = randomBytes(16).toString('hex');
  return `${salt}:${(await derive(password, salt, 32)).toString('hex')}`;
};

export const isPassword = async (password: string, stored: string): Promise<boolean> => {
  const [salt = '', hash = ''] = stored.split(':');
  const derived = await derive(password, salt, 32);
  const expected = Buffer.from(hash, 'hex');
  return expected.length === derived.length && timingSafeEqual(derived, expected);
};

/** A random password with every kind of character that the rules ask for. */
export const randomPassword = (): string => `Vn-${randomBytes(8).toString('base64url').slice(0, 10)}7a`;
