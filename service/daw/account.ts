/*
 * Polls a status file in the shared folder and reports through `say` who is signed in to the
 * Studio. Pairing goes over a socket in the same folder: one request line, one answer. Once a
 * pairing has succeeded, a new sequence number with a signed-in state starts another, so the
 * pairing follows the account. Polling begins at once and lasts until `end` is called; the timer
 * would otherwise keep the process alive.
 */
import { createHash } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { connect } from 'node:net';
import { hostname, userInfo } from 'node:os';
import { join } from 'node:path';
import { asFields, asText } from '../http/fields';

const LOOKS_EVERY_MS = 2000;
const SIGNED_IN = 2;

const ask = (path: string, request: object): Promise<string> =>
  new Promise((resolve, reject) => {
    let text = '';
    const socket = connect(path, () => socket.write(`${JSON.stringify(request)}\n`));
    // Decoding on the socket keeps a UTF-8 character whole when it is split between two chunks.
    socket.setEncoding('utf8').on('data', (part) => {
      text += part;
    });
    socket.on('error', () => reject(new Error('Studio does not answer on this computer.')));
    socket.on('end', () => resolve(text));
  });

/** The plug-in has no sign-in of its own: it uses the account that is signed in to the Studio. */
export const followStudioAccount = (folder: string, daw: string, say: (line: string) => void) => {
  // The number in the file is unsigned, so -1 equals none of them and the first look reports.
  let seen = -1;
  let isPaired = false;
  const deviceId = createHash('sha256').update(`${hostname()} ${userInfo().uid}`).digest('hex');

  const pair = async (): Promise<void> => {
    const request = { type: 'pair', deviceId, pluginVersion: '1.0.0', compatVersion: '3.0.0', hostApp: daw };
    const answer = asFields(JSON.parse(await ask(join(folder, 'pairing'), request)));
    isPaired = answer.ok === true;
    say(isPaired ? `Paired with ${asText(asFields(answer.user).name)}.` : `Not paired: ${asText(answer.code)}.`);
  };

  const look = () => {
    let status: Buffer;
    try {
      status = readFileSync(join(folder, 'desktop-status'));
    } catch {
      // Without a Studio, the plug-in keeps its account.
      return;
    }
    const seq = status.readUInt32LE(8);
    const state = status.readUInt32LE(12);
    if (seq === seen) return;
    seen = seq;
    // The name has bytes 56 to 119 and ends at the first zero byte.
    const [name = ''] = status.toString('utf8', 56, 120).split('\0');
    say(state === SIGNED_IN ? `${name} is signed in to the Studio.` : 'Nobody is signed in to the Studio.');
    if (isPaired && state === SIGNED_IN) pair().catch((error) => say((error as Error).message));
  };
  look();
  const timer = setInterval(look, LOOKS_EVERY_MS);
  return { pair, end: () => clearInterval(timer) };
};
