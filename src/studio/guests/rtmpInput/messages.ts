export type ToReader = {
  address: string;
  headers: Record<string, string>;
  pictures: WritableStream<VideoFrame>;
  sounds: WritableStream<AudioData>;
};

/**
 * `open`: the server has answered, whether or not an encoder sends. `picture`, `sound`: the first one has arrived.
 * `unreadable`: the encoder uses a format that cannot be decoded; the reader waits for it to change.
 */
export type FromReader =
  | { kind: 'open' | 'picture' | 'sound' }
  | { kind: 'unreadable'; isUnreadable: boolean }
  | { kind: 'ended'; reason: 'refused' | 'interrupted' | 'over' | 'stalled' };
