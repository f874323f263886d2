export type ToReader = {
  address: string;
  headers: Record<string, string>;
  pictures: WritableStream<VideoFrame>;
  sounds: WritableStream<AudioData>;
};

/**
 * `open`: the server has answered, whether or not an encoder sends. `unreadable`: it does, in a format that nobody here
 * can decode; the reader waits for another one.
 */
export type FromReader =
  | { kind: 'open' | 'picture' }
  | { kind: 'unreadable'; isUnreadable: boolean }
  | { kind: 'ended'; reason: 'refused' | 'interrupted' | 'over' | 'stalled' };
