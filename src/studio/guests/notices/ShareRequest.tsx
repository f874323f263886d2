/*
 * Puts the current request to share a screen before the operator, with a countdown. Both the
 * decline button and the aside send the same refusal.
 */
import { useStore } from '../../../store';
import { RequestNotice, TickingText } from '../../../ui';
import { useGuests } from '../createGuests';
import { GuestFace } from './GuestFace';

/** Asks whether somebody in a webinar may show their screen. */
export const ShareRequest = () => {
  const { shareRequests, actions } = useGuests();
  const request = useStore(shareRequests, (now) => now.request);
  if (!request) return null;
  const { key, relayId, name, expiresAtMs } = request;
  // Rounded up and held at zero: 400 ms left reads 1s, and a request past its time reads 0s. The
  // expiry must be on the clock of performance.now(), not of Date.now().
  const readRest = () => `${Math.max(0, Math.ceil((expiresAtMs - performance.now()) / 1000))}s`;
  const answer = (isAllowed: boolean) => () => actions.answerShareRequest(relayId, isAllowed);
  return (
    <RequestNotice
      key={key}
      mark={<GuestFace {...request} />}
      title={
        <>
          <bdi>{name}</bdi> wants to share their screen
        </>
      }
      text={
        <>
          Allowing puts their screen on the stage. Closes by itself in <TickingText read={readRest} />.
        </>
      }
      declineText="Decline"
      approveText="Allow"
      onDecline={answer(false)}
      onApprove={answer(true)}
      aside={{ label: 'Decline', tip: 'Decline', onPress: answer(false) }}
    />
  );
};
