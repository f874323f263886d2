/*
 * Holds what a view of earlier session logs shows: the list, the chosen session with its lines,
 * and a message. The methods ask the host and patch the store with its answer, so the view only
 * has to follow the store. A missing host, a rejected call and a refusal all end as a status text.
 */
import type { SessionLogEntry } from '../../../bridge/app/logs';
import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { messageOf } from '../../../bridge/reading';
import { createStore, patch } from '../../store';
import type { LogLine } from '../../ui';

export type SavedLogsState = {
  sessions: readonly SessionLogEntry[];
  /** The session that is shown; empty for the current log. */
  selected: string;
  lines: readonly LogLine[];
  /** The session is long, and only its end was read. */
  truncated: boolean;
  loading: boolean;
  /** A message for the operator. */
  status: string;
};

/**
 * `select` starts from these values, so nothing of the session before stays while the next one
 * loads. The list of sessions is not among them and remains.
 */
const NOW: Pick<SavedLogsState, 'selected' | 'lines' | 'truncated' | 'loading' | 'status'> = {
  selected: '',
  lines: [],
  truncated: false,
  loading: false,
  status: '',
};
const NO_FOLDER = 'The log folder could not be read.';
const NOT_READ = 'That log could not be read.';
/** Reads the logs of earlier launches for one view. */
export const createSavedLogs = (host: VarNeloBridge['logs'], streamKeys: () => readonly string[]) => {
  const store = createStore<SavedLogsState>({ sessions: [], ...NOW });

  return {
    store,
    refresh: async () => {
      const answer = await host?.list?.().catch((error) => ({ ok: false as const, message: messageOf(error, '') }));
      if (answer?.ok) patch(store, { sessions: answer.sessions });
      else patch(store, { sessions: [], status: answer?.message || NO_FOLDER });
    },
    /** If two are chosen quickly, only the answer for the second one counts. */
    select: async (name: string) => {
      // An empty name needs no reading: this patch alone leads back to the current log.
      patch(store, { ...NOW, selected: name, loading: name !== '' });
      if (!name) return;
      const answer = await host?.read?.(name).catch((error) => ({ ok: false as const, message: messageOf(error, '') }));
      // If A and then B are chosen, a late answer for A finds B selected and is dropped, even if
      // it is an error.
      if (store.getState().selected !== name) return;
      if (!answer?.ok) return patch(store, { loading: false, status: answer?.message || NOT_READ });
      // Counts from 0 within the lines that were read. For a truncated session that is not the
      // place in the whole file.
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
