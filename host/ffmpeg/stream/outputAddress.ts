/**
 * Only RTMP is allowed, because FFmpeg could also write files. A line break would add options to the file from which
 * FFmpeg reads the key.
 */
const RTMP_ADDRESS = /^(rtmps?:\/\/[^\s/?#]+)\/([^\s?#]*\/)?([^\s/?#]+\/?(?:[?#]\S*)?)$/i;
/** FFmpeg cuts longer lines, and would read the rest as another option. */
const LONGEST_ADDRESS = 900;

export type OutputAddress = {
  /** For example `rtmp://host`. */
  server: string;
  app: string;
  /** Never log it: anybody who has it can broadcast in the operator's name. */
  streamKey: string;
};

/** Splits the stream's address; `undefined` without an address. */
export const readOutputAddress = (address: string): OutputAddress | undefined => {
  if (!address) return undefined;
  const [, server, path = '', last = ''] = RTMP_ADDRESS.exec(address) ?? [];
  if (!server || address.length > LONGEST_ADDRESS)
    throw new Error('A stream can only go to an address that begins with rtmp:// or rtmps://.');
  const app = path.replace(/\/+$/, '');
  return app ? { server, app, streamKey: last } : { server, app: last, streamKey: '' };
};
