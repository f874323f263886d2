import { readFileSync, renameSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../../bridge/reading';
import { writeFileAtomically } from '../files/writing';

/** The plug-ins rely on this layout. */
const SIZE = 140;
const VERSION = 1;
const SIGNED_OUT = 1;
const SIGNED_IN = 2;
const AT = { version: 4, seq: 8, state: 12, uid: 16, name: 56, end: 120 };

export type PluginAccount = { uid: string; name: string };
type DesktopStatus = { seq: number; account: PluginAccount | null };

/** Every text must be followed by a zero byte, and no character may be cut in two. */
const fitting = (text: string, room: number): Buffer => {
  const bytes = Buffer.from(text);
  let length = Math.min(bytes.length, room - 1);
  while (length < bytes.length && ((bytes[length] ?? 0) & 0xc0) === 0x80) length -= 1;
  return bytes.subarray(0, length);
};

export const encodeDesktopStatus = ({ seq, account }: DesktopStatus): Buffer => {
  const block = Buffer.alloc(SIZE);
  block.write('VNDS', 'latin1');
  block.writeUInt32LE(VERSION, AT.version);
  block.writeUInt32LE(seq, AT.seq);
  block.writeUInt32LE(account ? SIGNED_IN : SIGNED_OUT, AT.state);
  if (account) {
    fitting(account.uid, AT.name - AT.uid).copy(block, AT.uid);
    fitting(account.name, AT.end - AT.name).copy(block, AT.name);
  }
  return block;
};

const seqIn = (file: string): number => {
  try {
    return readFileSync(file).readUInt32LE(AT.seq);
  } catch {
    return 0;
  }
};

/**
 * Tells the plug-ins on this computer who is signed in. They only check for a new number. So the numbers continue from
 * the previous run: with a repeated number, a plug-in would stay on the old account.
 */
export const createDesktopStatus = (folder: string, warn: (line: string) => void) => {
  const file = join(folder, 'desktop-status');
  const left = join(folder, 'desktop-status.left');
  let written = '';

  return {
    write: (account: PluginAccount | null): void => {
      const content = JSON.stringify(account);
      if (content === written) return;
      try {
        const seq = (Math.max(seqIn(file), seqIn(left)) + 1) >>> 0;
        writeFileAtomically(file, encodeDesktopStatus({ seq, account }));
        written = content;
      } catch (error) {
        warn(`[live-bridge] status block write failed: ${messageOf(error)}`);
      }
    },
    /** While no Studio is running, the plug-ins keep their account. */
    close: (): void => {
      if (written) renameSync(file, left);
      written = '';
    },
  };
};
