/*
 * Shows one log at a time, either the running one or that of an earlier session, with a search, a
 * category filter and buttons for handing logs on. An empty session name stands for the running
 * log throughout, and it decides which lines are read and which buttons work. The chosen lines are
 * filtered, capped and then passed to the console. Only the search and the category are kept here;
 * the rest comes in through the props.
 */
import { useMemo, useState } from 'react';
import { Button, capLogLines, EventLogConsole, type LogLine, PickList, Segments, TextField } from '../../ui';
import { filterLines, LOG_CATEGORIES, type LogCategory } from './filterLines';
import type { SavedLogsState } from './savedLogs';
import { logSessionTitle } from './sessionTitle';

/**
 * The limit applies to the lines left after filtering, not to the whole log.
 */
const MOST_SHOWN = 2000;
const CATEGORIES = LOG_CATEGORIES.map((value) => ({ value, label: value }));

type EventLogPageProps = {
  /** The events since the log was cleared, oldest first. */
  lines: readonly LogLine[];
  /**
   * Its own lines are used only while a session is selected.
   */
  saved: SavedLogsState;
  /**
   * Empty until the host has named it; the button then shows a general tip.
   */
  folder: string;
  /** Opening the folder has failed. */
  isFolderClosed: boolean;
  /** The logs of earlier launches can be read. */
  hasHistory: boolean;
  /**
   * Marks both export and saving for support as busy, since either may ask where to save.
   */
  isHandingOn: boolean;
  /**
   * Gets an empty name when "Now" is picked, which leads back to the running log.
   */
  onSelectSession: (name: string) => void;
  onClear: () => void;
  onCopy: () => void;
  onExport: () => void;
  onSaveForSupport: () => void;
  onOpenFolder: () => void;
};

/**
 * The order matters: while an earlier log is loading, that is said even if there is a status.
 * After loading, a status, such as a failure, goes before the plain "No lines match."
 */
const emptyText = ({ selected, loading, status }: SavedLogsState): string => {
  if (!selected) return 'No Studio events have been logged yet.';
  return loading ? 'Reading the log…' : status || 'No lines match.';
};

/** The event log of this launch, and those of earlier ones. */
export const EventLogPage = ({ lines, saved, folder, isFolderClosed, hasHistory, ...props }: EventLogPageProps) => {
  // The search and category stay as they are when another session is picked, whereas the console
  // is mounted anew for each session.
  const [search, setSearch] = useState('');
  const [category, setCategory] = useState<LogCategory>('All');
  const { sessions, selected, truncated, status } = saved;
  const all = selected ? saved.lines : lines;
  // Filtering comes first, so a rare match in a very long log is not cut off before the search
  // reaches it. With 10,000 lines and 300 matches, the cap of 2000 is applied to the 300.
  const shown = useMemo(() => capLogLines(filterLines(all, search, category), MOST_SHOWN), [all, search, category]);
  // The buttons copy and export the current log, which is not shown while an earlier one is open.
  const isNothingToHandOn = selected !== '' || lines.length === 0;
  // The session's name serves as the id, because it is what comes back on picking and what is
  // compared with the selected one.
  const picks = sessions.map((session) => {
    const { title, subtitle } = logSessionTitle(session);
    return { id: session.name, name: title, more: subtitle };
  });

  return (
    <>
      <div className="event-log">
        {hasHistory && (
          <PickList
            label="Sessions"
            className="event-log__sessions scroll"
            picks={[{ id: '', name: 'Now', more: 'As it happens' }, ...picks]}
            picked={selected}
            onPick={props.onSelectSession}
          />
        )}
        <div className="event-log__main">
          <div className="event-log__filter">
            <TextField
              label="Search events"
              hideLabel
              type="search"
              placeholder="Search events"
              className="grow"
              value={search}
              onChange={setSearch}
            />
            <Segments label="Category" options={CATEGORIES} value={category} onChange={setCategory} />
          </div>
          <EventLogConsole key={selected} lines={shown} emptyText={emptyText(saved)} />
        </div>
      </div>
      <footer className="dialog__foot event-log__foot">
        <p className="note grow" role="status">
          {status || (truncated && 'This log is long, so only its end is shown.')}
        </p>
        <Button kind="quiet" disabled={isNothingToHandOn} onClick={props.onClear}>
          Clear log
        </Button>
        {hasHistory && (
          <Button
            kind="quiet"
            data-tip={folder || 'Open the folder holding this and earlier session logs'}
            onClick={props.onOpenFolder}
          >
            {isFolderClosed ? 'Open folder - retry' : 'Open folder'}
          </Button>
        )}
        <Button disabled={isNothingToHandOn} isBusy={props.isHandingOn} onClick={props.onExport}>
          Export log
        </Button>
        <Button disabled={isNothingToHandOn} onClick={props.onCopy}>
          Copy secure log
        </Button>
        {hasHistory && (
          <Button isBusy={props.isHandingOn} onClick={props.onSaveForSupport}>
            Save logs for support
          </Button>
        )}
      </footer>
    </>
  );
};
