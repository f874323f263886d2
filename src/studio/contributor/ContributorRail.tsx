/*
 * Shows a guest's connection to another show as the store describes it, and offers two ways to act
 * on it: a retry after an error, and leaving after a question. Session and metrics are read
 * separately, and the helpers from figures turn them into the title, host, status and figures. The
 * component keeps no state of its own, so the store alone decides what appears.
 */
import { Button, Chip, Facts, Lamp } from '../../ui';
import { useStudio } from '../runtime';
import { useContributor } from './createContributor';
import { hostDecisionOf, hostOf, outputFigures, statusOf, titleOf } from './figures';
import { LeaveButton } from './Leaving';

const LEAVE = {
  title: 'Leave this production?',
  text: 'Studio will stop sending this output. The host’s production will continue.',
  acceptText: 'Leave Production',
  declineText: 'Keep Sending',
};
const RECONNECTING = 'Connection interrupted. Studio is reconnecting to the production.';

/** Beside the canvas while Studio is a guest in another show: the connection and its figures. */
export const ContributorRail = () => {
  const session = useStudio((state) => state.contributorSession);
  const { retryProductionContribution } = useContributor().actions;
  const metrics = useStudio((state) => state.contributorMetrics);
  const { phase } = session;
  // Besides bringing the retry button, this turns the note from a polite status into an alert,
  // which screen readers announce at once.
  const isWrong = phase === 'error';
  // The `||` binds before the question mark, so an error and a leave in progress show the
  // session's own message, while a recovery shows the fixed text in place of that message. In
  // other phases, or when the message is empty, the result is falsy and the next line falls back
  // to what the host has decided.
  const connection = isWrong || phase === 'disconnecting' ? session.message : phase === 'recovering' && RECONNECTING;
  const words = connection || hostDecisionOf(session);
  return (
    <section className="rail" aria-label="Contributor output" data-phase={phase}>
      <header>
        <p className="legend">Contributor output</p>
        <h3 className="cut">
          <bdi>{titleOf(session)}</bdi>
        </h3>
        <p className="note cut">
          Hosted by <bdi>{hostOf(session)}</bdi>
        </p>
      </header>
      <p className="rail__status" data-tally={phase === 'vero' ? undefined : 'alert'}>
        <Chip isBare tally={phase === 'vero' ? undefined : 'alert'}>
          <Lamp isOn={phase === 'vero'} tally={phase === 'vero' ? undefined : 'alert'} />
          {statusOf(session)}
        </Chip>
        <span className="note">Secure contribution</span>
      </p>
      <Facts facts={outputFigures(session, metrics)} />
      {words && (
        <p className="note" role={isWrong ? 'alert' : 'status'}>
          {words}
        </p>
      )}
      <p className="note">
        The host controls destinations, audience chat, reactions, stream health and participant management.
      </p>
      <p className="note">You do not hear the show here. Call the host by phone.</p>
      {isWrong && (
        <Button kind="main" isWide onClick={retryProductionContribution}>
          Retry connection
        </Button>
      )}
      <LeaveButton question={LEAVE} isWide>
        Leave production
      </LeaveButton>
    </section>
  );
};
