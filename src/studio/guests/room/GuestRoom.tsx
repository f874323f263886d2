/*
 * Lays out the guest page and chooses between two versions of it: the host's room with cards,
 * links and the button that ends the production, or the operator's own card in another's show. The
 * backstage chat is below both. HostedRoom asks for a refresh when it mounts but draws its cards
 * from state.relays, so the result of the request decides only what an empty list says. A single
 * useAction serves the cards, the links and the ending of the production.
 */
import './room.css';
import { useEffect, useEffectEvent, useState } from 'react';
import { AppModal, Button, SurfaceControls } from '../../../ui';
import { ChatView } from '../../chat';
import { isAttendee, isContributor, isGuestGone, isOpenLink, isWebinarOpen, type RelayRecord } from '../../remote';
import { isBroadcasting, isInAnothersShow, useStudio } from '../../runtime';
import { useGuests } from '../createGuests';
import { doGuestsSeePreview } from '../onAir/receivers';
import { wordsOf } from '../productionCalls';
import { isProductionOpen, leadsProduction } from '../state';
import { GuestCard } from './GuestCard';
import { InviteLinks } from './InviteLinks';
import { OwnCard } from './OwnCard';
import { useAction } from './useAction';

/** The audience of a webinar reads nothing of this room, and has its own list there. */
const isOnList = (relay: RelayRecord): boolean =>
  isContributor(relay) &&
  !isAttendee(relay) &&
  relay.contributionSourceType !== 'obs' &&
  Boolean(relay.contributionId) &&
  !isGuestGone(relay);

/**
 * Matters only while no guest is listed: known guests stay on screen during loading and after a
 * failed refresh.
 */
type ListState = { state: 'loading' | 'ready' | 'error'; error?: string };

const HostedRoom = () => {
  const { refreshMediaRelays, endRemoteProduction } = useGuests().actions;
  const relays = useStudio((state) => state.relays);
  // The end of the production would end a webinar for its whole audience.
  const canEnd = useStudio((state) => isProductionOpen(state) && !isWebinarOpen(state));
  const isLive = useStudio(isBroadcasting);
  const isLeading = useStudio(leadsProduction);
  const isPreviewSeen = useStudio(doGuestsSeePreview);
  // There is one key and one error for the whole room. A second action started before the first
  // has finished replaces its key, so the first button is enabled again, and whichever finishes
  // first clears the key.
  const { key, error, run } = useAction("The guest's settings could not be changed.");
  const [list, setList] = useState<ListState>({ state: 'loading' });
  const [isEnding, setEnding] = useState(false);
  // The end button also looks at the unfiltered relays, because an open link is reason enough to
  // end the production with no guest on the list.
  const guests = relays.filter(isOnList);

  // As an effect event, this need not be a dependency of the effect below, which can then run on
  // mount alone. The second callback handles the rejection, so none is left unhandled.
  const load = useEffectEvent(() =>
    refreshMediaRelays().then(
      () => setList({ state: 'ready' }),
      (failure) => setList({ state: 'error', error: wordsOf(failure, 'Unable to refresh the list of guests.') }),
    ),
  );
  // The `void` keeps the promise from being returned, as React expects an effect to return a
  // cleanup function or nothing.
  useEffect(() => void load(), []);

  const end = () => {
    // The dialog closes before the work starts. From then on the key 'end-production' disables the
    // button, and a failure shows as the room's error.
    setEnding(false);
    // `run` catches the failure itself, so its promise can be dropped.
    void run('end-production', endRemoteProduction);
  };

  return (
    <>
      <SurfaceControls>
        {canEnd && (guests.length > 0 || relays.some(isOpenLink)) && (
          <Button kind="danger" disabled={key === 'end-production'} onClick={() => setEnding(true)}>
            Send all guests home
          </Button>
        )}
      </SurfaceControls>
      <div className="guest-room__main scroll">
        <p className="note">Prepare remote guests backstage, then bring them live with confidence.</p>
        {!isLeading && <p className="note">Guests see and hear your other Studio.</p>}
        {isPreviewSeen && <p className="note">Guests see Preview until your first TAKE.</p>}
        {error && (
          <p className="guest-error" role="alert">
            {error}
          </p>
        )}
        <section className="guest-cards" aria-label="Backstage">
          {guests.map((relay) => (
            <GuestCard key={relay.id} relay={relay} pendingKey={key} run={run} />
          ))}
          {guests.length === 0 && list.state === 'loading' && <p className="note">Checking the production queue…</p>}
          {guests.length === 0 && list.state === 'error' && (
            <p className="guest-error" role="alert">
              {list.error || 'Guest list unavailable'}
            </p>
          )}
        </section>
        <InviteLinks pendingKey={key} run={run} />
      </div>
      {isEnding && (
        <AppModal
          open
          title="Send all guests home?"
          text={`Their links stop working.${isLive ? ' Your broadcast goes on.' : ''}`}
          acceptText="Send all guests home"
          declineText="Cancel"
          acceptKind="danger"
          onConfirm={end}
          onCancel={() => setEnding(false)}
        />
      )}
    </>
  );
};

/**
 * All guests, links and messages on one page. In somebody else's show, it has only the operator's own card and
 * messages.
 */
export const GuestRoom = () => (
  <div className="guest-room">
    {useStudio(isInAnothersShow) ? <OwnCard /> : <HostedRoom />}
    <section className="guest-room__chat" aria-label="Private backstage chat">
      <ChatView lockedRoom="backstage" />
    </section>
  </div>
);
