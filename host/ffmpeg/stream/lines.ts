/** No line of FFmpeg's is that long. */
const LONGEST_LINE = 16_384;

/**
 * Whole lines of a text that arrives in pieces. Half a line would be masked as something else, and half of a stream key
 * would stand in the log.
 */
export const createLineReader = (onLine: (line: string) => void) => {
  let rest = '';
  const tell = (lines: string[]) => {
    for (const line of lines) if (line.trim()) onLine(line.trim());
  };
  return {
    read: (text: string) => {
      const lines = (rest + text).split(/[\r\n]+/);
      rest = (lines.pop() ?? '').slice(-LONGEST_LINE);
      tell(lines);
    },
    end: () => {
      tell([rest]);
      rest = '';
    },
  };
};
