import { isHardwareEncoder } from './encoderArguments';

const ENCODER_FAILURE =
  /Cannot load|Error loading|No device|device type|InitializeEncoder|OpenEncodeSession|encoder.*failed|Error initializing/i;
const CAPTURE_FAILURE =
  /Error opening input|No such file or directory|Could not (find|open) (video|audio) device|Device not found|Cannot open (video|audio) device|Permission denied|Invalid data found/i;
/** Finds the line in FFmpeg's last output that explains the failure. */
const TELLING = /error|failed|refused|timed out|broken pipe|reset|unreachable|resolve|invalid|denied|not found/i;
/** These lines only report a consequence of the failure. */
const NOT_TELLING = /^(Conversion failed|Error closing file)/;
const LONGEST_REASON = 180;

export type Ending = {
  encoder: string;
  /** The last lines of FFmpeg's output. */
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

/**
 * FFmpeg could not open its input. "Input/output error" is not included, because a lost server causes the same message.
 */
const isCaptureStartupFailure = (text: string): boolean => CAPTURE_FAILURE.test(text);

/**
 * A hardware encoder fails before its first picture, or not at all. Later, its name is still in the log when the server
 * ends the stream. Such a stream must not restart by itself.
 */
export const classifyEnding = (ending: Ending): EndingKind => {
  const { encoder, hasSentPicture, isWanted, code, signal } = ending;
  const text = ending.lastLines.join('\n');
  if (isWanted) return 'user-stop';
  if (hasSentPicture) return code === 0 || signal === 'SIGTERM' ? 'clean-stop' : 'exit-after-live';
  if (isHardwareEncoder(encoder) && ENCODER_FAILURE.test(text)) return 'encoder-init-failure';
  return isCaptureStartupFailure(text) ? 'capture-startup-failure' : 'exit-during-startup';
};

/** FFmpeg's own explanation, in one line. */
const detailOf = ({ lastLines, code, signal }: Ending): string =>
  lastLines.findLast((line) => TELLING.test(line) && !NOT_TELLING.test(line)) ??
  `FFmpeg exited unexpectedly. code=${code} signal=${signal ?? 'none'}`;

export const reasonFor = (ending: Ending): string =>
  `${classifyEnding(ending)}: ${detailOf(ending).slice(0, LONGEST_REASON)}`;

export const sentenceFor = (ending: Ending): string => {
  if (ending.isWanted) return 'The stream was stopped.';
  return `${ending.hasSentPicture ? 'The stream was lost.' : 'The stream could not start.'} ${detailOf(ending)}`;
};
