import type { CaptureJournal } from './captureJournal';

/** Counts everything that screen shares hold. After the last one has ended, all counts must be 0. */
type ScreenCensus = Record<
  | 'screenShareStreams'
  | 'pendingRemovals'
  | 'stateScreenShares'
  | 'programSnapshotShares'
  | 'unresolvedCapturePromises'
  | 'openCaptureRequests',
  number
> & { captureLockBusy: boolean };

const checkScreenZeroState = ({ captureLockBusy, ...counts }: ScreenCensus) => {
  const pairs = Object.entries(counts);
  return {
    clean: !captureLockBusy && pairs.every(([, count]) => count === 0),
    summary: `${pairs.map((pair) => pair.join('=')).join(' ')} captureLock=${captureLockBusy ? 'busy' : 'idle'}`,
  };
};

/** The log lines after a share was deleted. They show whether anything is left that could block the next one. */
export const zeroStateLines = (reason: string, census: ScreenCensus, journal: CaptureJournal): string[] => {
  const head = `[screen-zero-state] reason=${reason}`;
  const { screenShareStreams, pendingRemovals, unresolvedCapturePromises, openCaptureRequests } = census;
  if (screenShareStreams > 0)
    return [`${head} deferred capturesRemaining=${screenShareStreams} pendingRemovals=${pendingRemovals} clean=false`];
  const { clean, summary } = checkScreenZeroState(census);
  const retained =
    `[screen-zero-state] retained capture requests: open=[${journal.openRequestIds()}] ` +
    `unresolvedPromises=${unresolvedCapturePromises} - stage detail above names the awaited call; ` +
    'the main-process context has been reset so these cannot block the next request.';
  return [
    `${head} ${summary} clean=${clean}`,
    ...(unresolvedCapturePromises + openCaptureRequests > 0 ? [retained] : []),
  ];
};
