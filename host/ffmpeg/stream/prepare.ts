/*
 * Turns an order for a stream into what a run needs: the address, an optional capture path, the
 * completed request and the FFmpeg command. The address is parsed first, because both the capture
 * decision and the command's output depend on it.
 */
import { PICTURE_INPUTS, type StreamStartConfig } from '../../../bridge/broadcast/ffmpegStream';
import { preRtmpMuxPath } from './capture';
import type { HwPixel } from './encoderArguments';
import { readOutputAddress } from './outputAddress';
import { buildFfmpegCommand, isLargeCapture, type StreamRequest } from './streamArguments';

export type StreamOrder = {
  config: StreamStartConfig;
  /** The address that the service has assigned. Without it, the page's own address is used. */
  outputUrl?: string;
  isPlaceholder?: boolean;
};
export type ChosenEncoder = { encoder: string; pixel?: HwPixel };

type Given = { order: StreamOrder; chosen: ChosenEncoder; profileFolder: string; env: NodeJS.ProcessEnv };

const isCaptureWanted = ({ config }: StreamOrder, env: NodeJS.ProcessEnv): boolean =>
  isLargeCapture(config) && (config.preRtmpCapture === true || env.VARNELO_PRE_RTMP_CAPTURE === '1');

/** Makes the decisions that a page must not make. Throws when the request is not possible. */
export const prepareStream = ({ order, chosen, profileFolder, env }: Given) => {
  const { config, outputUrl, isPlaceholder = false } = order;
  // An empty assigned address falls back to the page's. If both are empty, `output` stays
  // undefined and FFmpeg writes to its null output.
  const address = (outputUrl || config.ingestUrl || '').trim();
  const output = readOutputAddress(address);
  // An unknown mode becomes an empty one, which selects a generated picture.
  const inputMode = PICTURE_INPUTS.find((known) => known === config.inputMode) ?? '';
  const capturePath = output && isCaptureWanted(order, env) ? preRtmpMuxPath(profileFolder) : undefined;
  // The order matters: later keys override the page's config. `pixel: undefined` clears a value
  // from the config when the chosen encoder brings none.
  const request: StreamRequest = {
    ...config,
    inputMode,
    output,
    isPlaceholder,
    isCaptured: capturePath !== undefined,
    ...(inputMode === 'webcodecs-h264' ? { encoder: 'copy', pixel: undefined } : { pixel: undefined, ...chosen }),
  };
  return { address, capturePath, request, ...buildFfmpegCommand(request) };
};
export type PreparedStream = ReturnType<typeof prepareStream>;
