/** FFmpeg would also write files, and more. A line break would add options to those that it reads from a file. */
const RTMP_ADDRESS = /^(rtmps?:\/\/[^\s/?#]+)\/([^\s?#]*\/)?([^\s/?#]+\/?(?:[?#]\S*)?)$/i;
/** Longer lines are cut by FFmpeg, and the rest would be read as another option. */
const LONGEST_ADDRESS = 900;

export type OutputAddress = {
  /** As `rtmp://host`. */
  server: string;
  app: string;
  /** Never log it: it is all that somebody needs to broadcast in the operator's name. */
  streamKey: string;
};

/** Where a stream goes; nothing when it goes nowhere. */
export const readOutputAddress = (address: string): OutputAddress | undefined => {
  if (!address) return undefined;
  const [, server, path = '', last = ''] = RTMP_ADDRESS.exec(address) ?? [];
  if (!server || address.length > LONGEST_ADDRESS)
    throw new Error('A stream can only go to an address that begins with rtmp:// or rtmps://.');
  const app = path.replace(/\/+$/, '');
  return app ? { server, app, streamKey: last } : { server, app: last, streamKey: '' };
};
