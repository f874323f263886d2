/*
 * Connects a page's stream requests to the FFmpeg stream and the frame clock. Each request except
 * status first passes a check that it comes from Studio's own page. Small wrappers then turn an
 * action into an answer, or hand a chunk of bytes to the inputs of the stream that runs at that
 * moment. Starting and approving a placeholder are left to the functions that the caller gives.
 */
import type {
  PipeWriteResult,
  StreamChunk,
  StreamStartConfig,
  StreamStartResult,
} from '../../bridge/broadcast/ffmpegStream';
import type { Page } from '../../shell/index';
import type { FfmpegStream } from '../ffmpeg/stream/ffmpegStream';
import type { Inputs } from '../ffmpeg/stream/inputs/inputs';
import type { Shared } from '../shared';
import type { FrameClock } from './frameClock';

const NO_STREAM = { ok: false as const, message: 'No FFmpeg manager is active.' };
const NOT_ALLOWED = {
  ok: false as const,
  unauthorized: true as const,
  message: 'Only the main window of Studio can stream.',
};

type Given = Pick<Shared, 'bridge'> & {
  isOwnPage: (sender: Page) => boolean;
  stream: FfmpegStream;
  frameClock: FrameClock;
  start: (config: StreamStartConfig) => Promise<StreamStartResult>;
  approvePlaceholder: () => Promise<StreamStartResult>;
};

const hexOf = (bytes: Uint8Array): string => [...bytes].map((byte) => byte.toString(16).padStart(2, '0')).join(' ');

export const registerFfmpegHandlers = ({ bridge, isOwnPage, stream, frameClock, ...given }: Given): void => {
  const ofOwnPage =
    <Request, Answer>(handler: (request: Request) => Answer) =>
    (request: Request, sender: Page) =>
      isOwnPage(sender) ? handler(request) : NOT_ALLOWED;
  // The answer says only that the action did not throw. What the action returns is dropped, so
  // stopping a clock that does not run also gives ok.
  const done =
    <Request>(act: (request: Request) => void) =>
    (request: Request) => {
      act(request);
      return { ok: true as const };
    };
  const write =
    (put: (inputs: Inputs, bytes: Uint8Array) => PipeWriteResult | Promise<PipeWriteResult>) =>
    async ({ bytes, debugFirstBytes }: StreamChunk): Promise<PipeWriteResult> => {
      // Looked up for each chunk, because the stream can end or be replaced between two of them.
      const inputs = stream.inputs();
      if (!inputs) return NO_STREAM;
      // Anything other than a Uint8Array counts as an empty chunk.
      const chunk = bytes instanceof Uint8Array ? bytes : new Uint8Array();
      // At most eight bytes as hex: 255, 216, 10 becomes `ff d8 0a`.
      return { ...(await put(inputs, chunk)), ...(debugFirstBytes && { firstBytes: hexOf(chunk.subarray(0, 8)) }) };
    };
  const writePicture = ofOwnPage(write((inputs, bytes) => inputs.writePicture(bytes)));
  const writeSound = ofOwnPage(write((inputs, bytes) => inputs.writeSound(bytes)));

  bridge.answer('stream', 'start', ofOwnPage(given.start));
  bridge.answer('stream', 'approvePlaceholder', ofOwnPage(given.approvePlaceholder));
  bridge.answer('stream', 'startFrameClock', ofOwnPage(done(({ fps }) => frameClock.start(fps))));
  bridge.answer('stream', 'stopFrameClock', ofOwnPage(done(frameClock.stop)));
  bridge.answer('stream', 'writePreviewChunk', writePicture);
  bridge.receive('stream', 'writePreviewChunkFast', writePicture);
  bridge.answer('stream', 'writeVideoChunk', writePicture);
  bridge.answer('stream', 'writeAudioChunk', writeSound);
  // Without a running stream this does nothing, and still answers ok.
  bridge.answer('stream', 'endAudioInput', ofOwnPage(done(() => stream.inputs()?.endSound())));
  bridge.answer('stream', 'endPreviewInput', ofOwnPage(done(() => stream.inputs()?.endPictures())));
  bridge.answer('stream', 'status', stream.status);
};
