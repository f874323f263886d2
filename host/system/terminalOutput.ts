type TerminalOutput = NodeJS.WriteStream & { _handle?: { setBlocking?: (isBlocking: boolean) => void } };

/** Ctrl+S pauses a terminal's output. Without this, Node.js would wait for it, and the show would stop. */
export const neverWaitForTerminal = (): void => {
  for (const output of [process.stdout, process.stderr] as TerminalOutput[]) {
    if (output.isTTY) output._handle?.setBlocking?.(false);
    // The terminal may have been closed.
    output.on('error', () => {});
  }
};
