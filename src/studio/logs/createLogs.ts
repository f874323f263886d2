import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { maskSensitiveLogLine } from '../../../bridge/masking';
import { createStore } from '../../store';
import type { LogLine } from '../../ui';
import { createArea } from '../runtime';
import { createEventLog } from './createEventLog';
import { createLogCopies } from './logCopies';

const MOST_LINES = 5000;

type Given = {
  host: VarNeloBridge['logs'];
  isLive: () => boolean;
  /** The stream keys of all destinations, which the log must not show. */
  streamKeys: () => readonly string[];
};

/** The event log, for the operator and for those who help them. */
export const createLogs = ({ host, isLive, streamKeys }: Given) => {
  const lines = createStore<readonly LogLine[]>([]);
  const eventLog = createEventLog({
    appendToSession: host?.append,
    show: (newest) => lines.update((known) => [...known, ...newest].slice(-MOST_LINES)),
    isLive,
  });
  return {
    lines,
    streamKeys,
    addLog: (line: string) => eventLog.addLog(maskSensitiveLogLine(line, streamKeys())),
    actions: {
      ...createLogCopies({ logLines: lines, eventLog, host }),
      prepareToClose: eventLog.prepareToClose,
    },
    dispose: eventLog.flush,
  };
};
export const useEventLog = createArea<ReturnType<typeof createLogs>>('logs');
