/**
 * Prints the random key that the system's secret service holds for one program, and makes one the first time.
 *
 * A process of its own: asking may open a dialog of the system that waits for a person, and a program that has a
 * question open there can neither work on nor end (measured: `process.exit` waited until the dialog was gone).
 */

import { randomBytes } from 'node:crypto';
import { AsyncEntry } from '@napi-rs/keyring';

const [, , service = ''] = process.argv;
try {
  // Pinned: without it the kernel's keyring would serve, which forgets everything when the computer is switched off.
  const entry = new AsyncEntry(service, 'encryption key', { linux: { store: 'secret-service' } });
  if (!(await entry.getSecret())) await entry.setSecret(randomBytes(32));
  const key = await entry.getSecret();
  if (key?.length !== 32) throw new Error('The secret service did not keep the key.');
  process.stdout.write(Buffer.from(key).toString('base64'));
} catch (error) {
  process.stderr.write((error as Error).message);
  process.exitCode = 1;
}
