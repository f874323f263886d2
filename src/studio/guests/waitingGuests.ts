import type { AdmissionNotice } from '../../../bridge/guests/admission';
import { guestNameOf, hasEnded, isContributor, isGuestGone, isSharedScreen, type RelayRecord } from '../remote';

const NAMED_AT_MOST = 3;

/** Somebody who waits to be admitted, as the operator sees them. */
export type WaitingGuest = {
  id: string;
  name: string;
  pictureUrl: string | null;
  /** They were declined and have asked again. */
  asksAgain: boolean;
  isSaving: boolean;
  /** Why the operator's last answer failed. */
  error: string;
};

/** Whether a guest is in the production or waits to be admitted. The operator's own phone does not count. */
export const isPresentGuest = (relay: RelayRecord): boolean =>
  isContributor(relay) &&
  Boolean(relay.contributionId) &&
  !relay.ownerDevice &&
  !isSharedScreen(relay) &&
  !isGuestGone(relay) &&
  !hasEnded(relay);

export const listWaitingGuests = (relays: readonly RelayRecord[]): WaitingGuest[] =>
  relays
    .filter((relay) => isPresentGuest(relay) && relay.admissionStatus === 'pending')
    .map((relay) => ({
      id: relay.id,
      name: (guestNameOf(relay) || 'Someone').trim(),
      pictureUrl: relay.guestPictureUrl ?? null,
      asksAgain: Number(relay.askedAgain) > 0,
      isSaving: relay.admissionStatusSaving === true,
      error: relay.admissionError ?? '',
    }));

type Button = AdmissionNotice['buttons'][number];
const approve = (label: string, guests: readonly WaitingGuest[]): Button => ({
  label,
  action: 'approve',
  ids: guests.map(({ id }) => id),
  style: 'success',
});
const decline = (label: string, guests: readonly WaitingGuest[]): Button => ({
  ...approve(label, guests),
  action: 'decline',
  style: 'critical',
});

/** The desktop notification about everybody who waits. */
export const buildAdmissionNotice = (
  waiting: readonly WaitingGuest[],
  show: 'broadcast' | 'webinar',
): AdmissionNotice | undefined => {
  const [first, second] = waiting;
  if (!first) return undefined;
  const ids = waiting.map(({ id }) => id);
  // The notification also reports a failure, because an operator who answers there may not see Studio itself.
  const failure = waiting.find(({ error }) => error)?.error;
  if (!second)
    return {
      ids,
      title: first.asksAgain ? `${first.name} is asking again to join` : `${first.name} is waiting to join`,
      body: failure ? `Your answer was not saved: ${failure}` : `Let them into your ${show}?`,
      buttons: [decline('Decline', waiting), approve('Approve', waiting)],
    };
  const named = waiting.slice(0, NAMED_AT_MOST);
  const others = waiting.length - named.length;
  const names = named.map(({ name }) => name).join(', ') + (others > 0 ? ` and ${others} more` : '');
  return {
    ids,
    title: `${waiting.length} people are waiting to join`,
    body: failure ? `Your answer was not saved: ${failure}` : names,
    buttons: [
      ...named.map((guest) => approve(`Approve ${guest.name}`, [guest])),
      approve('Approve all', waiting),
      decline('Decline all', waiting),
    ],
  };
};
