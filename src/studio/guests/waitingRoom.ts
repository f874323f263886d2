import type { VarNeloBridge } from '../../../bridge/mainWindow';
import { createStore, patch, type Store, watchFields } from '../../store';
import { keepUnchanged } from '../remote';
import { isContributing, type StudioState } from '../runtime';
import type { GuestDecisions } from './guestDecisions';
import { buildAdmissionNotice, isPresentGuest, listWaitingGuests, type WaitingGuest } from './waitingGuests';

const REPEAT_NOTICE_MS = 15_000;
type Given = {
  store: Store<StudioState>;
  host: VarNeloBridge['admission'];
  setGuestAdmission: GuestDecisions['setGuestAdmission'];
  chime: () => void;
};

/** Whoever comes is announced by a sound, by the desktop's notifications, and by a question in the Studio. */
export const createWaitingRoom = ({ store, host, setGuestAdmission, chime }: Given) => {
  /** Whom the Studio asks about. Others wait their turn; those whom the operator keeps waiting are left alone. */
  const room = createStore<{ guest: WaitingGuest | null }>({ guest: null });
  let kept = new Set<string>();
  let present = new Set(
    store
      .getState()
      .relays.filter(isPresentGuest)
      .map(({ id }) => id),
  );
  /** Whoever is in the first list was there before this page. */
  let hasLooked = false;
  let told = '[]';
  let repeating: ReturnType<typeof setInterval> | undefined;

  /** As a guest in another show the operator answers nobody at their own door. */
  const isAway = () => isContributing(store.getState());
  /** Those who have been answered are on their way in or out. */
  const unanswered = () =>
    isAway() ? [] : listWaitingGuests(store.getState().relays).filter(({ isSaving }) => !isSaving);
  const notify = () => {
    const notice = buildAdmissionNotice(unanswered());
    if (notice) host?.notify?.(notice).catch(() => {});
  };
  const announce = () => {
    const about = JSON.stringify(unanswered().map(({ id, name, error }) => [id, name, error]));
    if (about === told) return;
    told = about;
    clearInterval(repeating);
    if (about === '[]') host?.clear?.().catch(() => {});
    else {
      notify();
      repeating = setInterval(notify, REPEAT_NOTICE_MS);
    }
  };

  const follow = () => {
    const { relays, system, isGuestListRead } = store.getState();
    const before = present;
    present = new Set(relays.filter(isPresentGuest).map(({ id }) => id));
    const hasNewcomer = hasLooked && !isAway() && [...present].some((id) => !before.has(id));

    hasLooked = isGuestListRead;

    const waiting = listWaitingGuests(relays);
    kept = new Set([...kept].filter((id) => waiting.some((guest) => guest.id === id)));
    // A webinar lets its people in from its own list: sixty of them would stand in front of the show.
    const next = system === 'varbinar' || isAway() ? undefined : waiting.find(({ id }) => !kept.has(id));
    const { guest } = room.getState();
    patch(room, { guest: next ? keepUnchanged(guest ?? undefined, next) : null });
    if (hasNewcomer || (next && next.id !== guest?.id)) chime();
    announce();
  };
  const answer = ({ action, ids }: { action: 'approve' | 'decline'; ids: string[] }) => {
    const status = action === 'approve' ? 'approved' : 'declined';
    // A failure stands with the guest, who is then announced again.
    for (const { id } of unanswered()) if (ids.includes(id)) setGuestAdmission(id, status).catch(() => {});
  };
  const stops = [
    watchFields(store, ['relays', 'system', 'contributorSession', 'isGuestListRead'], follow),
    host?.onAction?.(answer),
  ];
  follow();

  return {
    store: room,
    keepWaiting: (relayId: string) => {
      kept.add(relayId);
      follow();
    },
    dispose: () => {
      for (const stop of stops) stop?.();
      clearInterval(repeating);
      if (told !== '[]') host?.clear?.().catch(() => {});
    },
  };
};
