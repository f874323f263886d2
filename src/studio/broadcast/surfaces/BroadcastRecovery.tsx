/*
 * Shows how the recovery of a broken broadcast is going and offers the operator two ways out.
 * `recoveryView` derives the wording and the progress from the state, and the buttons call the
 * broadcast's actions, so the component keeps no state of its own.
 */
import { Button, Facts, PageSection, Progress, SurfacePage } from '../../../ui';
import { useStudio } from '../../runtime';
import { useBroadcast } from '../createBroadcast';
import { recoveryView } from './recoveryView';

export const BroadcastRecovery = () => {
  const state = useStudio((whole) => whole);
  const { dismissVeroFailure, restartBroadcast } = useBroadcast().actions;
  const { title, text, status, percent, facts, isRecovering } = recoveryView(state);
  // The operator can decide while there is a failure and no automatic recovery at work. Both
  // buttons are locked during a recovery, so a manual restart cannot cross an automatic one.
  const canDecide = state.veroFailure !== null && !isRecovering;
  return (
    <>
      <SurfacePage>
        <PageSection title={title}>
          <p className="note">{text}</p>
          <Progress label="Recovery attempts" percent={percent} tally={isRecovering ? 'alert' : undefined} />
          <p role="status">{status}</p>
        </PageSection>
        <Facts facts={facts} />
      </SurfacePage>
      <footer className="dialog__foot">
        <Button disabled={!canDecide} onClick={dismissVeroFailure}>
          {isRecovering ? 'Automatic recovery active' : 'Dismiss'}
        </Button>
        <Button kind="main" disabled={!canDecide} onClick={restartBroadcast}>
          {isRecovering ? 'Restarting broadcast' : 'Restart broadcast'}
        </Button>
      </footer>
    </>
  );
};
