/** FFmpeg never writes such a long line. */
const LONGEST_LINE = 16_384;

/**
 * Collects whole lines from text that arrives in pieces. In half a line, a stream key could be cut in two, and would
 * not be masked.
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
