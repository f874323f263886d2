import { createCipheriv, createHash, randomBytes } from 'node:crypto';
import { fieldsOf, textOf } from '../../bridge/reading';
import type { ServerClients } from '../api/serverClients';

const MARKER = Buffer.from('Salted__');
const KEY_BYTES = 32;
const IV_BYTES = 16;

/** The derivation that OpenSSL uses for a passphrase, and with it every service that reads its format. */
const deriveKeyAndIv = (passphrase: string, salt: Buffer): Buffer => {
  let derived = Buffer.alloc(0);
  let block = Buffer.alloc(0);
  while (derived.length < KEY_BYTES + IV_BYTES) {
    block = createHash('md5').update(block).update(passphrase, 'utf8').update(salt).digest();
    derived = Buffer.concat([derived, block]);
  }
  return derived;
};

export const encryptPassword = (password: string, passphrase: string, salt = randomBytes(8)): string => {
  const derived = deriveKeyAndIv(passphrase, salt);
  const cipher = createCipheriv(
    'aes-256-cbc',
    derived.subarray(0, KEY_BYTES),
    derived.subarray(KEY_BYTES, KEY_BYTES + IV_BYTES),
  );
  return Buffer.concat([MARKER, salt, cipher.update(password, 'utf8'), cipher.final()]).toString('base64');
};

const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
};

/** The service changes its salt when it likes, so it is fetched for each password. */
export const fetchSalt = async (userAxios: ServerClients['userAxios']): Promise<string> => {
  const { data } = await userAxios('auth/hex-code', { isWaitedFor: true });
  const salt = textOf(fieldsOf(typeof data === 'string' ? parsed(data) : data).currentSalt);
  if (!salt) throw new Error('The VarNelo server cannot take a password right now. Please try again.');
  return salt;
};

export const encryptForService = async (userAxios: ServerClients['userAxios'], password: string): Promise<string> =>
  encryptPassword(password, await fetchSalt(userAxios));
