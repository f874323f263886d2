import { type FilterFile, readFilterFile } from './filterFile';

export type FileToCheck = { address: string; kind: FilterFile['kind'] };

/** Answers with the problem of a file, or with `undefined` if it is fine. */
self.onmessage = ({ data: { address, kind } }: MessageEvent<FileToCheck>) =>
  readFilterFile(address, kind).then(
    () => postMessage(undefined),
    (error: Error) => postMessage(error.message),
  );
