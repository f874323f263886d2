/**
 * Chromium's interfaces for tracks, captures and sound outputs that TypeScript's own library does not declare yet,
 * mainly those between a track and its frames. The tsconfig files list this file first, because some packages bring
 * older declarations.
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

interface AudioContextOptions {
  sinkId?: string | { type: 'none' };
}
interface AudioContext {
  setSinkId(sinkId: string): Promise<void>;
}
