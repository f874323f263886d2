/**
 * Prints the random key that the system's secret service stores for one program, and creates it the first time. This is
 * a separate process, because the request may open a system dialog that waits for the operator. A program with such a
 * request open can neither continue nor end (measured: `process.exit` waited until the dialog was closed).
 */

import { randomBytes } from 'node:crypto';
import { AsyncEntry } from '@napi-rs/keyring';

const [, , service = ''] = process.argv;
try {
  // Selects the store explicitly. The default would be the kernel's keyring, which is lost when the computer is turned
  // off.
  const entry = new AsyncEntry(service, 'encryption key', { linux: { store: 'secret-service' } });
  if (!(await entry.getSecret())) await entry.setSecret(randomBytes(32));
  const key = await entry.getSecret();
  if (key?.length !== 32) throw new Error('The secret service did not keep the key.');
  process.stdout.write(Buffer.from(key).toString('base64'));
} catch (error) {
  process.stderr.write((error as Error).message);
  process.exitCode = 1;
}
