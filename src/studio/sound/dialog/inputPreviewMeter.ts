/*
 * Opens one audio device and attaches a probe to it in the shared audio graph, so its level can be
 * read on demand. The device and the hold on the graph are taken in that order, and the caller
 * must call `stop` to give both back.
 */
import type { MasterMix } from '../graph/masterMix';
import { microphoneConstraints } from '../inputs/audioProcessing';
import { openAudioDevice, readFailure } from '../inputs/openDevice';
import { gateLevel } from '../model/meterBallistics';

/** With this factor, speech at a usual distance fills most of the meter. */
const SCALE = 5.2;
/**
 * `musicMode` is only a default here: the caller's `isUnprocessed` replaces it.
 */
const FOR_SPEECH = { musicMode: false, microphoneChannels: 'mono', masterLimiter: true } as const;

export type InputPreview = {
  level: () => number;
  /** The unscaled amplitude, from 0 to 1. */
  amplitude: () => number;
  isDisconnected: () => boolean;
  stop: () => void;
};

/** Measures an input without sending it anywhere. Rejects with a message for the operator. */
export const openInputPreview = async (
  mediaDevices: MediaDevices,
  mix: Pick<MasterMix, 'ensureMasterMixGraph'>,
  deviceId: string,
  { isUnprocessed = false } = {},
): Promise<InputPreview> => {
  const track = await openAudioDevice(
    mediaDevices,
    microphoneConstraints(deviceId, { ...FOR_SPEECH, musicMode: isUnprocessed }),
  ).catch((error) => {
    throw new Error(readFailure(error).message || 'Could not open the selected input.');
  });
  const hold = mix.ensureMasterMixGraph('input-preview');
  if (!hold) {
    // Without this the device would stay open, as the caller gets no preview to stop.
    track.stop();
    throw new Error('Could not start the preview meter.');
  }
  const source = hold.engine.context.createMediaStreamSource(new MediaStream([track]));
  const probe = hold.engine.createProbe(source);
  const isDisconnected = () => track.readyState === 'ended' || track.muted;
  // The louder side counts, and a disconnected input reads 0.
  const amplitude = () => (isDisconnected() ? 0 : Math.max(...probe.measure()));
  return {
    isDisconnected,
    amplitude,
    // A gated level of 0.1 shows as 0.52, and 0.25 would give 1.3 and is capped at 1.
    level: () => Math.min(1, gateLevel(amplitude()) * SCALE),
    stop: () => {
      probe.end();
      track.stop();
      hold.release();
    },
  };
};
