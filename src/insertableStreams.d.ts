/**
 * What Chromium offers for tracks and captures, and the compiler's own library does not know yet: above all the way from a
 * track to its frames and back.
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

declare class CaptureController extends EventTarget {
  setFocusBehavior(behavior: 'focus-captured-surface' | 'no-focus-change'): void;
}
interface DisplayMediaStreamOptions {
  controller?: CaptureController;
}
