/*
 * Turns a password into the base64 text that is sent to the service in its place.
 * `encryptForService` first fetches the service's current salt, and this text then serves as the
 * passphrase, not as the eight-byte salt of the cipher. `encryptPassword` derives the key and the
 * IV from both, encrypts with AES-CBC, and puts the marker and the eight-byte salt before the
 * ciphertext, so that the receiver can derive the same key.
 */
import { md5 } from '@noble/hashes/legacy.js';
import { concatBytes, randomBytes } from '@noble/hashes/utils.js';
import { fieldsOf, firstText } from '../../bridge/reading';
import type { ServerClients } from '../api/serverClients';

const bytesOf = (text: string) => new TextEncoder().encode(text);
const MARKER = bytesOf('Salted__');
const KEY_BYTES = 32;
const IV_BYTES = 16;

/** The same key derivation as OpenSSL's for a passphrase, which the service uses. */
const deriveKeyAndIv = (passphrase: string, salt: Uint8Array): Uint8Array => {
  let derived = new Uint8Array();
  let block = new Uint8Array();
  // An MD5 block has 16 bytes, so three rounds give the 48 bytes needed: 0 to 31 are the key, 32
  // to 47 the IV. Each round also hashes the block before it, which is empty in the first round.
  while (derived.length < KEY_BYTES + IV_BYTES) {
    block = md5(concatBytes(block, bytesOf(passphrase), salt));
    derived = concatBytes(derived, block);
  }
  return derived;
};

export const encryptPassword = async (
  password: string,
  passphrase: string,
  salt: Uint8Array = randomBytes(8),
): Promise<string> => {
  const derived = deriveKeyAndIv(passphrase, salt);
  const { subtle } = globalThis.crypto;
  const key = await subtle.importKey('raw', derived.slice(0, KEY_BYTES), 'AES-CBC', false, ['encrypt']);
  const iv = derived.slice(KEY_BYTES, KEY_BYTES + IV_BYTES);
  const encrypted = new Uint8Array(await subtle.encrypt({ name: 'AES-CBC', iv }, key, bytesOf(password)));
  // A one-letter password gives 8 + 8 + 16 = 32 bytes, and so 44 characters of base64.
  return btoa(String.fromCharCode(...MARKER, ...salt, ...encrypted));
};

const parsed = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
};

/** The service may change its salt at any time, so it is fetched for each password. */
export const fetchSalt = async (userAxios: ServerClients['userAxios']): Promise<string> => {
  const { data } = await userAxios('auth/hex-code', { isWaitedFor: true });
  const answer = fieldsOf(typeof data === 'string' ? parsed(data) : data);
  const salt = firstText(answer.currentSalt, fieldsOf(answer.data).currentSalt);
  if (!salt) throw new Error('The VarNelo server cannot accept a password right now. Please try again.');
  return salt;
};

export const encryptForService = async (userAxios: ServerClients['userAxios'], password: string): Promise<string> =>
  encryptPassword(password, await fetchSalt(userAxios));
