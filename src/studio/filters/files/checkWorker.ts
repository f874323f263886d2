import { type FilterFile, readFilterFile } from './filterFile';

export type FileToCheck = { address: string; kind: FilterFile['kind'] };

/** Says what is wrong with a file, or nothing. */
self.onmessage = ({ data: { address, kind } }: MessageEvent<FileToCheck>) =>
  readFilterFile(address, kind).then(
    () => postMessage(undefined),
    (error: Error) => postMessage(error.message),
  );
