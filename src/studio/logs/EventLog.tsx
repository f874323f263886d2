/*
 * Connects the event log page to the running log, the saved logs of earlier launches and the
 * host's log folder. The lines come from stores, while the folder and the state of the buttons are
 * kept here.
 */
import './logs.css';
import { useEffect, useState } from 'react';
import { readStudioCapabilities } from '../../config/studioCapabilities';
import { useStore } from '../../store';
import { useEventLog } from './createLogs';
import { EventLogPage } from './EventLogPage';
import { createSavedLogs } from './savedLogs';

export const EventLog = () => {
  const host = window.varnelo?.logs;
  const { lines: logLines, streamKeys } = useEventLog();
  const { clearLogs, copyLogs, exportLogs } = useEventLog().actions;
  // Created once per mounting, so the selected session and its lines survive each new render.
  const [savedLogs] = useState(() => createSavedLogs(host, streamKeys));
  const [folder, setFolder] = useState('');
  const [isFolderClosed, setFolderClosed] = useState(false);
  const [isHandingOn, setHandingOn] = useState(false);

  useEffect(() => {
    // A host that cannot list logs is not asked. If the folder is not known, its name stays empty
    // and the page shows a general tip.
    if (host?.list) void savedLogs.refresh();
    host?.folder?.().then(
      ({ directory }) => setFolder(directory),
      () => {},
    );
  }, [savedLogs, host]);

  const openFolder = async () => {
    // A missing method and a rejected call both end as undefined, which marks the folder as not
    // opened. A later success removes that mark.
    const answer = await host?.revealFolder?.().catch(() => undefined);
    if (answer?.directory) setFolder(answer.directory);
    setFolderClosed(!answer?.ok);
  };
  /** Disables the buttons meanwhile, so that only one dialog asks where to save. */
  const handOn = (way: () => Promise<unknown>) => async () => {
    setHandingOn(true);
    await way();
    setHandingOn(false);
  };

  return (
    <EventLogPage
      lines={useStore(logLines, (lines) => lines)}
      saved={useStore(savedLogs.store, (state) => state)}
      folder={folder}
      isFolderClosed={isFolderClosed}
      hasHistory={readStudioCapabilities().sessionLogHistory}
      isHandingOn={isHandingOn}
      onSelectSession={savedLogs.select}
      onClear={clearLogs}
      onCopy={copyLogs}
      onExport={handOn(exportLogs)}
      onSaveForSupport={handOn(savedLogs.saveForSupport)}
      onOpenFolder={openFolder}
    />
  );
};
