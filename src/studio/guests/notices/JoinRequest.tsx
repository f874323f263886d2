import { X } from 'lucide-react';
import { useEffect, useId, useState } from 'react';
import { useStore } from '../../../store';
import { Button, IconButton } from '../../../ui';
import { type StudioState, useStudio } from '../../runtime';
import { useGuests } from '../createGuests';
import type { WaitingGuest } from '../waitingGuests';

/** A press that was meant for something else must not let a stranger in. */
const ANSWERS_AFTER_MS = 1000;

/** There is no TAKE between the canvas and the audience. */
const isCanvasSeen = ({ isVero, studioScreenMode, veroSync }: StudioState): boolean =>
  isVero && (studioScreenMode === 'single' || veroSync);

const Face = ({ name, pictureUrl }: Pick<WaitingGuest, 'name' | 'pictureUrl'>) => {
  const [isBroken, setBroken] = useState(false);
  return (
    <span className="face guest-face" aria-hidden>
      {pictureUrl && !isBroken ? (
        <img src={pictureUrl} alt="" referrerPolicy="no-referrer" onError={() => setBroken(true)} />
      ) : (
        name.charAt(0).toUpperCase()
      )}
    </span>
  );
};

const Request = ({ guest }: { guest: WaitingGuest }) => {
  const { setGuestAdmission, keepGuestWaiting } = useGuests().actions;
  const [isNew, setNew] = useState(true);
  const isSeenAtOnce = useStudio(isCanvasSeen);
  const id = useId();
  const { name, asksAgain, isSaving, error } = guest;
  useEffect(() => {
    const timer = setTimeout(() => setNew(false), ANSWERS_AFTER_MS);
    return () => clearTimeout(timer);
  }, []);

  const answer = (status: 'approved' | 'declined') => () => {
    // What has failed stands in the request.
    setGuestAdmission(guest.id, status).catch(() => {});
  };

  return (
    // It neither dims the desk nor takes the focus: whoever has a link could keep the operator from the show.
    <div className="notice" role="dialog" aria-labelledby={id} data-escape-passive data-tally="next">
      <Face {...guest} />
      <div className="notice__text">
        <h2 className="notice__title guest-words" id={id}>
          <bdi>{name}</bdi> {asksAgain ? 'asked again to join' : 'wants to join'}
        </h2>
        <p className="note">
          They are waiting for you.{' '}
          {isSeenAtOnce ? 'The audience sees them at once.' : 'Approving puts their camera on your canvas.'}
        </p>
        {error && (
          <p className="guest-error" role="alert">
            {error}
          </p>
        )}
        <div className="notice__keys">
          <Button disabled={isNew || isSaving} onClick={answer('declined')}>
            Decline
          </Button>
          <Button kind="main" disabled={isNew || isSaving} onClick={answer('approved')}>
            Approve
          </Button>
        </div>
      </div>
      <IconButton
        icon={X}
        label="Keep waiting"
        data-tip="Keep them waiting"
        onClick={() => keepGuestWaiting(guest.id)}
      />
    </div>
  );
};

/** Asks about whoever stands at the door, one after the other. */
export const JoinRequest = () => {
  const guest = useStore(useGuests().waitingRoom, (room) => room.guest);
  // A request of its own for each: the second press of a double click was not meant for the next guest.
  return guest && <Request key={guest.id} guest={guest} />;
};
