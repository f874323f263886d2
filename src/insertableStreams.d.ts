/**
 * Chromium's way from a track to its frames and back, which the compiler's own library does not know yet.
 * The compiler's settings name this file first: packages bring older declarations.
 */

declare class MediaStreamTrackProcessor<Frame = VideoFrame> {
  constructor(init: { track: MediaStreamTrack; maxBufferSize?: number });
  readonly readable: ReadableStream<Frame>;
}

declare class MediaStreamTrackGenerator<Frame = VideoFrame> extends MediaStreamTrack {
  constructor(init: { kind: 'video' | 'audio' });
  readonly writable: WritableStream<Frame>;
}
