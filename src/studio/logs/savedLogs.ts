import type { SessionLogEntry } from '../../../bridge/app/logs';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { messageOf } from '../../../bridge/reading';
import { createStore, patch } from '../../store';
import type { LogLine } from '../../ui';

export type SavedLogsState = {
  sessions: readonly SessionLogEntry[];
  /** The name of the session being read; empty for the log of this moment. */
  selected: string;
  lines: readonly LogLine[];
  /** Only the end of a long session was read. */
  truncated: boolean;
  loading: boolean;
  /** What the operator must know. */
  status: string;
};

const NOW: Pick<SavedLogsState, 'selected' | 'lines' | 'truncated' | 'loading' | 'status'> = {
  selected: '',
  lines: [],
  truncated: false,
  loading: false,
  status: '',
};
const NO_FOLDER = 'The log folder could not be read.';
const NOT_READ = 'That log could not be read.';
/** The logs of earlier launches, as one view of them reads them. */
export const createSavedLogs = (host: VarNeloBridge['logs'], streamKeys: () => readonly string[]) => {
  const store = createStore<SavedLogsState>({ sessions: [], ...NOW });

  return {
    store,
    refresh: async () => {
      const answer = await host?.list?.().catch((error) => ({ ok: false as const, message: messageOf(error, '') }));
      if (answer?.ok) patch(store, { sessions: answer.sessions });
      else patch(store, { sessions: [], status: answer?.message || NO_FOLDER });
    },
    /** Of two that are chosen quickly, only the second one's answer counts. */
    select: async (name: string) => {
      patch(store, { ...NOW, selected: name, loading: name !== '' });
      if (!name) return;
      const answer = await host?.read?.(name).catch((error) => ({ ok: false as const, message: messageOf(error, '') }));
      if (store.getState().selected !== name) return;
      if (!answer?.ok) return patch(store, { loading: false, status: answer?.message || NOT_READ });
      const lines = answer.lines.map((text, number) => ({ number, text }));
      patch(store, { loading: false, lines, truncated: answer.truncated });
    },
    saveForSupport: async () => {
      const answer = await host
        ?.exportBundle?.([], streamKeys())
        .catch((error) => ({ ok: false as const, canceled: undefined, message: messageOf(error, '') }));
      if (answer?.ok) {
        const count = `${answer.sessions} session${answer.sessions === 1 ? '' : 's'}`;
        patch(store, { status: `Saved ${count} to ${answer.filePath}. Attach that file to your message.` });
      } else if (!answer?.canceled) patch(store, { status: answer?.message || 'The log bundle could not be saved.' });
    },
  };
};
