/*
 * Shows a failed broadcast in one of two places: in the corner while other work goes on or the
 * window has no dialogs, otherwise as a dialog. Both read the same `veroFailure`, take their words
 * from `useWords` and offer the same actions. A failure that is over can only be dismissed or
 * acknowledged, unless it has a terminal reason.
 */
import './alerts.css';
import { TriangleAlert } from 'lucide-react';
import { useState } from 'react';
import {
  AppModal,
  AskDialog,
  BrandLogoMark,
  Button,
  copyTextToClipboard,
  friendlyConnectionError,
  Notice,
} from '../../../ui';
import { isAtWork, type StudioState, useStudio, type VeroFailure } from '../../runtime';
import { useBroadcast } from '../createBroadcast';

const RESTART_MEANS =
  'Restart Broadcast starts a new stream to the same destinations. The previous broadcast has ended and cannot be resumed.';

/** Shown after the browser's tab was closed on air. */
const WITHOUT_KEYS =
  'The previous broadcast has ended and cannot be resumed. Your browser does not keep stream keys: enter yours under Destinations, then go live again.';

/**
 * The full report comes first, then the technical reason. Only null or undefined falls through, so
 * an empty report is kept.
 */
const reportOf = ({ report, terminal }: VeroFailure): string => report ?? terminal?.technicalReason ?? '';

const CopyReport = ({ report }: { report: string }) => {
  const [isCopied, setCopied] = useState(false);
  // If copying fails, the label simply stays as it was. After a success it stays changed until the
  // button is unmounted.
  const copy = () =>
    copyTextToClipboard(report).then(
      () => setCopied(true),
      () => {},
    );
  return (
    <Button className="vero-failure__copy" onClick={copy}>
      {isCopied ? 'Report Copied ✓' : 'Copy Diagnostic Report'}
    </Button>
  );
};

/** A recording, a webinar or somebody else's show goes on without the broadcast. */
const isBesideShow = (state: StudioState): boolean => isAtWork({ ...state, veroFailure: null });

/**
 * The first match wins: over, then terminal, then the ordinary failure. The default title stands
 * in only where `title` is undefined.
 */
const useWords = ({ title = 'Vero Stream Failed', message, isOver, terminal }: VeroFailure) => {
  const hasDestination = useStudio((state) => state.destinations.some(({ enabled }) => enabled));
  if (isOver) return { title, text: message };
  if (terminal) return { title: terminal.title, text: friendlyConnectionError(terminal.userReason) };
  // Destinations that are all disabled count as none, and the operator is sent to enter the keys
  // again.
  const means = hasDestination ? RESTART_MEANS : WITHOUT_KEYS;
  return { title, text: `${friendlyConnectionError(message)}\n\n${means}` };
};

const FailureNotice = ({ failure }: { failure: VeroFailure }) => {
  const { restartBroadcast, dismissVeroFailure } = useBroadcast().actions;
  return (
    <Notice icon={TriangleAlert} tally="alert" {...useWords(failure)} onDismiss={dismissVeroFailure}>
      {!failure.isOver && <Button onClick={restartBroadcast}>Restart Broadcast</Button>}
      {failure.terminal && <CopyReport report={reportOf(failure)} />}
    </Notice>
  );
};

/** The same failure in the corner. `isAlone`: this window has no dialogs. */
export const VeroFailureNotice = ({ isAlone }: { isAlone: boolean }) => {
  const failure = useStudio((state) => state.veroFailure);
  // The hook stands before `||` so that it runs at each render; behind `isAlone` it could be
  // skipped, and React needs the same hooks each time. `isBesideShow` clears the failure from a
  // copy of the state, so the failure itself has no say in the answer.
  const isInCorner = useStudio(isBesideShow) || isAlone;
  return failure && isInCorner && <FailureNotice failure={failure} />;
};

const FailureDialog = ({ failure }: { failure: VeroFailure }) => {
  const { restartBroadcast, dismissVeroFailure } = useBroadcast().actions;
  const words = useWords(failure);
  // A missing `isOver` becomes false, so `singleAction` gets a plain boolean.
  const { isOver = false, terminal } = failure;
  // Without a terminal reason there is no report to copy, and a dialog with at most two buttons
  // will do.
  if (!terminal)
    return (
      <AppModal
        open
        comesByItself
        singleAction={isOver}
        {...words}
        acceptText={isOver ? 'Got it' : 'Restart Broadcast'}
        declineText="Dismiss"
        onConfirm={isOver ? dismissVeroFailure : restartBroadcast}
        onCancel={dismissVeroFailure}
      />
    );
  return (
    <AskDialog
      isTopmost
      staysOnOutsidePress
      mark={<BrandLogoMark />}
      {...words}
      onClose={dismissVeroFailure}
      foot={
        <>
          <CopyReport report={reportOf(failure)} />
          <Button onClick={dismissVeroFailure}>Close</Button>
          <Button kind="main" onClick={restartBroadcast}>
            Restart Broadcast
          </Button>
        </>
      }
    />
  );
};

/** The broadcast has failed, and Studio will not restart it by itself. */
export const VeroFailureModal = () => {
  const failure = useStudio((state) => state.veroFailure);
  const isInCorner = useStudio(isBesideShow);
  // The opposite of the corner's test, so with `isAlone` false exactly one of the two shows a
  // failure. This one does not know `isAlone`: a window that sets it must not mount the dialog
  // too.
  return failure && !isInCorner && <FailureDialog failure={failure} />;
};
