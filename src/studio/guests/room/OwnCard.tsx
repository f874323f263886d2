/*
 * Shows the operator as a guest of another show, read entirely from the contributor session in the
 * Studio state. The status text and the tally are worked out separately from the same phase and
 * tallyState, and the card has no controls.
 */
import { User } from 'lucide-react';
import { trimmedText } from '../../../../bridge/reading';
import { Icon } from '../../../ui';
import { type ContributorSession, type StudioState, useStudio } from '../../runtime';

const statusOf = ({ phase, tallyState, isWaitingAtDoor, isMutedByHost }: ContributorSession): string => {
  // The first match wins, so trouble with the connection hides everything below it.
  if (phase === 'recovering') return 'Recovering';
  if (phase === 'disconnecting') return 'Leaving';
  if (phase === 'error') return 'Attention';
  if (phase === 'vero' && isWaitingAtDoor) return 'Waiting for host';
  // Comes before the tally: a guest muted by the host while in the program reads 'Muted by the
  // host', though the card still has the tally 'air'.
  if (phase === 'vero' && isMutedByHost) return 'Muted by the host';
  if (tallyState === 'program') return 'On Vero';
  // Whether a guest is heard depends on the host's mixer, which cannot be seen here.
  return phase === 'vero' ? 'Not in the picture · may be heard' : 'Connecting';
};
const tallyOf = ({ phase, tallyState }: ContributorSession) => {
  if (phase === 'error') return 'alert';
  // Outside the phase 'vero' the tallyState is ignored: 'recovering' with 'program' gets no tally.
  if (phase !== 'vero') return undefined;
  if (tallyState === 'program') return 'air';
  return tallyState === 'preview' ? 'next' : undefined;
};
/**
 * The session's label wins over the nickname, and 'You' is used when both are empty.
 */
const nameOf = ({ contributorSession, user }: StudioState): string =>
  contributorSession.label || trimmedText(user?.nickname) || 'You';

/** The operator's own card, while Studio is a guest in another show. */
export const OwnCard = () => {
  const session = useStudio((state) => state.contributorSession);
  const name = useStudio(nameOf);
  return (
    <div className="guest-room__main scroll">
      <section className="guest-cards" aria-label="Backstage">
        <article className="guest-card" aria-label={name} data-tally={tallyOf(session)}>
          <div className="guest-card__picture">
            <Icon of={User} size="l" />
          </div>
          <div className="guest-card__text">
            <h4 className="cut" dir="auto">
              {name}
            </h4>
            <p className="legend">{statusOf(session)}</p>
          </div>
          <p className="note">
            Managed by <bdi>{session.owner?.name?.trim() || 'host'}</bdi>
          </p>
        </article>
      </section>
    </div>
  );
};
