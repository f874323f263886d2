type TerminalOutput = NodeJS.WriteStream & { _handle?: { setBlocking?: (isBlocking: boolean) => void } };

/** Ctrl+S in a terminal holds back what is printed. Node.js would wait for it, and the show with it. */
export const neverWaitForTerminal = (): void => {
  for (const output of [process.stdout, process.stderr] as TerminalOutput[]) {
    if (output.isTTY) output._handle?.setBlocking?.(false);
    // The terminal has been closed.
    output.on('error', () => {});
  }
};
