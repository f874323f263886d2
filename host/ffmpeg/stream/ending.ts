import { isHardwareEncoder } from './encoderArguments';

const ENCODER_FAILURE =
  /Cannot load|Error loading|No device|device type|InitializeEncoder|OpenEncodeSession|encoder.*failed|Error initializing/i;
const CAPTURE_FAILURE =
  /Error opening input|No such file or directory|Could not (find|open) (video|audio) device|Device not found|Cannot open (video|audio) device|Permission denied|Invalid data found/i;
/** Of what FFmpeg says last, the line that tells a person something. */
const TELLING = /error|failed|refused|timed out|broken pipe|reset|unreachable|resolve|invalid|denied|not found/i;
/** What follows from the failure. */
const NOT_TELLING = /^(Conversion failed|Error closing file)/;
const LONGEST_REASON = 180;

export type Ending = {
  encoder: string;
  /** The last lines that FFmpeg has written. */
  lastLines: readonly string[];
  hasSentPicture: boolean;
  isWanted: boolean;
  code: number | null;
  signal: string | null;
};
type EndingKind =
  | 'user-stop'
  | 'encoder-init-failure'
  | 'capture-startup-failure'
  | 'exit-during-startup'
  | 'exit-after-live'
  | 'clean-stop';

/** FFmpeg's input could not be opened. An "Input/output error" is none of these: it says the same of a lost server. */
const isCaptureStartupFailure = (text: string): boolean => CAPTURE_FAILURE.test(text);

/**
 * A hardware encoder fails before its first picture or not at all: later its name still stands in the log of a stream
 * that the server has ended, which must not begin again by itself.
 */
export const classifyEnding = (ending: Ending): EndingKind => {
  const { encoder, hasSentPicture, isWanted, code, signal } = ending;
  const text = ending.lastLines.join('\n');
  if (isWanted) return 'user-stop';
  if (hasSentPicture) return code === 0 || signal === 'SIGTERM' ? 'clean-stop' : 'exit-after-live';
  if (isHardwareEncoder(encoder) && ENCODER_FAILURE.test(text)) return 'encoder-init-failure';
  return isCaptureStartupFailure(text) ? 'capture-startup-failure' : 'exit-during-startup';
};

/** What FFmpeg has to say about it, in one line. */
const detailOf = ({ lastLines, code, signal }: Ending): string =>
  lastLines.findLast((line) => TELLING.test(line) && !NOT_TELLING.test(line)) ??
  `FFmpeg exited unexpectedly. code=${code} signal=${signal ?? 'none'}`;

export const reasonFor = (ending: Ending): string =>
  `${classifyEnding(ending)}: ${detailOf(ending).slice(0, LONGEST_REASON)}`;

export const sentenceFor = (ending: Ending): string => {
  if (ending.isWanted) return 'The stream was stopped.';
  return `${ending.hasSentPicture ? 'The stream was lost.' : 'The stream could not start.'} ${detailOf(ending)}`;
};
