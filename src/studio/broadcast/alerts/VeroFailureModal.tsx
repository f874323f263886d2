/*
 * Shows a failed broadcast as one of three dialogs, chosen by the failure itself: a plain
 * acknowledgement if it is over, an offer to restart, or a fuller dialog with a report to copy.
 * Each way out calls an action of the broadcast, and the dialog is drawn for as long as
 * `veroFailure` is set.
 */
import './alerts.css';
import { useState } from 'react';
import { AppModal, AskDialog, BrandLogoMark, Button, copyTextToClipboard, friendlyConnectionError } from '../../../ui';
import { useStudio } from '../../runtime';
import { useBroadcast } from '../createBroadcast';

const RESTART_MEANS =
  'Restart Broadcast starts a new stream to the same destinations. The previous broadcast has ended and cannot be resumed.';

/** Shown after the browser's tab was closed on air. */
const WITHOUT_KEYS =
  'The previous broadcast has ended and cannot be resumed. Your browser does not keep stream keys: enter yours under Destinations, then go live again.';

const CopyReport = ({ report }: { report: string }) => {
  const [isCopied, setCopied] = useState(false);
  // The empty handler catches a failed copy: the label then stays unchanged, and no rejection is
  // left unhandled.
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

/** The broadcast has failed, and Studio will not restart it by itself. */
export const VeroFailureModal = () => {
  const failure = useStudio((state) => state.veroFailure);
  // One enabled destination is enough for the text about restarting. With none, or with all
  // disabled, the operator is told to enter the keys again.
  const hasDestination = useStudio((state) => state.destinations.some(({ enabled }) => enabled));
  const { restartBroadcast, dismissVeroFailure } = useBroadcast().actions;
  // Stands below the hooks, which React must meet in the same order at each render, with or
  // without a failure.
  if (!failure) return null;
  const { message, isOver, terminal, report } = failure;
  // Checked before `terminal`, so a failure that has both gets this short dialog, where confirming
  // and cancelling alike dismiss it.
  if (isOver)
    return (
      <AppModal
        open
        singleAction
        title="Vero Stream Failed"
        text={message}
        acceptText="Got it"
        onConfirm={dismissVeroFailure}
        onCancel={dismissVeroFailure}
      />
    );
  if (!terminal)
    return (
      <AppModal
        open
        title="Vero Stream Failed"
        text={`${friendlyConnectionError(message)}\n\n${hasDestination ? RESTART_MEANS : WITHOUT_KEYS}`}
        acceptText="Restart Broadcast"
        declineText="Dismiss"
        onConfirm={restartBroadcast}
        onCancel={dismissVeroFailure}
      />
    );
  // Only a terminal failure gets here. The report falls back to the technical reason if it is null
  // or undefined.
  return (
    <AskDialog
      isTopmost
      mark={<BrandLogoMark />}
      title={terminal.title}
      text={friendlyConnectionError(terminal.userReason)}
      onClose={dismissVeroFailure}
      foot={
        <>
          <CopyReport report={report ?? terminal.technicalReason} />
          <Button data-first-focus onClick={dismissVeroFailure}>
            Close
          </Button>
          <Button kind="main" onClick={restartBroadcast}>
            Restart Broadcast
          </Button>
        </>
      }
    />
  );
};
