import { readFileSync } from 'node:fs';

const LISTENING = '0A';

/** FFmpeg does not report that it listens, and a test connection would use up the only one that it accepts. */
export const isListening = (port: number): boolean => {
  const local = port.toString(16).toUpperCase().padStart(4, '0');
  return new RegExp(`:${local} \\S+ ${LISTENING} `).test(readFileSync('/proc/net/tcp', 'utf8'));
};
