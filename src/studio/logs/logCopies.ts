/*
 * Sends the lines of the panel to the host, as a copy or as a file, and empties the panel. Both
 * ways share one function, which turns each outcome into a new log line.
 */
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import type { Store } from '../../store';
import type { LogLine } from '../../ui';
import type { EventLog } from './createEventLog';

type Given = {
  logLines: Store<readonly LogLine[]>;
  eventLog: EventLog;
  host: VarNeloBridge['logs'];
};

/**
 * Each key is also the name of the host's method that `send` calls.
 */
const WAYS = {
  copy: { done: 'copied', noHost: 'clipboard unavailable', failed: 'clipboard error' },
  export: { done: 'exported', noHost: 'file unavailable', failed: 'file error' },
} as const;

/** Copies, exports and clears the event log, and reports the result in the log itself. */
export const createLogCopies = ({ logLines, eventLog, host }: Given) => {
  const { addLog } = eventLog;

  const send = (way: keyof typeof WAYS) => async () => {
    const { done, noHost, failed } = WAYS[way];
    // Lines of an unfinished batch are not in the store yet. Without this, the newest ones would
    // be missing.
    eventLog.flush();
    const lines = logLines.getState().map(({ text }) => text);
    const tellEmpty = () => addLog(`[logs] there are no logs to ${way} yet.`);
    if (lines.length === 0) return tellEmpty();
    try {
      // Without a host or its method the answer is undefined, which ends at `noHost` below.
      const answer = await host?.[way]?.(lines);
      if (answer?.ok) {
        return addLog(`[logs] ${done} ${answer.lineCount} line(s) to ${answer.filePath ?? 'the clipboard'}.`);
      }
      if (answer?.empty) return tellEmpty();
      if (answer?.canceled) return addLog(`[logs] ${way} canceled.`);
      addLog(`[logs] ${way} failed: ${answer?.message || noHost}`);
    } catch (error) {
      addLog(`[logs] ${way} failed: ${(error as Error)?.message || failed}`);
    }
  };

  return {
    /** Clears only the panel: the log file keeps all lines. */
    clearLogs: () => {
      // Otherwise waiting lines would appear in the panel after it was cleared.
      eventLog.flush();
      logLines.update(() => []);
    },
    copyLogs: send('copy'),
    exportLogs: send('export'),
  };
};
