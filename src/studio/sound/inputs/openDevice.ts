/**
 * Asks the browser for an audio track and turns failures into sentences for the operator.
 * `openAsSetUp` repeats `openAudioDevice` until the constraints read before and after an attempt
 * agree. Errors are thrown on unchanged, and `describeAudioInputError` makes the text from them.
 */
export const NO_TRACK = 'The selected input produced no audio track.';
export const INPUT_STOPPED = 'This input stopped. It resumes by itself when the device is back.';

const DENIED = 'Audio permission was denied. Allow microphone/audio access, then add the device again.';
const GONE =
  'That audio input is no longer available. Check that the interface is connected and its Loopback is enabled.';
const BUSY = 'That audio input is already in use by another application. Close the other app, then reconnect.';
const SENTENCES: Record<string, string> = {
  NotAllowedError: DENIED,
  SecurityError: DENIED,
  NotFoundError: GONE,
  OverconstrainedError: GONE,
  NotReadableError: BUSY,
  AbortError: BUSY,
};

/** When the browser refuses a constraint, it does not throw an `Error`. */
export const readFailure = (error: unknown): { name: string; message: string } => {
  // `Object` turns null and undefined into an empty object, so they yield two empty texts instead
  // of a second error.
  const { name = '', message = '' }: Partial<Error> = Object(error);
  return { name, message };
};

export const describeAudioInputError = (error: unknown): string => {
  const { name, message } = readFailure(error);
  // A known name wins over the browser's own message. The error with `NO_TRACK` is named 'Error',
  // which is not in the table, so its message is shown as it is. `||` also replaces an empty
  // message.
  return SENTENCES[name] ?? (message || 'Failed to capture the selected audio input.');
};

export const deviceIdOf = (track: MediaStreamTrack): string => track.getSettings().deviceId ?? '';

export const formatOf = (track: MediaStreamTrack) => {
  const { channelCount = 1, sampleRate } = track.getSettings();
  // A track that reports no channel count is taken as mono; a missing or zero rate becomes
  // 'device'.
  return { sides: channelCount >= 2 ? 'stereo' : 'mono', rate: sampleRate ? Math.round(sampleRate) : 'device' };
};

export const openAudioDevice = async (
  mediaDevices: Pick<MediaDevices, 'getUserMedia'>,
  audio: MediaTrackConstraints,
): Promise<MediaStreamTrack> => {
  const [track] = (await mediaDevices.getUserMedia({ audio, video: false })).getAudioTracks();
  if (!track) throw new Error(NO_TRACK);
  return track;
};

/** Processing is set when a device is opened, and the operator may change it while that takes its time. */
export const openAsSetUp = async (
  mediaDevices: Pick<MediaDevices, 'getUserMedia'>,
  constraintsNow: () => MediaTrackConstraints,
): Promise<MediaStreamTrack> => {
  const constraints = constraintsNow();
  const track = await openAudioDevice(mediaDevices, constraints);
  if (JSON.stringify(constraintsNow()) === JSON.stringify(constraints)) return track;
  // Without this, the outdated track would stay open with nobody holding it.
  track.stop();
  return openAsSetUp(mediaDevices, constraintsNow);
};
