import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { join } from 'node:path';
import { startChild } from '../processes/children';

const ALGORITHM = 'aes-256-gcm';
const NONCE_BYTES = 12;
const TAG_BYTES = 16;

export type Secrets = {
  /**
   * Resolves when the secret service has answered: true when it can store secrets. A locked one may wait for the
   * operator.
   */
  opened: Promise<boolean>;
  isAvailable: () => boolean;
  encrypt: (text: string) => Buffer;
  /** Throws for data that was encrypted elsewhere or has been changed. */
  decrypt: (bytes: Uint8Array) => string;
};

export const encryptWith = (key: Uint8Array, text: string): Buffer => {
  const nonce = randomBytes(NONCE_BYTES);
  const cipher = createCipheriv(ALGORITHM, key, nonce, { authTagLength: TAG_BYTES });
  const encrypted = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return Buffer.concat([nonce, cipher.getAuthTag(), encrypted]);
};

export const decryptWith = (key: Uint8Array, bytes: Uint8Array): string => {
  const nonce = bytes.subarray(0, NONCE_BYTES);
  const decipher = createDecipheriv(ALGORITHM, key, nonce, { authTagLength: TAG_BYTES });
  decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES));
  return decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES), undefined, 'utf8') + decipher.final('utf8');
};

/**
 * Encrypts small secrets with a random key that the system's secret service stores. The key is requested once. Without
 * the service, nothing can be encrypted, and callers keep their secrets in memory.
 */
export const createSecrets = ({ service, log }: { service: string; log: (line: string) => void }): Secrets => {
  let key: Buffer | undefined;
  let output = '';
  let complaint = '';

  const child = startChild(process.execPath, [join(import.meta.dirname, 'secretService.js'), service], {
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  child.stdout?.on('data', (part) => {
    output += part;
  });
  child.stderr?.on('data', (part) => {
    complaint += part;
  });
  const problem = new Promise<string>((resolve) => {
    child.on('error', ({ message }) => resolve(message));
    child.on('close', (code) => resolve(code === 0 ? '' : complaint.trim() || `its helper ended with ${code}`));
  });
  const opened = problem.then((found) => {
    if (found) log(`the system cannot store secrets, so a sign-in lasts only until Studio is closed: ${found}`);
    else key = Buffer.from(output, 'base64');
    return !found;
  });

  const need = (): Buffer => {
    if (!key) throw new Error('The secret service is not open.');
    return key;
  };
  return {
    opened,
    isAvailable: () => key !== undefined,
    encrypt: (text) => encryptWith(need(), text),
    decrypt: (bytes) => decryptWith(need(), bytes),
  };
};
